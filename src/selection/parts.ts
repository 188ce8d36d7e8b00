import type { Box3, Object3D } from 'three'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import type { FieldComponentRecord } from '../base/model/component_record.ts'
import type { SelectionItem } from '../base/model/selection_item.ts'
import type { SelectionFilterVerdict } from './records.ts'
import type { SelectionServices } from './services.ts'

/** The services, and what the modules of this folder call of each other besides. */
export interface SelectionParts extends SelectionServices {
  /** Says what the waiting command still needs; nothing without one. */
  showCommandPrompt(): void

  /** The object that a tap means; null when there is none or all were refused. */
  pickObjectAt(pointer: PointerRecord): Object3D | null

  /** Selects the section plane when the tap hits it first. */
  pickSectionPlane(pointer: PointerRecord): boolean

  /** A stored item as it is now, found through one of its objects. */
  resolveAgain(item: SelectionItem, object: Object3D): SelectionItem | null

  /** Adds an object to the selection, or takes it out. */
  toggleInSelection(object: Object3D, componentRecord?: FieldComponentRecord | null): void

  /** Adds an item, or says that it is selected already. */
  addItemContinuously(item: SelectionItem): void

  /** What the selection filter says to an object. */
  evaluateSelectionFilter(object: Object3D): SelectionFilterVerdict

  /** The next tap would else wait until a large model was looked through. */
  preparePicking(): void

  selectionItemsBounds(): Box3 | null

  /** The same of what a section leaves of it, for framing. */
  seenSelectionBounds(): Box3 | null

  /** Stops the building and frees the trees of a model. */
  disposeBoundsTrees(root: Object3D): void

  /** Nothing is selected, or was before. */
  resetSelection(): void
}
