/*
 * Clears what selection keeps while a model is open: bounds trees, dialogs, the selection itself,
 * continuous adding, snap preview and info panel; only the trees need a model to be there.
 */
import { setShown } from '../page/elements/element_state.ts'
import type { App } from './app.ts'

/** What happens here when the model goes. */
export function createForgetModel({ ui, session, shell, selection }: App, resetSelection: () => void) {
  function forgetModel() {
    const model = session.loading.currentModel
    if (model) selection.disposeBoundsTrees(model)
    selection.closeSelectByColorDialog()
    for (const dialog of [ui.objectSnapDialog, ui.selectionFilterDialog]) shell.setDialogOpen(dialog, false)
    resetSelection()
    selection.setContinuousAdd(false, { announce: false, closeMenu: false })
    selection.dropSnapPreview()
    setShown(ui.objectInfo, false)
  }

  return { forgetModel }
}
