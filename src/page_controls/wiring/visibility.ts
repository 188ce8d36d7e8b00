/*
 * Connects the buttons for isolating, hiding and locking to `layerTools`, which does the work;
 * only the lock tool chooses between two actions here.
 */
import type { App } from '../app.ts'

/** Isolating, hiding and locking objects. */
export function wireVisibilityControls({ ui, session, shell, layerTools }: App) {
  // Starts the same isolation as `hideOthers` below, but closes the floating menus first.
  ui.isolateSelectionTool.addEventListener('click', () => {
    shell.closeFloatingMenus()
    layerTools.setIsolationMode('hide')
  })
  ui.cancelIsolationTool.addEventListener('click', () => layerTools.cancelIsolation())
  ui.showHiddenObjectsTool.addEventListener('click', () => layerTools.showHiddenObjects())
  ui.ghostOthers.addEventListener('click', () => layerTools.setIsolationMode('ghost'))
  ui.hideOthers.addEventListener('click', () => layerTools.setIsolationMode('hide'))
  ui.hideSelected.addEventListener('click', () => layerTools.hideCurrentComponent())
  ui.restoreObjects.addEventListener('click', () => layerTools.restoreAllObjects())

  ui.toggleSelectedLock.addEventListener('click', () => layerTools.toggleSelectionLock())
  ui.unlockAllObjects.addEventListener('click', () => layerTools.clearManualLocks())
  // The selection is looked at on each click. With 3 members selected their lock is toggled; with
  // none there is nothing to toggle, so the unlock tool starts instead.
  ui.toggleSelectionLockTool.addEventListener('click', () => {
    if (session.opened.selectedMembers.size > 0) layerTools.toggleSelectionLock()
    else layerTools.startUnlockObjectTool()
  })
}
