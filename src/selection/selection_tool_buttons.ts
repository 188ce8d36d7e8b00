/*
 * Brings the selection buttons of the page in line with the session: which can be pressed, what
 * they say and whether they look pressed. One update copies the selected members, works out
 * whether all of them are locked, and hands the result to the lock tool as well. Nothing here
 * watches the session, so the update has to be run again after a change. It returns the copy and
 * the lock answer.
 */
import type { Object3D } from 'three'
import { setPressed } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'

/** Which selection tools can be used right now, and what the lock tools would do. */
export function createSelectionToolButtons({ ui, session, shell, opened }: App) {
  const state = session.selection
  let shownLockIcon = ''

  function updateSelectionToolButtons(): { selectedMembers: Object3D[]; selectionLocked: boolean } {
    const selectedMembers = [...session.opened.selectedMembers]
    const nothingSelected = selectedMembers.length === 0
    // `every` is true for an empty list, so without the first test an empty selection would count
    // as locked. One free member among three gives false, and the button then offers to lock.
    const selectionLocked = !nothingSelected && selectedMembers.every(opened.isEffectivelyLocked)
    const { currentModel, isolationMode, hiddenObjects } = session.opened

    ui.toggleSelectedLock.disabled = nothingSelected
    ui.toggleSelectedLock.textContent = selectionLocked ? '解锁当前构件' : '锁定当前构件'
    ui.toggleSelectedLock.setAttribute('aria-pressed', String(selectionLocked))
    ui.unlockAllObjects.disabled = ![...session.opened.objectLockOverrides.values()].includes(true)
    ui.unlockAllObjects.textContent = '解除全部手动锁定'
    ui.unlockAllObjects.setAttribute(
      'aria-label',
      '仅解除本次查看手动添加的物件锁定，不解除文件原锁定或图层锁定',
    )
    updateLockTool(nothingSelected, selectionLocked)

    ui.hideSelectionTool.disabled = nothingSelected
    ui.isolateSelectionTool.disabled = nothingSelected
    const hiddenByFile = session.opened.modelHasHiddenObjects && !session.opened.showAllOverride
    ui.showHiddenObjectsTool.disabled = hiddenObjects.size === 0 && isolationMode !== 'hide' && !hiddenByFile
    const previous = state.previousSelection
    // Remembered items belong to the model they were selected in, so they are offered only while
    // that same model is open.
    ui.selectPreviousObjectsTool.disabled =
      !currentModel || previous?.owner !== currentModel || previous.items.length === 0
    ui.selectAllObjectsTool.disabled = !currentModel
    ui.invertObjectSelectionTool.disabled = !currentModel
    const isolated = opened.isHideIsolationActive()
    ui.cancelIsolationTool.disabled = !isolated
    ui.cancelIsolationTool.setAttribute('aria-pressed', String(isolated))
    return { selectedMembers, selectionLocked }
  }

  function updateLockTool(nothingSelected: boolean, selectionLocked: boolean) {
    const unlocking = session.shell.toolMode === 'unlock-object'
    const pressed = selectionLocked || unlocking
    const button = ui.toggleSelectionLockTool
    button.disabled = !session.opened.currentModel
    setPressed(button, pressed)
    // With nothing selected the button starts or ends unlocking by tap; with a selection it acts
    // on that at once.
    const label = nothingSelected ? (unlocking ? '取消解锁' : '解锁物件') : selectionLocked ? '解锁' : '锁定'
    ui.toggleSelectionLockToolLabel.textContent = label
    const withoutSelection = unlocking
      ? '取消点选解锁，不改变任何物件'
      : '点击后点选要解锁的物件，仅当前查看，不改变图层锁定'
    button.setAttribute('aria-label', nothingSelected ? withoutSelection : `${label}当前选择，仅当前查看`)
    const icon = nothingSelected || selectionLocked ? 'object-unlock' : 'object-lock'
    // The last icon name outlives the call, so an update that needs the same icon leaves it in
    // place.
    if (icon === shownLockIcon) return
    shownLockIcon = icon
    shell.replaceFeatureIcon(button, icon, { decorative: true, size: 22 })
  }

  return { updateSelectionToolButtons } satisfies Module
}
