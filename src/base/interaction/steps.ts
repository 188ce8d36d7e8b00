/** Does work that could pause without a pause: somebody waits for it. */
export function finish<T>(work: Generator<unknown, T>): T {
  let step = work.next()
  while (!step.done) step = work.next()
  return step.value
}

/** Of the objects of a model, so many are looked at within a few milliseconds. */
const itemsPerStep = 500

/** Does something with each of many items, with pauses in between. */
export function* forEachInSteps<Item>(
  items: Iterable<Item>,
  act: (item: Item) => void,
): Generator<void, void> {
  let left = itemsPerStep
  for (const item of items) {
    act(item)
    if (--left > 0) continue
    left = itemsPerStep
    yield
  }
}

/** Longest stretch for which work keeps the page from drawing and answering touches. */
const sliceMs = 40

/** Does work in short stretches, with `rest` between them; when that rejects, the work ends with its error. */
export async function inSlices<T>(work: Iterator<unknown, T>, rest: () => Promise<void>): Promise<T> {
  let before = performance.now()
  let end = before + sliceMs
  for (;;) {
    const step = work.next()
    if (step.done) return step.value
    const now = performance.now()
    const next = now + (now - before)
    before = now
    // Steps are mostly as long as the one before.
    if (next < end) continue
    try {
      await rest()
    } catch (error) {
      // What it began must be put in order.
      work.throw?.(error)
      throw error
    }
    before = performance.now()
    end = before + sliceMs
  }
}
