/*
 * Changes what is isolated or hidden in the open model and then has the result drawn. The commands
 * share the session state of the opened model: they write it through opened, then set the working
 * bounds or run the passes that read it, and finish with a toast. setIsolationMode is the common
 * way in and out of isolation, also for cancelling, for restoring everything and for isolation
 * whose objects are gone.
 */
import type { Object3D } from 'three'
import { isSwitchedOn } from '../open_model/core/layer_tree.ts'
import type { IsolationMode, LayerTreeNode } from '../open_model/records.ts'
import type { App, Module } from './app.ts'

/**
 * Showing one component alone, or without the clutter around it, for this viewing only. The commands change the state;
 * the visibility pass and the material pass turn it into what is drawn.
 */
export function createIsolation({
  session,
  shell,
  display,
  opened,
  layerTools,
  selection,
  markupTools,
  edit,
}: App) {
  const state = session.opened

  function setIsolationMode(mode: IsolationMode) {
    const { primarySelectedObject, selectedMembers } = session.opened
    if (!primarySelectedObject && mode !== 'normal') {
      shell.showToast('请先选择一个构件')
      return
    }
    // A primary object alone is not enough for hiding the others: with no selected members,
    // nothing would be left to show.
    if (mode === 'hide' && selectedMembers.size === 0) {
      shell.showToast('当前选择没有可隔离的物件')
      return
    }
    // The state must change before the passes below, which draw from it. Ghosting hands over no
    // objects, hiding hands over the members selected now.
    opened.isolate(mode, mode === 'hide' ? selectedMembers : [])
    if (mode === 'hide') shell.recordUsageEvent('isolation', 'used')
    display.setWorkingBounds(
      mode === 'hide' ? selection.primarySelectionBounds() : session.display.modelBounds,
    )
    opened.withPassCache(() => {
      display.runMaterialPass()
      display.runVisibilityPass()
      selection.updateSelectionToolButtons()
    })
    shell.showToast({ normal: '已恢复全部对象', ghost: '其他构件已半透明', hide: '已隐藏其他对象' }[mode])
  }

  function endIsolationOfNothing() {
    // One isolated object that is still in the model keeps the isolation going. If none is, the
    // view would stay empty, so normal mode returns.
    if (state.isolationMode !== 'hide' || [...state.isolatedObjects].some(selection.isAttachedToModel)) return
    setIsolationMode('normal')
  }

  function cancelIsolation() {
    if (!opened.isHideIsolationActive()) {
      shell.showToast('当前没有正在隔离的物件')
      return
    }
    // This shows its own toast first; the one about cancelling follows it.
    setIsolationMode('normal')
    shell.recordUsageEvent('isolation', 'cancelled')
    shell.showToast('已取消隔离，其他物件已恢复显示')
  }

  function hideCurrentComponent() {
    const { primarySelectedObject, selectedMembers } = session.opened
    if (!primarySelectedObject || selectedMembers.size === 0) {
      shell.showToast('请先选择一个构件')
      return
    }
    // All of it is gone once the selection is cleared.
    const count = selection.selectedObjectCount()
    const name = opened.objectDisplayName(primarySelectedObject)
    const members = [...selectedMembers]
    selection.clearSelection()
    for (const member of members) opened.setHidden(member, true)
    display.runVisibilityPass()
    selection.updateSelectionToolButtons()
    shell.showToast(count > 1 ? `已隐藏所选 ${count} 个物件` : `已隐藏当前构件：${name}`)
  }

  function showHiddenObjects() {
    // A dimension is one thing, and so is a panel, however many objects draw it.
    const ownerOf = (object: Object3D) => opened.componentBlockOf(object) ?? opened.annotationOwnerOf(object)
    // Counts owners, not objects: a hidden dimension of one line and one sprite gives 1.
    const hiddenCount = new Set([...state.hiddenObjects].map(ownerOf)).size
    const isolated = state.isolationMode === 'hide'
    // Once the override is on, the objects hidden by the file are already shown and give no reason
    // to act again.
    const hiddenByFile = state.modelHasHiddenObjects && !state.showAllOverride
    if (hiddenCount === 0 && !isolated && !hiddenByFile) {
      shell.showToast('没有可显示的隐藏物件')
      return
    }
    opened.showHidden({ alsoOfFile: hiddenByFile })
    if (isolated) opened.isolate('normal')
    display.setWorkingBounds(session.display.modelBounds)
    display.runMaterialPass()
    display.runVisibilityPass()
    selection.renderSelectionDetails()
    edit.refreshEditMenuState()
    shell.showToast(shownAgainText(hiddenCount, hiddenByFile))
  }

  /** Layer switches, layer isolation and locks stay as they are, and pieces in the place of the curves that were cut. */
  function restoreAllObjects() {
    display.clearFilters()
    opened.showHidden()
    edit.restoreSessionDeletedObjects({ announce: false })
    layerTools.restoreDeletedLayers()
    // Comes after the deletions are taken back, so that its passes draw the restored objects too.
    // Its toast is the usual message of this command.
    setIsolationMode('normal')
    layerTools.renderLayerPanel()
    edit.refreshEditMenuState()
    markupTools.scheduleMarkupRedraw()
    const layers = opened.layerTreeState()
    // Picks layers whose own record does not say invisible but which are still switched off. A
    // layer recorded as invisible does not trigger the hint.
    const isSwitchedOff = ({ index, layer }: LayerTreeNode) =>
      layer.visible !== false && !isSwitchedOn(index, layers)
    if (state.layerTree?.nodes.some(isSwitchedOff)) {
      shell.showToast('已恢复全部对象；有图层仍关闭，请在图层中点“全部显示”')
    }
  }

  return {
    setIsolationMode,
    endIsolationOfNothing,
    cancelIsolation,
    hideCurrentComponent,
    showHiddenObjects,
    restoreAllObjects,
  } satisfies Module
}

/**
 * The last text relies on the caller having returned when there was nothing to do: no count and no
 * file objects then means that an isolation ended.
 */
function shownAgainText(hiddenCount: number, hiddenByFile: boolean): string {
  if (hiddenByFile && hiddenCount > 0) return `已显示3DM文件原隐藏物件和本次隐藏的 ${hiddenCount} 个物件`
  if (hiddenByFile) return '已显示3DM文件中原来隐藏的物件'
  return hiddenCount > 0 ? `已显示本次查看中隐藏的 ${hiddenCount} 个物件` : '已退出隐藏其他物件模式'
}
