import type { SelectionItem } from '../base/model/selection_item.ts'
import type { App } from './app.ts'

/** What goes along with a change of the selection, whoever makes it. */
export function createChangeSteps({ session, shell, display, selection, markList, notices }: App) {
  const state = session.selection

  /** Selecting the same things again leaves the memory alone. */
  function rememberPreviousSelection(next: readonly Keyed[] | null = null) {
    const owner = session.opened.currentModel
    const items = selection.currentSelectionItems()
    if (!owner || items.length === 0) return
    if (next && haveSameKeys(items, next)) return
    state.previousSelection = { owner, kind: session.opened.selectionKind || 'mixed', items }
  }

  function dropMarkupSelection() {
    if (!session.markList.selectedMarkupId) return
    markList.clearMarkupSelection()
    notices.tell('marksChanged')
  }

  /** It would go on to move what is no longer selected, or seen: the selection changes under it only by another command. */
  function endMovingTool() {
    if (!session.shell.runningTool?.movesSelection) return
    shell.setToolMode('select')
    shell.showToast('所选物件已变化，命令已取消，物件没有改变', 4200)
  }

  function refreshAfterChange() {
    endMovingTool()
    display.runMaterialPass()
    display.runVisibilityPass()
    refreshDetails()
  }

  function refreshDetails() {
    notices.tell('selectionChanged')
    selection.renderSelectionDetails()
    notices.tell('selectionSettled')
    selection.showCommandPrompt()
  }

  return {
    rememberPreviousSelection,
    dropMarkupSelection,
    endMovingTool,
    refreshAfterChange,
    refreshDetails,
  }
}

type Keyed = Pick<SelectionItem, 'key'>

function haveSameKeys(items: readonly Keyed[], others: readonly Keyed[]): boolean {
  if (items.length === others.length && items.every(({ key }, index) => key === others[index]!.key))
    return true
  const [keys, otherKeys] = [items, others].map((list) => new Set(list.map(({ key }) => key)))
  return keys!.size === otherKeys!.size && [...keys!].every((key) => otherKeys!.has(key))
}

export type ChangeSteps = ReturnType<typeof createChangeSteps>
