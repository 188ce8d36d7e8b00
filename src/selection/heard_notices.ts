import { setShown } from '../page/elements/element_state.ts'
import type { App } from './app.ts'

/** What happens here when something happened below. */
export function hearNotices({ ui, session, notices, shell, selection }: App) {
  notices.hear('modelLeaves', () => {
    const model = session.opened.currentModel
    if (model) selection.disposeBoundsTrees(model)
    selection.closeSelectByColorDialog()
    for (const dialog of [ui.objectSnapDialog, ui.selectionFilterDialog]) shell.setDialogOpen(dialog, false)
    selection.resetSelection()
    // A command that still waits for a selection would run on the first tap in the new model.
    selection.cancelPendingCommand({ announce: false })
    selection.setContinuousAdd(false, { announce: false, closeMenu: false })
    selection.dropSnapPreview()
    setShown(ui.objectInfo, false)
  })
  notices.hear('modelGone', () => selection.renderSelectionDetails())
  notices.hear('shownChanged', ({ hasChanged }) => {
    if (hasChanged) selection.keepWithinReach()
  })
  notices.hear('pressDropped', () => {
    if (session.selection.rectangleGesture) selection.endRectangleGesture({ restoreInteraction: false })
  })
  notices.hear('gesturesEnded', () => {
    if (session.selection.rectangleGesture) selection.endRectangleGesture()
  })
  notices.hear('toolChanged', ({ tool, mode }) => {
    // Waiting for a selection is done in "select".
    if (mode !== 'select') selection.cancelPendingCommand({ announce: false })
    selection.dropSnapPreview()
    selection.updateSelectionToolButtons()
    selection.showCommandPrompt()
    if (tool?.previewsSnap) selection.preparePicking()
  })
}
