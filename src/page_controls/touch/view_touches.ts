import { swallow } from '../../base/interaction/pointer_samples.ts'
import type { ViewportKey } from '../../base/view/view_keys.ts'
import { keepClicksAfterFlicks } from '../../shell/touch/flicks.ts'
import type { App } from '../app.ts'
import { createLostPointers } from './lost_pointers.ts'

/** What fingers on the model land on. The markup layer covers the canvas while a tool takes points. */
const surfaceSelector = '#canvas, #markupLayer, [data-quad-input]'

/** After `press` comes one end: `release`, or `cancel` for a finger that was taken away or lifted unheard. */
export interface TouchListener {
  /** Asked before the press. True: neither the listeners after this one nor the view's controls hear of the finger. */
  usesUp?(event: PointerEvent, view: ViewportKey): boolean
  press?(event: PointerEvent, view: ViewportKey): void
  move?(event: PointerEvent, view: ViewportKey): void
  release?(event: PointerEvent, view: ViewportKey): void
  cancel?(pointerId: number, view: ViewportKey): void
}

interface Touch {
  readonly surface: Element
  readonly view: ViewportKey
}

/** Hands out the fingers on the model, in the single view as in the four, to each listener in its turn. */
export function createViewTouches({ ui, shell }: App) {
  const listeners: TouchListener[] = []
  const fingers = new Map<number, Touch>()
  const lost = createLostPointers(giveUp)

  function hearTouches(listener: TouchListener) {
    listeners.push(listener)
  }

  function press(event: PointerEvent, surface: Element, view: ViewportKey) {
    fingers.set(event.pointerId, { surface, view })
    for (const listener of listeners) {
      if (listener.usesUp?.(event, view)) {
        fingers.delete(event.pointerId)
        swallow(event)
        return
      }
      listener.press?.(event, view)
    }
  }

  function follow(event: PointerEvent) {
    const { type, pointerId } = event
    const finger = fingers.get(pointerId)
    if (!finger) return
    if (type === 'pointermove') {
      if (lost.has(pointerId)) retakeCapture(pointerId, finger.surface)
      for (const listener of listeners) listener.move?.(event, finger.view)
    } else if (type === 'pointerup') {
      forget(pointerId)
      for (const listener of listeners) listener.release?.(event, finger.view)
    } else {
      giveUp(pointerId)
    }
  }

  function forget(pointerId: number) {
    lost.forget(pointerId)
    fingers.delete(pointerId)
  }

  function giveUp(pointerId: number) {
    const finger = fingers.get(pointerId)
    if (!finger) return
    forget(pointerId)
    for (const listener of listeners) listener.cancel?.(pointerId, finger.view)
  }

  /** Every finger loses its capture after its release, too; only one that is still down matters. */
  function handleLostCapture(pointerId: number, surface: Element) {
    if (fingers.get(pointerId)?.surface !== surface) return
    shell.dropLongPress()
    lost.waitFor(pointerId)
  }

  function retakeCapture(pointerId: number, surface: Element) {
    lost.waitFor(pointerId)
    try {
      surface.setPointerCapture(pointerId)
    } catch {
      // The finger was lifted in this moment.
    }
  }

  function install() {
    // The system uses pointer ids again: the finger that has the id now is another one.
    window.addEventListener('pointerdown', ({ pointerId }) => lost.dropNow(pointerId), true)
    for (const surface of ui.viewport.querySelectorAll<HTMLElement>(surfaceSelector)) {
      const view = (surface.dataset['quadInput'] ?? 'single') as ViewportKey
      keepClicksAfterFlicks(surface)
      surface.addEventListener('pointerdown', (event) => press(event, surface, view), true)
      surface.addEventListener('lostpointercapture', ({ pointerId }) => handleLostCapture(pointerId, surface))
      surface.addEventListener('gotpointercapture', ({ pointerId }) => lost.forget(pointerId))
    }
    for (const type of ['pointermove', 'pointerup', 'pointercancel'] as const)
      window.addEventListener(type, follow, true)
  }

  return {
    install,
    reset: () => [...fingers.keys()].forEach(forget),
    hearTouches,
    isOnView: (element: Element) => element.closest(surfaceSelector) !== null,
  }
}

export type ViewTouches = ReturnType<typeof createViewTouches>
