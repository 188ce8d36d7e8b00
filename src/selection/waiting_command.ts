/*
 * Starts commands on the current selection or keeps a single one waiting in
 * `state.pendingCommand`. A start first ends the former wait, then either executes or stores the
 * command and switches to the select tool. Later calls of `finishPendingCommand` test readiness
 * again and run the command, or refresh the guide and the finish button. Both the finish and the
 * cancel go through `dropPendingCommand`, which resets button and guide and tells the others.
 */
import type { App, Module } from './app.ts'
import type { SelectionServices } from './services.ts'
import type { PendingCommand } from './state.ts'

/** Commands that need a selection: they run at once when it fits, else they wait until enough objects are picked. */
export function createSelectionCommands({ ui, session, shell, selection, notices }: App) {
  const state = session.selection

  const startSelectionCommand: SelectionServices['startSelectionCommand'] = (
    label,
    execute,
    options = {},
  ) => {
    if (!session.opened.currentModel) {
      shell.showToast('请先打开3DM模型')
      return false
    }
    const { needs = 1, takesSeveral = false, notReadyMessage = '', inSelectMenu = false } = options
    // A number is both the minimum and the test. With a function the test is its own, and the
    // minimum, 2 or 1, serves the guide and the choice between waiting and running at once on a
    // pick.
    const [minimum, isReady] =
      typeof needs === 'number'
        ? [needs, () => selectedTargetCount() >= needs]
        : [takesSeveral ? 2 : 1, needs]
    // Before the readiness test, so that a command that runs at once also ends the one that
    // waited.
    cancelPendingCommand({ announce: false })
    if (isReady()) {
      execute()
      return true
    }
    const command = { label, execute, minimum, isReady, notReadyMessage, inSelectMenu }
    const locked = selection.describeLocked()
    // Not ready with enough objects means the wrong kind, so they are cleared. One object where
    // two are needed is kept and counts towards the two.
    const isUnfit = locked !== '' || isEnoughFor(command)
    // The user starts afresh.
    if (isUnfit) selection.clearSelection()
    shell.closeFloatingMenus()
    // Stored before the tool mode changes, because a prompt asked for during that change does
    // nothing while no command is pending.
    state.pendingCommand = command
    shell.setToolMode('select')
    const reason = locked ? `请选择未锁定的物件（${locked}）` : isUnfit && notReadyMessage
    const wanted = reason || '现在请选择物件'
    const more = minimum > 1 ? '，选够后点完成' : ''
    shell.showToast(`“${label}”已启动：${wanted}${more}`, 4200)
    return true
  }

  const finishPendingCommand: SelectionServices['finishPendingCommand'] = ({ force = false } = {}) => {
    const command = state.pendingCommand
    if (!command) return false
    const ready = command.isReady()
    // With several objects the user says when it is enough.
    if (ready && (command.minimum === 1 || force)) {
      // Dropped before it executes, or a command that `execute` itself sets waiting would be wiped
      // out afterwards.
      dropPendingCommand()
      command.execute()
      return true
    }
    showCommandPrompt()
    // Too few objects are no mistake while the user is still picking, so the toast comes only on
    // force or when the count is already enough.
    if (!ready && (force || isEnoughFor(command)))
      shell.showToast(command.notReadyMessage || `“${command.label}”选择的物件数量或类型还不符合要求`)
    return true
  }

  function cancelPendingCommand({ announce = true } = {}): boolean {
    const command = state.pendingCommand
    if (!command) return false
    dropPendingCommand()
    if (announce) shell.showToast(`已取消“${command.label}”`)
    return true
  }

  function dropPendingCommand() {
    state.pendingCommand = null
    ui.finishDrawingTool.disabled = false
    shell.hideToolGuide()
    notices.tell('waitingCommandChanged')
  }

  /** Where it is not ready all the same, the objects are of the wrong kind. */
  const isEnoughFor = ({ minimum }: PendingCommand) => selectedTargetCount() >= minimum

  /** 0 as soon as anything selected is locked. */
  function selectedTargetCount(): number {
    return selection.transformableRoots().length
  }

  function showCommandPrompt() {
    const command = state.pendingCommand
    if (!command) return
    const { label, minimum } = command
    const count = selectedTargetCount()
    const several = minimum > 1
    const isReady = several && command.isReady()
    // One part stands for all that its object came apart into.
    const needed = isReady ? Math.min(count, minimum) : minimum
    shell.showToolGuide(
      `命令 · ${label}`,
      several
        ? `请继续点选物件；当前 ${count} 个，至少需要 ${needed} 个。选够后点“完成”。`
        : '请在模型中点选要执行命令的物件；选中后会立即进入下一步。',
      { stepLabel: `${count}/${needed}${several ? '+' : ''}`, canFinish: several, cancelLabel: '取消命令' },
    )
    // A command for one object leaves the button enabled, since it does not wait for it.
    ui.finishDrawingTool.disabled = several && !isReady
  }

  return {
    startSelectionCommand,
    showCommandPrompt,
    finishPendingCommand,
    cancelPendingCommand,
  } satisfies Module
}
