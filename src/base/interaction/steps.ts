/** Does work that could pause without a pause: somebody waits for it. */
export function finish<T>(work: Generator<unknown, T>): T {
  let step = work.next()
  while (!step.done) step = work.next()
  return step.value
}

/** Longest stretch for which work keeps the page from drawing and answering touches. */
const sliceMs = 40
/** The same behind the loading screen, of which each picture takes time as well. */
export const loadingSliceMs = 250

/** Does work in short stretches, with `rest` between them; when that rejects, the work ends with its error. */
export async function inSlices<T>(
  work: Iterator<unknown, T>,
  rest: () => Promise<void>,
  longest = sliceMs,
): Promise<T> {
  let end = performance.now() + longest
  for (;;) {
    const step = work.next()
    if (step.done) return step.value
    if (performance.now() < end) continue
    try {
      await rest()
    } catch (error) {
      // What it began must be put in order.
      work.throw?.(error)
      throw error
    }
    end = performance.now() + longest
  }
}
