/*
 * Connects the layer panel, the action sheet of a layer and the edit dialog to the services behind
 * them. The three form a path: the sheet opens the dialog for renaming, creating or deleting, and
 * cancelling there leads back to the sheet.
 */
import type { App } from '../app.ts'
import { wireDialogKeys } from '../dialogs.ts'
import { onBackdropTap, onClick, onKey } from './listeners.ts'

/** The layer panel, the actions of a layer and the dialog of its edits. The rows are wired by the panel itself. */
export function wireLayerControls({ ui, session, shell, loading, edit }: App) {
  ui.layersButton.addEventListener('click', () => loading.openLayersPanel())
  ui.closeLayers.addEventListener('click', () => shell.closeLayersAndFieldPanels())
  ui.showAllLayers.addEventListener('click', () => loading.setAllLayersVisible(true))
  ui.hideAllLayers.addEventListener('click', () => loading.setAllLayersVisible(false))

  // Slider and list follow each other without a loop: setting `scrollLeft` fires `scroll`, which
  // writes the slider's value, but a value set by script fires no `input`. If the list cannot
  // scroll that far, the slider falls back to the position really reached.
  ui.layerScroll.addEventListener('input', () => {
    ui.layerList.scrollLeft = Number(ui.layerScroll.value)
  })
  ui.layerList.addEventListener('scroll', () => {
    ui.layerScroll.value = String(ui.layerList.scrollLeft)
  })

  const closeSheet = () => loading.closeLayerActionSheet({ restoreFocus: true })
  ui.closeLayerAction.addEventListener('click', closeSheet)
  // A function, so that the objects are counted at the tap and not when the page is wired.
  const selectedCount = () => session.selection.selectedMembers.size
  ui.moveObjectsToLayerAction.addEventListener('click', () =>
    shell.announceWork('正在移动，请稍候…', selectedCount(), () => edit.assignSelectionToLayer(false)),
  )
  ui.copyObjectsToLayerAction.addEventListener('click', () =>
    shell.announceWork('正在复制，请稍候…', selectedCount(), () => edit.assignSelectionToLayer(true)),
  )
  ui.setCurrentLayerAction.addEventListener('click', () => loading.setSessionCurrentLayer())
  ui.renameLayerAction.addEventListener('click', () => loading.openLayerEditDialog('rename'))
  ui.selectLayerObjectsAction.addEventListener('click', () => loading.selectLayerObjects())
  ui.isolateLayerAction.addEventListener('click', () => loading.isolateLayerSubtree())
  ui.createLayerAction.addEventListener('click', () => loading.openLayerEditDialog('create'))
  ui.deleteLayerAction.addEventListener('click', () => loading.openLayerEditDialog('delete'))
  onBackdropTap(ui.layerActionSheet, closeSheet)
  wireDialogKeys(ui.layerActionSheet, closeSheet)

  const backToSheet = () => loading.returnToLayerActionSheet()
  ui.layerCreatePosition.addEventListener('change', () => loading.describeLayerCreatePlacement())
  onClick([ui.cancelLayerEdit, ui.cancelLayerEditButton], backToSheet)
  ui.confirmLayerEdit.addEventListener('click', () => loading.applyLayerEdit())
  // Enter that confirms a word of the input method does not apply the edit, as `onKey` ignores
  // keys during composition.
  onKey(ui.layerEditName, 'Enter', () => loading.applyLayerEdit())
  // Backdrop and keys go through `leaveDialog`, with the way back to the sheet handed along; the
  // cancel buttons take that way directly.
  const leave = () => shell.leaveDialog(ui.layerEditDialog, backToSheet)
  onBackdropTap(ui.layerEditDialog, leave)
  wireDialogKeys(ui.layerEditDialog, leave)
}
