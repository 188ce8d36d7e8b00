import type { Object3D } from 'three'
import type { FieldComponentRecord } from './component_record.ts'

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
  /** What it is known by: the first object of a group, also of one that is selected without it. */
  readonly root: Object3D
  /** At least one; several for groups. */
  readonly roots: readonly Object3D[]
  /** Those, and of a group also what is not selected with it: it is hidden, locked or deleted. */
  readonly allRoots: readonly Object3D[]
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
