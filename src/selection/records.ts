import type { Camera, Object3D } from 'three'
import type { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import type { ViewKey } from '../navigation/core/view_keys.ts'

/** What picking reads of a pointer: a pointer event, or a plain copy that a tool kept. */
export interface PointerRecord {
  readonly clientX: number
  readonly clientY: number
  readonly pointerId: number
  /** Missing counts as "touch". */
  readonly pointerType?: string
  /** The quad view that the event belongs to. */
  readonly quadView?: ViewKey | '' | null
  readonly target?: EventTarget | null
  readonly timeStamp?: number
}

/** The view that a pointer is in. Made for every event, never kept. */
export interface InteractionContext {
  readonly view: ViewKey
  readonly camera: Camera
  readonly controls: OrbitControls
  /** The rectangle of the element that takes the view's pointer input. */
  readonly rect: DOMRect
  readonly quad: boolean
}

export type GroupingKind =
  | 'object'
  | 'rhino-instance'
  | 'rhino-component'
  | 'temporary-group'
  | 'session-copy'
  | 'surface-logical-group'
  | 'brep-session-face'
  | 'curve-session-segment'

/** One thing the user means by a tap: an object, a block instance, a group. Items with the same key are the same. */
export interface SelectionItem {
  key: string | Object3D
  root: Object3D
  /** At least one; several for groups. */
  roots: Object3D[]
  /** The drawable objects that are highlighted; never empty. */
  members: Object3D[]
  componentRecord: object | null
  annotation: boolean
  groupingKind: GroupingKind
  sessionGroup: object | null
  surfaceLogicalGroup: object | null
  /** The block instance or component record that groups the item. */
  importedOwner: object | null
  hitObject: Object3D
}
