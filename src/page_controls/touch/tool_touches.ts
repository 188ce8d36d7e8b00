import type { App } from '../app.ts'
import type { GestureRecogniser } from './gesture.ts'
import type { ViewTouches } from './view_touches.ts'

/** What a running tool hears of a finger besides its taps. */
export function createToolTouches({ session }: App, { hearTouches }: ViewTouches): GestureRecogniser {
  function tellTool(press: PointerEvent) {
    session.shell.runningTool?.takePress?.(press)
  }

  function interrupt() {
    session.shell.runningTool?.interrupt?.()
  }

  return {
    install: () => hearTouches({ press: tellTool, cancel: interrupt }),
    reset: interrupt,
  }
}
