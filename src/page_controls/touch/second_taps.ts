import { isSecondTap, type TapPlace } from '../../base/interaction/double_tap.ts'
import { doubleTapMs, eventTimestamp, swallow } from '../../base/interaction/pointer_samples.ts'
import { element } from '../../page/elements/make_element.ts'
import type { App } from '../app.ts'
import type { ViewTouches } from './view_touches.ts'

const shieldClass = 'tap-shield'

interface Press extends TapPlace {
  /** Weakly: a row of a list may hold a model that is closed. */
  readonly pressed: WeakRef<Element>
  /** Pressing the same again would do the same again. */
  isDone: boolean
}

/**
 * A gloved thumb often taps twice. Where the first tap changes what lies under the finger, the second one was meant for what is gone, and
 * presses nothing. A button that stays takes both, unless its markup says `data-once`.
 */
export function createSecondTaps({ ui }: App, { isOnView }: ViewTouches) {
  let press: Press | null = null
  /** The press before, when both make a double tap. */
  let first: Press | null = null
  /** When the last press began, if on a shield. That takes the whole tap: it may have gone before the finger lifts. */
  let shieldedFrom = Number.POSITIVE_INFINITY

  /** A button is one thing with its icon, and so is the view with all that is drawn over it. */
  const thingOf = (found: Element) =>
    isOnView(found) ? ui.viewport : (found.closest('button, label') ?? found)

  function isGone({ x, y, pressed }: Press): boolean {
    const found = document.elementFromPoint(x, y)
    return found !== null && thingOf(found) !== pressed.deref()
  }

  const isOnShield = ({ target }: MouseEvent) => (target as Element).className === shieldClass

  /** What a shield takes is none, nor are the clicks of keys and scripts, which have no count. */
  const isTap = (event: MouseEvent) => (event.type !== 'click' || event.detail > 0) && !isOnShield(event)

  function begin(event: PointerEvent) {
    shieldedFrom = isOnShield(event) ? eventTimestamp(event) : Number.POSITIVE_INFINITY
    // Nor does it close a menu or a panel, as a press outside of them.
    if (isOnShield(event)) swallow(event)
    if (!isTap(event)) return
    const former = press
    const { clientX: x, clientY: y, target } = event
    const pressed = new WeakRef(thingOf(target as Element))
    press = { time: eventTimestamp(event), x, y, pressed, isDone: false }
    first = former && isSecondTap(former, press) ? former : null
    dropSecondTap(event)
  }

  function dropSecondTap(event: MouseEvent) {
    if (isTap(event) && isMeantForWhatWasThere(event)) swallow(event)
  }

  function isMeantForWhatWasThere(event: MouseEvent): boolean {
    // A busy page hears of the next finger before the click of this one.
    const time = eventTimestamp(event)
    if (time >= shieldedFrom) return true
    if (!first || !press || time < press.time) return false
    const isSame = thingOf(event.target as Element) === first.pressed.deref()
    return isSame ? first.isDone : isGone(first)
  }

  /** Also against a second tap that was made later, while the page was too busy to answer the first. */
  function shieldWhatCameUp(event: MouseEvent) {
    if (!press || !isTap(event)) return
    press.isDone = thingOf(event.target as Element).matches('[data-once]')
    if (!press.isDone && !isGone(press)) return
    const raised = element('div', { className: shieldClass })
    Object.assign(raised.style, { left: `${press.x}px`, top: `${press.y}px` })
    document.body.append(raised)
    requestAnimationFrame(() => setTimeout(() => raised.remove(), doubleTapMs))
  }

  function install() {
    window.addEventListener('pointerdown', begin, true)
    for (const type of ['mousedown', 'click', 'dblclick'] as const)
      window.addEventListener(type, dropSecondTap, true)
    window.addEventListener('click', shieldWhatCameUp)
  }

  return { install }
}
