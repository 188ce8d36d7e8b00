import { inputTime } from './pointer_samples.ts'

/** A finger that came down just now, and may rest. */
export interface LongPress {
  /** It is lifted where it was. Answers whether it had rested for long enough; what waited for that is done by then. */
  lift(): boolean
  /** It did something else. */
  drop(): void
}

/**
 * Does the work once the finger has rested for so long. A busy page hears of moves long after the finger moved. The browser tells of some
 * before a frame, and of others right after it, before any timer: so both are awaited, too.
 */
export function awaitLongPress(restMs: number, work: () => void): LongPress {
  const pressedAt = inputTime()
  let isOver = false
  let frame = 0
  let timer = setTimeout(
    () => {
      frame = requestAnimationFrame(() => {
        timer = setTimeout(take)
      })
    },
    pressedAt + restMs - performance.now(),
  )

  function drop() {
    isOver = true
    clearTimeout(timer)
    cancelAnimationFrame(frame)
  }

  function take() {
    drop()
    work()
  }

  function lift() {
    const isLong = !isOver && inputTime() - pressedAt >= restMs
    if (isLong) take()
    else drop()
    return isLong
  }

  return { lift, drop }
}
