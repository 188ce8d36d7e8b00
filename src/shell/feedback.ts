import { setShown } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'
import type { ShellServices } from './services.ts'

/** Keeps a number and what it counts on one line, and a dot between two facts at the end of one. */
const noBreakSpace = '\u00a0'

/** A slow phone works on so many for a second. */
const fewestAnnounced = 10_000

/** The two surfaces for one-line messages. Neither queues: the newest text replaces the one shown. */
export function createFeedback({ ui, session: { shell } }: App) {
  let isWorkAnnounced = false

  function showToast(text: string, durationMs = 2800) {
    ui.toast.textContent = text.replace(/(\d) (?=[\p{L}\d㎡])| (?=·)/gu, `$1${noBreakSpace}`)
    setShown(ui.toast, true)
    window.clearTimeout(shell.toastHideTimer)
    shell.toastHideTimer = window.setTimeout(() => setShown(ui.toast, false), durationMs)
  }

  /** While it works the page shows nothing new, so what it does must be on the screen before. */
  const announceWork: ShellServices['announceWork'] = (text, objectCount, work) => {
    if (isWorkAnnounced) return
    if (objectCount < fewestAnnounced) {
      work()
      return
    }
    isWorkAnnounced = true
    showToast(text, 600_000)
    const shown = ui.toast.textContent
    requestAnimationFrame(() =>
      setTimeout(() => {
        isWorkAnnounced = false
        try {
          work()
        } finally {
          if (ui.toast.textContent === shown) showToast(text, 0)
        }
      }),
    )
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

  return { showToast, announceWork, showStatusLine, vibrate } satisfies Module
}
