/*
 * Runs the action sheet of a single layer: opening it fills in the title, the counts and the
 * hints, and `setSessionCurrentLayer` carries out one of its actions. `layerActionSheetIndex` in
 * the session tells which layer the sheet is for, and closing sets it to -1. From the edit dialog,
 * `returnToLayerActionSheet` comes back to the sheet, or closes both if the layer was deleted
 * meanwhile. The focus returns to the opener only when the caller asks for it.
 */
import { numberedLayerName } from '../open_model/core/layer_tree.ts'
import type { LayerTreeNode, RequestedLayer } from '../open_model/records.ts'
import { setPressed, setShown } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'
import { layerAvailabilityText } from './core/layer_texts.ts'

/** The sheet with the actions of one layer, opened by a long press on its row. */
export function createLayerSheet({ ui, session, shell, opened, layerTools, edit }: App) {
  const state = session.layerTools

  /** The layer of the sheet, while it still exists. */
  function sheetLayer(layerIndex = state.layerActionSheetIndex): LayerTreeNode | null {
    return session.opened.deletedLayerIndices.has(layerIndex) ? null : opened.layerNodeAt(layerIndex)
  }

  function openLayerActionSheet(layerIndex: number, opener: HTMLElement | null = null) {
    const node = sheetLayer(layerIndex)
    if (!node) return
    shell.closeFloatingMenus()
    state.layerActionSheetIndex = layerIndex
    state.layerDialogReturnFocus = opener ?? (document.activeElement as HTMLElement | null)

    const { subtree, stats } = layerTools.collectLayerObjects(layerIndex)
    // The subtree counts the layer itself: a size of 4 means 3 sublayers.
    const sublayers = subtree.size - 1
    ui.layerActionTitle.textContent = node.layer.name || numberedLayerName(layerIndex)
    ui.layerActionSummary.textContent = `${sublayers > 0 ? `含 ${sublayers} 个子图层 · ` : ''}${
      stats.total
    } 个显示物件。以下操作仅影响本次查看，不改写原始3DM。 ${edit.refreshLayerAssignmentActions(layerIndex)}`
    refreshSetCurrentLayerAction(layerIndex)
    ui.createLayerHint.textContent =
      node.parentIndex === null ? '默认建立根层级平级图层，也可建子层' : '默认建立同一父层下的平级子图层'
    showSheet()
  }

  function showSheet() {
    setShown(ui.layerActionSheet, true)
    requestAnimationFrame(() => ui.renameLayerAction.focus())
  }

  function closeLayerActionSheet({ restoreFocus = false } = {}) {
    setShown(ui.layerActionSheet, false)
    setShown(ui.layerEditDialog, false)
    state.layerEditAction = ''
    // Taken before the fields are cleared. The row may have left the page in a render since, hence
    // the `isConnected` test below.
    const opener = state.layerDialogReturnFocus
    state.layerDialogReturnFocus = null
    state.layerActionSheetIndex = -1
    if (restoreFocus && opener?.isConnected) opener.focus()
  }

  function returnToLayerActionSheet() {
    setShown(ui.layerEditDialog, false)
    state.layerEditAction = ''
    const node = sheetLayer()
    if (!node) {
      closeLayerActionSheet({ restoreFocus: true })
      return
    }
    edit.refreshLayerAssignmentActions(node.index)
    refreshSetCurrentLayerAction(node.index)
    showSheet()
  }

  function refreshSetCurrentLayerAction(layerIndex: number) {
    // Asking for the current layer also rewrites the panel's status line, so sheet and panel
    // agree.
    const current = layerTools.refreshCurrentLayerStatus().index === layerIndex
    const layer = opened.requestLayer(layerIndex)
    const availability = layerAvailabilityText(layer)
    const hint = current
      ? `本次当前图层 · ${availability}`
      : layer.ok
        ? '仅切换本次当前层，不移动已选物件'
        : `${availability}；请先手动显示或解锁`
    const button = ui.setCurrentLayerAction
    setPressed(button, current)
    button.classList.toggle('is-current', current)
    button.classList.toggle('is-unavailable', !layer.ok)
    button.title = hint
    ui.setCurrentLayerHint.textContent = hint
  }

  function setSessionCurrentLayer(): boolean {
    // Asked anew at the press, as the layer's state may have changed since the sheet opened.
    const layer = opened.requestLayer(state.layerActionSheetIndex)
    if (!layer.ok) {
      shell.showToast(refusalText(layer))
      refreshSetCurrentLayerAction(state.layerActionSheetIndex)
      return false
    }
    opened.setCurrentLayer(layer)
    layerTools.renderLayerPanel()
    // Closing comes after the render, so the focus is given once the rows are in place. It also
    // resets the sheet's index, which is why the name below is looked up by `layer.index`.
    closeLayerActionSheet({ restoreFocus: true })
    const name = opened.layerNodeAt(layer.index)?.layer.name || numberedLayerName(layer.index)
    shell.showToast(`本次当前图层：${name}；已选物件保持原图层`)
    return true
  }

  return {
    openLayerActionSheet,
    closeLayerActionSheet,
    returnToLayerActionSheet,
    setSessionCurrentLayer,
  } satisfies Module
}

/**
 * A negative index and isolation are answered first. Otherwise the sentence is put together from
 * what holds, so a hidden and locked layer gets both states and both remedies.
 */
function refusalText({ index, reason, visible, locked }: RequestedLayer): string {
  if (index < 0) return '该图层已不存在，请重新选择图层'
  if (reason === 'layer-isolated') return '该层不在当前隔离范围，请先手动显示该图层'
  const states = [!visible && '处于隐藏状态', locked && '已锁定'].filter(Boolean).join('且')
  const remedies = [!visible && '显示', locked && '解锁'].filter(Boolean).join('并')
  return `该图层${states}，请先手动${remedies}`
}
