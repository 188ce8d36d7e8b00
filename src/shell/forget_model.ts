import type { App } from './app.ts'

/** What happens here when the model goes. A file from another app may arrive while any question or tool is open. */
export function createForgetModel({ session, shell }: App) {
  function forgetModel() {
    session.shell.confirmDialogCloser?.()
    shell.closeFloatingMenus()
    shell.closeColorPicker()
    shell.cancelDeferredSelectionClear()
    // A command that still waits for a selection would run on the first tap in the new model.
    shell.cancelPendingCommand({ announce: false })
    shell.setToolMode('select')
    shell.showStatusLine('')
    session.shell.displayModeSwitchRecord = null
  }

  return { forgetModel }
}
