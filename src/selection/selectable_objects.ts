import type { Object3D } from 'three'
import type { FieldComponentRecord } from '../base/model/component_record.ts'
import type { SelectionItem } from '../base/model/selection_item.ts'
import type { App } from './app.ts'

/** What the commands may take that gather objects: whatever a tap could select if it were in front. */
export function createSelectableObjects({ opened, display, selection }: App) {
  /** Also of a model that is cut: nobody means what the cut took away. */
  const isSeen = (object: Object3D) => opened.isVisibleInModel(object) && !display.isCutAway(object)

  const isAllowed = (object: Object3D) => selection.evaluateSelectionFilter(object).allowed

  const isSelectable = (object: Object3D) =>
    isSeen(object) && !opened.isEffectivelyLocked(object) && isAllowed(object)

  /** What a tap on the object selects: of a group that the filter does not let through as a whole, the object alone. */
  function itemBelow(object: Object3D, component: FieldComponentRecord | null = null): SelectionItem | null {
    const item = selection.resolveSelectionItem(object, component)
    return item && !item.roots.every(isAllowed) ? selection.resolveWithoutGroup(object) : item
  }

  /** The item, or what the filter leaves of it: it judges objects, not groups. */
  function allowedPartsOf(item: SelectionItem): SelectionItem[] {
    if (item.roots.every(isAllowed)) return [item]
    return item.roots.filter(isSelectable).flatMap((root) => selection.resolveWithoutGroup(root) ?? [])
  }

  return { isSeen, isSelectable, itemBelow, allowedPartsOf }
}

export type SelectableObjects = ReturnType<typeof createSelectableObjects>
