import type { Object3D } from 'three'
import type { TapToRepeat } from '../base/interaction/double_tap.ts'
import type { ObjectAttributes } from '../base/model/object_data.ts'

/** What was selected when a tap came; only the members that applied are there. */
export interface SelectionSnapshot {
  items?: readonly SelectionItem[]
  kind?: string
  model?: Object3D
  measurements?: readonly { readonly record: object; readonly id: string }[]
  markups?: readonly { readonly record: object; readonly id: string }[]
  sectionPlane?: true
}

/** With what was selected when it came. */
export interface FirstTap extends TapToRepeat {
  readonly selectionSnapshot?: SelectionSnapshot | null
}

export type GroupingKind =
  | 'object'
  /** Selected without the rest of its group. */
  | 'group-member'
  | 'rhino-instance'
  | 'rhino-component'
  | 'temporary-group'
  | 'surface-logical-group'
  | 'brep-session-face'
  | 'curve-session-segment'

/** One thing the user means by a tap: an object, a block instance, a group. Items with the same key are the same. */
export interface SelectionItem {
  readonly key: unknown
  readonly root: Object3D
  /** At least one; several for groups. */
  readonly roots: readonly Object3D[]
  /** The drawable objects that are highlighted; never empty. */
  readonly members: readonly Object3D[]
  readonly componentRecord: FieldComponentRecord | null
  readonly annotation: boolean
  readonly groupingKind: GroupingKind
  readonly sessionGroup: SessionGroup | null
  readonly surfaceLogicalGroup: SurfaceLogicalGroup | null
  /** The block instance or component record that groups the item. */
  readonly importedOwner: object | null
  readonly hitObject: Object3D
}

/**
 * One component of the model, as search, the selection and site issues know it: a placed block with all that is in it, a file
 * group or a single object.
 */
export interface FieldComponentRecord {
  readonly key: string
  /** Place in the index. */
  readonly index: number
  readonly objects: readonly Object3D[]
  /** Of each object, its own or those of the nearest node above it; then of the block around them. */
  readonly attributes: readonly (ObjectAttributes | undefined)[]
  /** Not empty for a group of the file. */
  readonly groupIds: readonly string[]
  /** What people call it: the number in its own texts and names, else in a text beside it. Empty for what has none. */
  number: string
  readonly names: readonly string[]
  readonly types: readonly string[]
  readonly layerIndices: readonly number[]
  /** Distinct layer paths. */
  readonly layerPaths: readonly string[]
  readonly layerPath: string
  boardNumbers: readonly string[]
  labels: readonly BoardLabelMatch[]
  /** Everything that a search compares with, in the form of `normalizeBoardNumberKey`. */
  searchText: string
}

/** A text of the model that stands for a component. */
export interface BoardLabelMatch {
  /** The node of the annotation. */
  readonly owner: Object3D
  readonly text: string
  readonly boardNumber: string
  /** In the same group as the component, or only close to it. */
  readonly method: 'group' | 'nearest'
  /** Medium: another component is about as close. */
  readonly confidence: 'high' | 'medium'
  /** Model units. */
  readonly distance: number
}

/** A group that the user made for this session. */
export interface SessionGroup {
  readonly id: string
  readonly kind: 'temporary-group'
  readonly sessionOnly: true
  /** Outermost roots, in the order of the selection. */
  readonly roots: readonly Object3D[]
  /** The roots, then every other member. */
  readonly members: readonly Object3D[]
  readonly itemCount: number
  /** The family of the objects, when the user joined them; else they were only grouped. */
  readonly joinedAs?: 'curve' | 'mesh' | 'block' | undefined
}

/** Surfaces that are selected and moved as one. */
export interface SurfaceLogicalGroup {
  readonly id: string
  readonly roots: readonly Object3D[]
}
