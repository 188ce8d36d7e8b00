/*
 * Ties the visibility and lock buttons to the loading service, which does the work; the handlers
 * only pick the call, and the isolate tool closes the floating menus before it.
 */
import type { App } from '../app.ts'

/** Isolating, hiding and locking objects. */
export function wireVisibilityControls({ ui, session, shell, loading }: App) {
  ui.isolateSelectionTool.addEventListener('click', () => {
    shell.closeFloatingMenus()
    loading.setIsolationMode('hide')
  })
  ui.cancelIsolationTool.addEventListener('click', () => loading.cancelIsolation())
  ui.showHiddenObjectsTool.addEventListener('click', () => loading.showHiddenObjects())
  ui.ghostOthers.addEventListener('click', () => loading.setIsolationMode('ghost'))
  ui.hideOthers.addEventListener('click', () => loading.setIsolationMode('hide'))
  ui.hideSelected.addEventListener('click', () => loading.hideCurrentComponent())
  ui.restoreObjects.addEventListener('click', () => loading.restoreAllObjects())

  ui.toggleSelectedLock.addEventListener('click', () => loading.toggleSelectionLock())
  ui.unlockAllObjects.addEventListener('click', () => loading.clearManualLocks())
  ui.toggleSelectionLockTool.addEventListener('click', () => {
    // The size is read at each click: with one or more members selected their lock is toggled,
    // with none the tool for unlocking an object starts instead.
    if (session.selection.selectedMembers.size > 0) loading.toggleSelectionLock()
    else loading.startUnlockObjectTool()
  })
}
