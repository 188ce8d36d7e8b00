import { isPickTool } from '../../base/interaction/running_tool.ts'
import type { App } from '../app.ts'
import type { GestureRecogniser } from './gesture.ts'
import type { ViewTouches } from './view_touches.ts'

/**
 * A ring around the finger that may tap a point: a slow phone needs a moment to find the point in a large model, and who wears gloves
 * can't feel whether the screen took the tap.
 */
export function createTouchRing({ ui, session }: App, { hearTouches }: ViewTouches): GestureRecogniser {
  const { fingers } = session.shell
  const hide = () => ui.touchRing.classList.remove('shown')

  function follow({ pointerId, pointerType, clientX, clientY }: PointerEvent) {
    const tool = session.shell.runningTool
    // A stroke shows itself.
    const mayTap = fingers.get(pointerId)?.mayTap && isPickTool(tool) && tool?.drag !== 'stroke'
    if (pointerType !== 'touch' || !mayTap) return hide()
    ui.touchRing.style.translate = `${clientX}px ${clientY}px`
    ui.touchRing.classList.add('shown')
  }

  return {
    install: () => hearTouches({ press: follow, move: follow, release: hide, cancel: hide }),
    reset: hide,
  }
}
