import type { App } from './app.ts'
import { historyStepOf, isOrthogonalSnapToggleKey } from './core/keys.ts'

/**
 * The page's own keys. Fields and dialogs hear a key first; what they have used up is marked as such and left alone here,
 * so that one Escape has one effect.
 */
export function createKeyboard({ session, shell, loading, edit }: App) {
  /** What Escape leaves, innermost first. The other tools are left by the step guide or the back button. */
  const escapes: readonly { readonly isRunning: () => boolean; readonly leave: () => void }[] = [
    {
      isRunning: () => session.shell.toolMode === 'unlock-object',
      leave: () => loading.exitUnlockPickMode(),
    },
    { isRunning: () => session.shell.pendingCommand !== null, leave: () => shell.cancelPendingCommand() },
    { isRunning: () => session.edit.pointTransformSession !== null, leave: () => edit.cancelPointToPoint() },
    {
      isRunning: () => session.shell.runningTool !== null,
      leave: () => session.shell.runningTool?.cancel(),
    },
    { isRunning: () => session.edit.rotateSession !== null, leave: () => edit.cancelRotateOrient() },
    { isRunning: () => session.edit.trimSplitSession !== null, leave: () => edit.finishTrimSplit('cancel') },
    {
      isRunning: () => session.edit.surfaceCommandSession !== null,
      leave: () => edit.cancelSurfaceCommand(),
    },
  ]

  function actionOf(event: KeyboardEvent): (() => void) | undefined {
    if (event.key === 'Escape') return escapes.find(({ isRunning }) => isRunning())?.leave
    if (isOrthogonalSnapToggleKey(event)) {
      return () =>
        shell.setOrthogonalRotationSnap(!session.shell.displaySettings.orthogonalRotationSnapEnabled)
    }
    const step = historyStepOf(event)
    return step ? () => edit.runHistoryStep(step) : undefined
  }

  function handleKeyDown(event: KeyboardEvent) {
    if (event.defaultPrevented) return
    const act = actionOf(event)
    if (!act) return
    event.preventDefault()
    act()
  }

  return { installKeyboard: () => document.addEventListener('keydown', handleKeyDown) }
}
