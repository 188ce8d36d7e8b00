/*
 * Locks and unlocks objects through overrides kept in the session. Both commands write the
 * overrides first and then call `refreshAfterLockChange`, which brings the picture and the
 * selection in line, before a message tells the outcome.
 */
import type { App, Module } from './app.ts'
import { refreshAfterLockChange } from './lock_refresh.ts'

/** Locks of objects for this viewing. Layer locks change in the layer panel only. */
export function createObjectLocks(app: App) {
  const { session, shell, opened } = app

  function toggleSelectionLock() {
    const { selectionItems, selectedMembers } = session.opened
    if (selectedMembers.size === 0) {
      shell.showToast('请先选择一个构件')
      return
    }
    const members = [...selectedMembers]
    // One free member is enough to lock them all. The check for an empty selection has to come
    // first, as `every` is true for no members.
    const lock = !opened.withPassCache(() => members.every(opened.isEffectivelyLocked))
    const roots = selectionItems.flatMap((item) => item.roots)
    for (const object of [...roots, ...members]) opened.setLockOverride(object, lock)
    refreshAfterLockChange(app)
    if (lock) shell.showToast('当前构件已锁定并显示为深灰色')
    else if (opened.withPassCache(() => members.some(opened.isEffectivelyLocked))) {
      shell.showToast('对象已解除单独锁定；所在图层仍锁定，请在图层面板解锁')
    } else shell.showToast('当前构件已解锁')
  }

  /** What the user unlocked stays unlocked. */
  function clearManualLocks() {
    for (const [object, locked] of session.opened.objectLockOverrides) {
      if (locked) opened.setLockOverride(object, undefined)
    }
    refreshAfterLockChange(app)
    shell.showToast('已解除本次查看中手动添加的全部对象锁定')
  }

  return { toggleSelectionLock, clearManualLocks } satisfies Module
}
