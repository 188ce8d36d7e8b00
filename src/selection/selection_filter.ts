/*
 * Tests single objects against the filter in session.selection, and takes over the settings of the
 * dialog. Taking them over also prunes the current selection to the parts that still pass, or
 * clears it when none do.
 */
import type { Object3D } from 'three'
import type { App, Module } from './app.ts'
import { type SelectionCategory, testSelectionFilter } from './core/categories.ts'
import type { ObjectCategories } from './object_categories.ts'
import { checkedValues } from './option_dialogs.ts'
import type { SelectionFilterVerdict } from './records.ts'
import type { SelectableObjects } from './selectable_objects.ts'

/** Which kinds of objects taps, windows and "select all" may take. */
export function createSelectionFilter(
  { ui, session, shell, selection }: App,
  { categoryOf }: ObjectCategories,
  { allowedPartsOf }: SelectableObjects,
) {
  const state = session.selection

  function evaluateSelectionFilter(object: Object3D): SelectionFilterVerdict {
    const filter = state.selectionFilter
    // While the filter is off, the category is not worked out and null is passed instead.
    return testSelectionFilter(filter.enabled ? categoryOf(object) : null, filter)
  }

  function applySelectionFilter() {
    state.selectionFilter = {
      enabled: ui.selectionFilterEnabled.checked,
      types: new Set(checkedValues(ui.selectionFilterOptions) as SelectionCategory[]),
    }
    // Switching the filter off brings nothing back and leaves the selection alone.
    if (!state.selectionFilter.enabled) return
    const items = selection.currentSelectionItems()
    const allowed = items.flatMap(allowedPartsOf)
    // The same items in the same order mean that nothing was pruned, so neither a new selection
    // nor a message is needed.
    if (allowed.length === items.length && allowed.every((item, index) => item === items[index])) return
    if (allowed.length > 0) {
      selection.selectItems(allowed, 'filter-pruned', { preserveView: true })
      shell.showToast(`已按过滤器保留 ${selection.selectedObjectCount()} 个已选物件`)
    } else {
      selection.clearSelection()
      shell.showToast('当前已选物件不符合过滤器，已取消选择')
    }
  }

  return { evaluateSelectionFilter, applySelectionFilter } satisfies Module
}
