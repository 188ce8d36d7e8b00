import { awaitLongPress, type LongPress } from '../../base/interaction/long_press.ts'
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
    readonly longPress: LongPress
  } | null = null

  function begin(
    { pointerId, clientX: x, clientY: y }: PointerEvent,
    title: HTMLElement,
    whenLong: () => void,
  ) {
    end()
    title.setPointerCapture(pointerId)
    const longPress = awaitLongPress(longPressMs, () => {
      end()
      whenLong()
    })
    press = { pointerId, x, y, title, longPress }
  }

  const hasMoved = (event: PointerEvent) => press !== null && pointerDistance(press, event) > pressTolerancePx

  /** The finger has left. Answers whether that was a tap. */
  function finish(event: PointerEvent): boolean {
    const isTap = event.type === 'pointerup' && !hasMoved(event) && press?.longPress.lift() === false
    end()
    return isTap
  }

  function end() {
    if (!press) return
    const { title, pointerId, longPress } = press
    press = null
    longPress.drop()
    if (title.hasPointerCapture(pointerId)) title.releasePointerCapture(pointerId)
  }

  return {
    begin,
    finish,
    end,
    isHeldBy: ({ pointerId }: PointerEvent) => press?.pointerId === pointerId,
    hasMoved,
  }
}
