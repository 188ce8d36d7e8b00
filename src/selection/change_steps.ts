import type { App } from './app.ts'
import type { SelectionItem } from './records.ts'

/** What goes along with a change of the selection, whoever makes it. */
export function createChangeSteps({ session, shell, selection, field, edit }: App) {
  const state = session.selection

  /** Selecting the same things again leaves the memory alone. */
  function rememberPreviousSelection(next: readonly Pick<SelectionItem, 'key'>[] | null = null) {
    const owner = session.loading.currentModel
    const items = selection.currentSelectionItems()
    if (!owner || items.length === 0) return
    const keys = new Set(items.map((item) => item.key))
    const nextKeys = new Set(next?.map((item) => item.key))
    if (next && nextKeys.size === keys.size && [...keys].every((key) => nextKeys.has(key))) return
    state.previousSelection = { owner, kind: state.selectionKind || 'mixed', items }
  }

  function dropMarkupSelection() {
    if (!session.field.selectedMarkupId) return
    field.clearMarkupSelection()
    field.redrawMarkupLayer()
  }

  function refreshAfterChange() {
    shell.runMaterialPass()
    shell.runVisibilityPass()
    refreshDetails()
  }

  function refreshDetails() {
    selection.renderSelectionDetails()
    edit.attachTransformGizmo()
    shell.showCommandPrompt()
  }

  return {
    rememberPreviousSelection,
    dropMarkupSelection,
    refreshAfterChange,
    refreshDetails,
  }
}

export type ChangeSteps = ReturnType<typeof createChangeSteps>
