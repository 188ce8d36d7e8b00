import type { Object3D } from 'three'
import type { TapToRepeat } from '../base/interaction/double_tap.ts'
import type { SelectionItem } from '../base/model/selection_item.ts'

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
