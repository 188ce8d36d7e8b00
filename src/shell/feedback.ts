import { setShown } from '../page/elements/element_state.ts'
import type { App } from './app.ts'

/** Keeps a number and what it counts on one line, and a dot between two facts at the end of one. */
const noBreakSpace = '\u00a0'

/** The two surfaces for one-line messages. Neither queues: the newest text replaces the one shown. */
export function createFeedback({ ui, session: { shell } }: App) {
  function showToast(text: string, durationMs = 2800) {
    ui.toast.textContent = text.replace(/(\d) (?=[\p{L}\d])| (?=·)/gu, `$1${noBreakSpace}`)
    setShown(ui.toast, true)
    window.clearTimeout(shell.toastHideTimer)
    shell.toastHideTimer = window.setTimeout(() => setShown(ui.toast, false), durationMs)
  }

  function showStatusLine(text: string, durationMs = 4800) {
    window.clearTimeout(shell.statusLineTimer)
    shell.statusLineTimer = 0
    ui.stats.textContent = text
    setShown(ui.stats, text !== '')
    if (text === '') return
    shell.statusLineTimer = window.setTimeout(
      () => {
        shell.statusLineTimer = 0
        setShown(ui.stats, false)
      },
      Math.max(1200, durationMs || 4800),
    )
  }

  function vibrate(durationMs: number) {
    try {
      navigator.vibrate?.(durationMs)
    } catch {
      // Some web views offer the function and refuse the call.
    }
  }

  return { showToast, showStatusLine, vibrate }
}
