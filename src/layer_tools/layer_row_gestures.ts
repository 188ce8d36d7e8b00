import { awaitLongPress, type LongPress } from '../base/interaction/long_press.ts'
import { swallow } from '../base/interaction/pointer_samples.ts'

/** How long a finger rests on a row to open its actions, and how far it may move meanwhile. */
const LONG_PRESS_MS = 550
const MOVE_TOLERANCE_PX = 10

const controlSelector = 'button, input, label'

/** Opens a row's actions by a long press, the context menu or the keyboard. Its buttons keep their own meaning. */
export function installRowGestures(
  list: HTMLElement,
  openActions: (row: HTMLElement) => void,
  vibrate: (durationMs: number) => void,
) {
  let press: { pointerId: number; x: number; y: number; row: HTMLElement; longPress: LongPress } | null = null
  /** The finger that opened the actions, until another press begins. */
  let openingPointer: number | null = null

  /** The row under an event, unless one of its controls was meant. */
  function rowOf(event: Event): HTMLElement | null {
    const target = event.target as Element
    return target.closest(controlSelector) ? null : target.closest<HTMLElement>('.layer-row')
  }

  function cancelPress() {
    if (!press) return
    press.longPress.drop()
    press.row.classList.remove('is-long-pressing')
    press = null
  }

  function finishPress(row: HTMLElement) {
    openingPointer = press?.pointerId ?? null
    cancelPress()
    openActions(row)
  }

  list.addEventListener('pointerdown', (event) => {
    const row = rowOf(event)
    if (!row || event.button > 0) return
    cancelPress()
    row.classList.add('is-long-pressing')
    const longPress = awaitLongPress(LONG_PRESS_MS, () => {
      vibrate(32)
      finishPress(row)
    })
    press = { pointerId: event.pointerId, x: event.clientX, y: event.clientY, row, longPress }
  })
  list.addEventListener('pointermove', (event) => {
    if (press?.pointerId !== event.pointerId) return
    if (Math.hypot(event.clientX - press.x, event.clientY - press.y) > MOVE_TOLERANCE_PX) cancelPress()
  })
  list.addEventListener('pointerup', () => press?.longPress.lift())
  for (const end of ['pointerup', 'pointercancel', 'lostpointercapture']) {
    list.addEventListener(end, cancelPress)
  }

  // The actions open under the resting finger: the click of its release would press one of them.
  const forgetOpeningPointer = () => {
    openingPointer = null
  }
  window.addEventListener('pointerdown', forgetOpeningPointer, { capture: true })
  window.addEventListener(
    'click',
    (event) => {
      if ((event as PointerEvent).pointerId === openingPointer) swallow(event)
    },
    { capture: true },
  )

  list.addEventListener('contextmenu', (event) => {
    const row = rowOf(event)
    if (!row) return
    event.preventDefault()
    // The system also sends this event in the course of a long press.
    if (openingPointer === null) finishPress(row)
  })
  list.addEventListener('keydown', (event) => {
    const row = event.target as HTMLElement
    const asksForMenu = event.key === 'ContextMenu' || (event.shiftKey && event.key === 'F10')
    if (!asksForMenu || !row.matches('.layer-row')) return
    event.preventDefault()
    openActions(row)
  })
}
