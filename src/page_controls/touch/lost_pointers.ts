/** How long a pointer that lost its capture may stay silent. */
const longestSilenceMs = 900

/**
 * Web views sometimes take the capture of a pointer away in the middle of a gesture, and then its release may never be heard.
 * Such a pointer is listed here. One that stays silent has long been lifted and is dropped, so that no view keeps its finger.
 */
export function createLostPointers(drop: (pointerId: number) => void) {
  const timers = new Map<number, number>()

  /** Lists the pointer; every further sign of it begins the wait anew. */
  function waitFor(pointerId: number) {
    window.clearTimeout(timers.get(pointerId))
    timers.set(
      pointerId,
      window.setTimeout(() => dropNow(pointerId), longestSilenceMs),
    )
  }

  function forget(pointerId: number): boolean {
    window.clearTimeout(timers.get(pointerId))
    return timers.delete(pointerId)
  }

  function dropNow(pointerId: number) {
    if (forget(pointerId)) drop(pointerId)
  }

  return {
    waitFor,
    /** The pointer is heard again, or its gesture has ended. */
    forget,
    /** Drops the pointer without waiting any longer, if it is listed. */
    dropNow,
    has: (pointerId: number) => timers.has(pointerId),
  }
}
