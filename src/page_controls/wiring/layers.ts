/*
 * Connects the layer panel, the action sheet of one layer and the edit dialog that opens from it.
 * Actions on objects use the layer index kept in the session, so the sheet must have set its layer
 * before they run. Leaving the edit dialog leads back to the sheet, and leaving the sheet restores
 * the focus.
 */
import { wireDialogKeys } from '../../shell/dialogs.ts'
import { onBackdropTap, onClick, onKey } from '../../shell/wiring/listeners.ts'
import type { App } from '../app.ts'

/** The layer panel, the actions of a layer and the dialog of its edits. The rows are wired by the panel itself. */
export function wireLayerControls({ ui, session, shell, layerTools, edit }: App) {
  ui.layersButton.addEventListener('click', () => layerTools.openLayersPanel())
  ui.closeLayers.addEventListener('click', () => shell.closeLayersAndFieldPanels())
  ui.showAllLayers.addEventListener('click', () => layerTools.setAllLayersVisible(true))
  ui.hideAllLayers.addEventListener('click', () => layerTools.setAllLayersVisible(false))

  // The slider and the list follow each other without a loop, because setting the slider from
  // script fires no input event. The browser limits scrollLeft: if the slider says 500 and the
  // list ends at 300, the scroll listener sets the slider back to 300.
  ui.layerScroll.addEventListener('input', () => {
    ui.layerList.scrollLeft = Number(ui.layerScroll.value)
  })
  ui.layerList.addEventListener('scroll', () => {
    ui.layerScroll.value = String(ui.layerList.scrollLeft)
  })

  const closeSheet = () => layerTools.closeLayerActionSheet({ restoreFocus: true })
  ui.closeLayerAction.addEventListener('click', closeSheet)
  const selectedCount = () => session.opened.selectedMembers.size
  // Move and copy differ in the last argument: false moves the selection, true copies it. The
  // layer index is read when the work runs, not when the button is clicked.
  ui.moveObjectsToLayerAction.addEventListener('click', () =>
    shell.announceWork('正在移动，请稍候…', selectedCount(), () =>
      edit.assignSelectionToLayer(session.layerTools.layerActionSheetIndex, false),
    ),
  )
  ui.copyObjectsToLayerAction.addEventListener('click', () =>
    shell.announceWork('正在复制，请稍候…', selectedCount(), () =>
      edit.assignSelectionToLayer(session.layerTools.layerActionSheetIndex, true),
    ),
  )
  ui.setCurrentLayerAction.addEventListener('click', () => layerTools.setSessionCurrentLayer())
  ui.renameLayerAction.addEventListener('click', () => layerTools.openLayerEditDialog('rename'))
  ui.selectLayerObjectsAction.addEventListener('click', () => layerTools.selectLayerObjects())
  ui.isolateLayerAction.addEventListener('click', () => layerTools.isolateLayerSubtree())
  ui.createLayerAction.addEventListener('click', () => layerTools.openLayerEditDialog('create'))
  ui.deleteLayerAction.addEventListener('click', () => layerTools.openLayerEditDialog('delete'))
  onBackdropTap(ui.layerActionSheet, closeSheet)
  wireDialogKeys(ui.layerActionSheet, closeSheet)

  const backToSheet = () => layerTools.returnToLayerActionSheet()
  ui.layerCreatePosition.addEventListener('change', () => layerTools.describeLayerCreatePlacement())
  onClick([ui.cancelLayerEdit, ui.cancelLayerEditButton], backToSheet)
  ui.confirmLayerEdit.addEventListener('click', () => layerTools.applyLayerEdit())
  onKey(ui.layerEditName, 'Enter', () => layerTools.applyLayerEdit())
  // Backdrop and dialog keys pass through leaveDialog with the return to the sheet as callback;
  // the cancel buttons return directly.
  const leave = () => shell.leaveDialog(ui.layerEditDialog, backToSheet)
  onBackdropTap(ui.layerEditDialog, leave)
  wireDialogKeys(ui.layerEditDialog, leave)
}
