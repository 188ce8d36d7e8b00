import type { App } from './app.ts'
import { historyStepOf, isOrthogonalSnapToggleKey } from './core/keys.ts'

/**
 * The page's own keys. Fields and dialogs hear a key first; what they have used up is marked as such and left alone here,
 * so that one Escape has one effect.
 */
export function createKeyboard({ session, selection, edit }: App) {
  function leave() {
    if (!selection.cancelPendingCommand()) session.shell.runningTool?.cancel()
  }

  function actionOf(event: KeyboardEvent): (() => void) | undefined {
    const { runningTool } = session.shell
    const { pendingCommand } = session.selection
    if (event.key === 'Escape') return pendingCommand || runningTool ? leave : undefined
    if (isOrthogonalSnapToggleKey(event)) {
      return () => edit.toggleOrthogonalRotationSnap()
    }
    const step = historyStepOf(event)
    return step ? () => edit.runHistoryStep(step) : undefined
  }

  function handleKeyDown(event: KeyboardEvent) {
    // In the middle of a word a key belongs to the input method.
    if (event.defaultPrevented || event.isComposing) return
    const act = actionOf(event)
    if (!act) return
    event.preventDefault()
    act()
  }

  return { installKeyboard: () => document.addEventListener('keydown', handleKeyDown) }
}
