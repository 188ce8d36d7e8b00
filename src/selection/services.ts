import type { Box3, Intersection, Line, Object3D, Ray, Vector2, Vector3 } from 'three'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import type { ViewKey, ViewportKey } from '../base/view/view_keys.ts'
import type { FieldComponentRecord } from '../field/records.ts'
import type {
  CurveHit,
  CutEdge,
  CutFaceHit,
  CutSide,
  EdgeStep,
  InteractionContext,
  NoToolPoint,
  SelectionFilterVerdict,
  SelectionItem,
  SelectionTransition,
  SnapCandidate,
  SnapResult,
  ToolPoint,
} from './records.ts'

/** What the neighbours may call. The selection itself is read from `session.selection`. */
export interface SelectionServices {
  // When the model goes

  /** Selects nothing any more, without passes or messages, and closes the dialogs of selecting. */
  forgetModel(): void

  // The view under a pointer

  /** The view that a pointer is in; null in a quad view that is not the active one. */
  interactionContextOf(
    pointer: PointerRecord,
    options?: { allowInactive?: boolean },
  ): InteractionContext | null
  /** The single view, or the active quad view. */
  activeInteractionContext(): InteractionContext | null
  /** The quad view that a pointer is in; empty outside of them. */
  quadViewOfEvent(pointer: PointerRecord): ViewKey | ''
  /** Normalised device coordinates of a pointer, in a vector that the next call reuses. */
  pointerToNdc(pointer: PointerRecord, context?: InteractionContext | null): Vector2
  /** Runs what asks for many places on the screen and changes nothing of the views meanwhile. */
  whileViewsRest<Result>(run: () => Result): Result
  /** Finds an answer only once within `whileViewsRest`. */
  onceAtRest<Answer>(question: string, find: () => Answer): Answer
  /** Pixels relative to the view under the pointer. */
  pointerLayerPoint(pointer: PointerRecord): { x: number; y: number }
  /** Pixels of a world point in the active view; null when it is not in front of the camera. */
  projectToLayerPixels(point: Vector3 | readonly [number, number, number]): { x: number; y: number } | null

  // Picking

  /** The object that a tap means; null when there is none or all were refused. */
  pickObjectAt(pointer: PointerRecord): Object3D | null
  /**
   * What a pointer hits in the model, nearest first: visible and on the kept side of a cut. Lines count within a radius.
   * Fine curves take long: who wants only surfaces says so.
   */
  modelHitsAt(
    pointer: PointerRecord,
    radiusPx: number,
    isWanted?: (object: Object3D) => boolean,
  ): Intersection[]
  /** The select tool's answer to a tap in the single view or the active quad view. */
  handleSelectTap(tap: PointerRecord, view?: ViewportKey): void
  /** Selects the section plane when the tap hits it first. */
  pickSectionPlane(pointer: PointerRecord): boolean
  /** Menu command: selects the placed section plane. */
  quickSelectSectionPlane(): boolean

  // The selection

  /** What a hit object stands for: itself, its block instance, its group. */
  resolveSelectionItem(object: Object3D, componentRecord?: FieldComponentRecord | null): SelectionItem | null
  /** The same, but of a group only the one that was hit. */
  resolveWithoutGroup(object: Object3D): SelectionItem | null
  /** A stored item as it is now, found through one of its objects. */
  resolveAgain(item: SelectionItem, object: Object3D): SelectionItem | null
  /** Makes one picked object the selection, or says why not. */
  selectObject(
    object: Object3D,
    displayName?: string,
    componentRecord?: FieldComponentRecord | null,
    options?: { additiveOnly?: boolean },
  ): void
  /** Replaces the selection. */
  selectItems(
    items: readonly (SelectionItem | null)[],
    kind?: string,
    options?: { focus?: boolean; preserveView?: boolean },
  ): void
  clearSelection(options?: { preserveSectionPlane?: boolean; rememberPrevious?: boolean }): void
  /** A copy of the selected items. */
  currentSelectionItems(): SelectionItem[]
  /** True when a selection change can only have touched the look of its own members. */
  canRefreshChangedMembersOnly(transition: SelectionTransition | null): boolean
  /** The object lies in the open model and was not removed. */
  isAttachedToModel(object: Object3D | null | undefined): boolean
  /** Stored items that still stand for exactly these objects; empty when they don't. */
  restorableSelectionItems(items: readonly SelectionItem[], objects: readonly Object3D[]): SelectionItem[]
  /** After a text or a layer was given another name: what is selected is described with it. */
  refreshSelectedNames(): void
  /** What is selected, in a few words: of several things the one that was tapped last, and how many there are. */
  nameSelection(): string
  /** After the index of components was built: what was selected before is described by its component as well. */
  refreshSelectedComponent(): void

  // Selection commands

  selectAllVisible(): boolean
  invertSelection(): boolean
  selectPrevious(): boolean
  /** Selects every object of a category. */
  selectByType(category: string): void
  /** Adds an object to the selection, or takes it out. */
  toggleInSelection(object: Object3D, componentRecord?: FieldComponentRecord | null): void
  /** Adds an item, or says that it is selected already. */
  addItemContinuously(item: SelectionItem): void
  setContinuousAdd(on: boolean, options?: { announce?: boolean; closeMenu?: boolean }): void
  updateContinuousAddButton(): void
  openSelectByColorDialog(): void
  closeSelectByColorDialog(options?: { restoreFocus?: boolean }): void
  /** Submit of the colour dialog. */
  selectByColor(event: Event): void

  // Filter and categories

  /** What the selection filter says to an object. */
  evaluateSelectionFilter(object: Object3D): SelectionFilterVerdict
  /** Reads the filter dialog and drops what it refuses from the selection. */
  applySelectionFilter(): void
  /** Inverts every checkbox of a container. */
  invertCheckboxes(container: HTMLElement): void
  /** A long press on an option leaves only that one checked. */
  installExclusiveLongPress(container: HTMLElement): void

  // Rectangles and the long press

  startSelectionLongPress(pointer: PointerRecord): void
  /** The press moves or is joined by another finger: it won't become a long one any more. */
  clearLongPressTimer(): void
  /** The press is over; true when it was a long one, which has changed the selection already. */
  endLongPress(): boolean
  startZoomWindow(pointer: PointerRecord): boolean
  /** The rubber band follows the finger that draws it. */
  updateRectangleGestureBox(pointer: PointerRecord): void
  finishWindowSelection(): void
  finishZoomWindow(): void
  endRectangleGesture(options?: { restoreInteraction?: boolean }): void

  // Snapping

  /** The point of the model that a pointer snaps to; kept as `currentSnap`. */
  evaluateSnap(pointer: PointerRecord, phase?: 'preview' | 'commit'): SnapResult
  /** A snapped point, else the place that the finger means beside the model, on the line where the tool gives one. */
  pickToolPoint(pointer: PointerRecord, line?: Ray): ToolPoint | NoToolPoint
  /** The place that the finger would mean if there were nothing to snap to. */
  freePlaceAt(pointer: PointerRecord): ToolPoint | NoToolPoint
  /** What to say after a tap that snapped to nothing: `otherwise`, unless the snap settings are the reason. */
  describeNoSnap(otherwise: string): string
  /** Previews the snap on the next frame while a tool takes points. */
  onSnapPointerMove(pointer: PointerRecord): void
  /** The next tap would else wait until a large model was looked through. */
  preparePicking(): void
  /** The same for a new model, whose first tap may come at once. */
  lookThroughModel(): Generator<void, void>
  dropSnapPreview(): void
  /** The first mesh face under a pointer. */
  meshHitAt(pointer: PointerRecord): Intersection | null
  /** The corners and edges of all solids that a finger may mean; some are hidden, or cut away. */
  solidPointsNear(pointer: PointerRecord): SnapCandidate[]
  /** Nothing stands between the eye and a point of an object. */
  isInSight(point: Pick<SnapCandidate, 'worldPoint' | 'object'>, pointer: PointerRecord): boolean
  /**
   * The visible edges of solids that a finger may mean, step by step, the nearest first. Looks at the next one only when it is asked
   * for, and passes over what isn't wanted.
   */
  seenEdgesNear(pointer: PointerRecord, isWanted?: (step: EdgeStep) => boolean): Iterable<EdgeStep>
  /** What a pointer touches of the filled cut of the section plane. */
  cutFaceAt(pointer: PointerRecord): CutFaceHit | null
  /** The lines around that cut which pass a pointer, where the cut is seen from this side. */
  cutEdgesNear(pointer: PointerRecord, side: CutSide): CutEdge[]
  /** Sorts parts into things that hold together: what touches is one, and so is what `groupOf` gives the same answer for. */
  joinParts(
    objects: readonly Object3D[],
    groupOf: (object: Object3D) => Object3D,
  ): Map<Object3D, readonly Object3D[]>
  /**
   * The curves near a pointer, each with the steps of it that pass there, the nearest first; some are hidden. The lines of texts and
   * dimensions are no curves.
   */
  curveHitsNear(pointer: PointerRecord): [Line, CurveHit[]][]
  /** Of each of them that no surface hides the nearest place; the nearest curve first. */
  seenCurvesNear(pointer: PointerRecord): CurveHit[]
  /** Reads the snap dialog. */
  readObjectSnapOptions(): void

  // Boxes

  /** World box of an object; texts that only have a size on the screen count as a small box. */
  selectionBoundsWithLabels(object: Object3D): Box3
  selectionItemsBounds(): Box3 | null
  /** World box of the selection. */
  primarySelectionBounds(): Box3 | null
  /** The same of what a section leaves of it, for framing. */
  seenSelectionBounds(): Box3 | null
  /** Frames the selection, or waits for a tap on what to frame. */
  zoomToSelection(): void
  /**
   * The same for what was found: a view that hides it, or shows only its edge, turns in quarters until it is seen. False when
   * it is hidden from all sides.
   */
  showSelection(): boolean
  /** The same for objects that can't be selected: a frame shows them for a moment. */
  showLocked(roots: readonly Object3D[]): boolean
  /** Shows a box of the model for a moment. */
  pointOut(box: Box3): void
  endPointingOut(): void
  /** Fills the active view with a box. */
  zoomToBox(box: Box3): void

  // What the page shows of it

  /** Refreshes card, details and buttons; after every selection change. */
  renderSelectionDetails(): void
  /** As the card counts: a group is as many objects as it has, a placed block is one. */
  selectedObjectCount(): number
  /** The one kind of all that is selected, else how many there are of each. */
  selectedKinds(): string
  updateSelectionToolButtons(): { selectedMembers: Object3D[]; selectionLocked: boolean }

  // Bounds trees

  /** Starts building the picking trees of a new model in idle time. */
  scheduleBoundsTreeBuild(root: Object3D, options?: { maximumTriangles?: number }): void
  /** Stops the building and frees the trees of a model. */
  disposeBoundsTrees(root: Object3D): void
}
