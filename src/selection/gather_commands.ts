/*
 * Turns what a tap could select now into a new selection: all of it, the part not yet selected, or
 * the items of the previous selection. Each command first requires an open model, then collects
 * its items, hands them to selection.selectItems and finally lets a pending command finish.
 * Nothing here writes the selection directly.
 */
import type { Object3D } from 'three'
import type { SelectionItem } from '../base/model/selection_item.ts'
import type { App, Module } from './app.ts'
import { collectSelectableItems } from './core/collectors.ts'
import type { SelectableObjects } from './selectable_objects.ts'

/** Select all, invert, and back to the previous selection. */
export function createGatherCommands(app: App, { isSeen, isSelectable, allowedPartsOf }: SelectableObjects) {
  const { session, shell, selection, opened } = app
  const state = session.selection

  /** Everything that a tap could select now. */
  function gatherSelectableItems() {
    return opened.withSelectAllCache(() => {
      const { items, skippedLocked } = collectSelectableItems(session.opened.renderableObjects, {
        isVisible: isSeen,
        itemOf: (object) => selection.resolveSelectionItem(object),
        isLocked: opened.isEffectivelyLocked,
        isAllowed: (object) => selection.evaluateSelectionFilter(object).allowed,
      })
      // An allowed object can stand for an item with other parts that are not allowed, so each
      // item is narrowed once more and may give none or several.
      return { items: items.flatMap(allowedPartsOf), skippedLocked }
    })
  }

  function selectAllVisible(): boolean {
    if (!opened.requireOpenModel()) return false
    const { items, skippedLocked } = gatherSelectableItems()
    // Finding nothing leaves the present selection untouched.
    if (items.length === 0) {
      shell.showToast('当前可见范围没有符合过滤器的可选物件')
      return false
    }
    selection.selectItems(items, 'all-visible', { preserveView: true })
    shell.vibrate(22)
    const skipped = skippedLocked > 0 ? `；跳过 ${skippedLocked} 个锁定显示项` : ''
    shell.showToast(`已选择所有可选物件，共 ${selection.selectedObjectCount()} 项${skipped}`)
    selection.finishPendingCommand()
    return true
  }

  function invertSelection(): boolean {
    if (!opened.requireOpenModel()) return false
    const { items } = gatherSelectableItems()
    const others = opened.withSelectAllCache(() => items.flatMap(unselectedOf))
    if (others.length > 0) {
      selection.selectItems(others, 'inverted', { preserveView: true })
      shell.vibrate(22)
      shell.showToast(`反选完成，已选择 ${selection.selectedObjectCount()} 项`)
      selection.finishPendingCommand()
      return true
    }
    // Nothing is left over, either because everything was selected or because nothing is
    // selectable. Both clear the selection, but only the first counts as success.
    selection.clearSelection()
    shell.vibrate(18)
    shell.showToast(
      items.length > 0 ? '反选完成：当前可选物件已全部取消选择' : '当前可见范围没有符合过滤器的可选物件',
    )
    selection.finishPendingCommand()
    return items.length > 0
  }

  /** Of a group that is selected in part, the other objects. */
  function unselectedOf(item: SelectionItem): SelectionItem[] {
    const isSelected = (object: Object3D) => session.opened.selectedMembers.has(object)
    if (!item.members.some(isSelected)) return [item]
    // A root with a selected object in it is left out whole. If left of the group left and right
    // is selected, right is returned, resolved without its group because the group would bring
    // left back. A fully selected item gives an empty list.
    return item.roots
      .filter((root) => !opened.collectDrawableObjects(root).some(isSelected) && isSelectable(root))
      .flatMap((root) => selection.resolveWithoutGroup(root) ?? [])
  }

  function selectPrevious(): boolean {
    if (!opened.requireOpenModel()) return false
    const previous = state.previousSelection
    // The items point to objects of the model they were taken from, so they are of use only while
    // that very model is open.
    if (!previous || previous.owner !== session.opened.currentModel || previous.items.length === 0) {
      shell.showToast('当前文件还没有可恢复的上一次选物记录')
      return false
    }
    // Several old items may now resolve to the same one, for example after grouping. The first of
    // each key stays, in the old order.
    const items = new Map<unknown, SelectionItem>()
    for (const item of opened.withSelectAllCache(() => previous.items.map(selectableAgain)))
      if (item && !items.has(item.key)) items.set(item.key, item)
    if (items.size === 0) {
      shell.showToast('上一次选物当前已隐藏、锁定、删除或被选取过滤器排除')
      return false
    }
    selection.selectItems([...items.values()], previous.kind, { preserveView: true })
    shell.vibrate(22)
    shell.showToast(`已重新选择上一次的 ${selection.selectedObjectCount()} 项物件`)
    selection.finishPendingCommand()
    return true
  }

  /**
   * The item as it is now, found through the first of its objects that a tap could still select. Only what is drawn says
   * so: the group around hidden or locked parts is neither.
   */
  function selectableAgain(item: SelectionItem) {
    const { hitObject, members } = item
    // The object that was hit is tried before the other members.
    const object = [...opened.collectDrawableObjects(hitObject), ...members].find(
      (candidate) => selection.isAttachedToModel(candidate) && isSelectable(candidate),
    )
    return object ? selection.resolveAgain(item, object) : null
  }

  return { selectAllVisible, invertSelection, selectPrevious } satisfies Module
}
