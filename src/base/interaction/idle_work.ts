/** So long may one piece of work keep the page from drawing and answering touches, in milliseconds. */
const sliceMs = 8

/** On a page that is never idle the work begins, and goes on, at the latest after these times. */
const startTimeoutMs = 2200
const nextTimeoutMs = 100

/** For web views that don't tell when they are idle. */
const startDelayMs = 650
const nextDelayMs = 24

/** Runs work that pauses often in the free moments of the page. The answer stops it for good. */
export function runWhenIdle(work: Iterator<void>): () => void {
  let cancelSlot = requestIdleSlot(runSlice, startTimeoutMs, startDelayMs)

  function runSlice() {
    const end = performance.now() + sliceMs
    while (performance.now() < end) {
      if (work.next().done) return
    }
    cancelSlot = requestIdleSlot(runSlice, nextTimeoutMs, nextDelayMs)
  }
  return () => cancelSlot()
}

/** Runs once in the next free moment, at the latest after the timeout. The answer calls it off. */
export function requestIdleSlot(run: () => void, timeout: number, delay = nextDelayMs): () => void {
  if (typeof requestIdleCallback !== 'function') {
    const timer = setTimeout(run, delay)
    return () => clearTimeout(timer)
  }
  const slot = requestIdleCallback(run, { timeout })
  return () => cancelIdleCallback(slot)
}
