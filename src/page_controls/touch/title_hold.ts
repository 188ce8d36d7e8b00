import { pointerDistance } from '../../base/interaction/pointer_samples.ts'

/** A press that moves farther is neither a tap nor a long press. Less than on the model, as a title is only 44 px high. */
const pressTolerancePx = 10

/** The finger on a title. Nothing else hears of it, wherever it goes. */
export function createTitleHold(longPressMs: number) {
  let press: {
    readonly pointerId: number
    readonly x: number
    readonly y: number
    readonly title: HTMLElement
    readonly timer: number
  } | null = null

  function begin(
    { pointerId, clientX: x, clientY: y }: PointerEvent,
    title: HTMLElement,
    whenLong: () => void,
  ) {
    end()
    title.setPointerCapture(pointerId)
    const timer = window.setTimeout(() => {
      end()
      whenLong()
    }, longPressMs)
    press = { pointerId, x, y, title, timer }
  }

  function end() {
    if (!press) return
    const { title, pointerId, timer } = press
    press = null
    window.clearTimeout(timer)
    if (title.hasPointerCapture(pointerId)) title.releasePointerCapture(pointerId)
  }

  return {
    begin,
    end,
    isHeldBy: ({ pointerId }: PointerEvent) => press?.pointerId === pointerId,
    hasMoved: (event: PointerEvent) => press !== null && pointerDistance(press, event) > pressTolerancePx,
  }
}
