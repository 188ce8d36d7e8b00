import type { Camera, Object3D } from 'three'
import type { SelectionItem } from '../base/model/selection_item.ts'
import type { TransformSnapshot } from './records.ts'
import type { SessionEditServices } from './services.ts'

/** The services, and what the modules of this folder call of each other besides. */
export interface SessionEditParts extends SessionEditServices {
  /** Enables and titles the batch font-size button for the current selection. */
  updateBatchMeasurementSizeTool(): void

  /** Enables and titles the undo and redo buttons. */
  refreshHistoryButtons(): void

  /** Selects objects again after an undo or redo; the number of items. */
  reselectObjects(
    objects: readonly Object3D[],
    kind?: string,
    options?: { preserveView?: boolean; selectionItems?: readonly SelectionItem[] },
  ): number

  /** Refills the text panel from the selected labels. */
  refreshTextEditPanel(): void

  /** The gizmos work in this view: its camera and the element that takes its pointer input. */
  bindGizmosToView(camera: Camera, element: HTMLElement): void

  /** True while a press or a drag on the gizmo runs. */
  hasGizmoGesture(): boolean

  /** Cancels the gizmo's gesture and expects no release of its fingers any more. */
  resetGizmoPointers(): void

  /** Takes the size of the gizmo from the settings. */
  applyGizmoSize(): void

  /** Takes from the settings whether the gizmo rotates in quarter turns only. */
  applyRotationSnap(): void

  /** The size of the gizmo's handles, as a share of the full one. */
  setGizmoSize(size: number): void

  /** Rotations in quarter turns only. */
  setGizmoRotationSnap(on: boolean): void

  /** Texts and buttons of the transform panel. */
  refreshTransformPanel(): void

  /** Bounds, records and the section after objects were moved. `selectsNext`: selecting them will show what is selected. */
  refreshAfterTransform(roots: readonly Object3D[], options?: { selectsNext?: boolean }): void

  /** Records a transform that has been applied already. */
  recordTransformEdit(
    label: string,
    before: TransformSnapshot,
    kind?: string,
    options?: { selectionItems?: readonly SelectionItem[] },
  ): boolean

  /** Puts every object that came apart back together. */
  restoreWholes(): void

  /** Removes the direction arrows. */
  clearDirectionArrows(): void

  /** Removes and disposes the curves copied from edges. */
  disposeDuplicatedEdges(): void

  /** Removes and disposes everything drawn in the session. */
  disposeSessionGeometry(): void
}
