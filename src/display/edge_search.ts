import type { EdgeLines, FineOutline } from '../base/geometry/feature_edges.ts'
import { finish } from '../base/interaction/steps.ts'
import type { App } from './app.ts'

/** A finger that comes down meanwhile waits for no longer, in milliseconds. */
const stepMs = 24
/** Within that time all copies of the mesh in sight have drawn them. */
const keptMs = 1000

/**
 * Looks for the lines of fine outlines that come close enough to show. A large one takes half a second: all at once, it would
 * hold up the fingers that move the view.
 */
export function createEdgeSearch({ display }: App) {
  const searches = new Map<FineOutline, Generator<void, EdgeLines>>()
  const found = new Map<FineOutline, EdgeLines>()
  let goesOn = false
  /** Spent by this frame. */
  let madeMs = 0
  let isRefused = false

  /** Null while they are looked for; then the view is drawn again. */
  function takeLines(outline: FineOutline, { atOnce }: { atOnce: boolean }): EdgeLines | null {
    const lines = found.get(outline)
    if (lines) return lines
    if (atOnce) return finish(outline.search())
    if (!searches.has(outline)) searches.set(outline, outline.search())
    if (!goesOn) requestAnimationFrame(goOn)
    goesOn = true
    return null
  }

  function goOn() {
    const end = performance.now() + stepMs
    for (const [outline, search] of searches) {
      while (performance.now() < end) {
        const step = search.next()
        if (!step.done) continue
        searches.delete(outline)
        found.set(outline, step.value)
        setTimeout(() => found.delete(outline), keptMs)
        display.overlayChanged()
        break
      }
    }
    goesOn = searches.size > 0
    if (goesOn) requestAnimationFrame(goOn)
  }

  /**
   * Runs work of which a frame asks for much at once, as the first one that comes close to a large façade does. What would hold the
   * frame up is refused, and asked for again by the next one.
   */
  function makeInTurn(make: () => void, { atOnce }: { atOnce: boolean }) {
    if (atOnce) return make()
    if (madeMs === 0) {
      requestAnimationFrame(() => {
        if (isRefused) display.overlayChanged()
        isRefused = false
        madeMs = 0
      })
    }
    if (madeMs > stepMs) {
      isRefused = true
      return
    }
    const start = performance.now()
    make()
    madeMs += Math.max(performance.now() - start, Number.MIN_VALUE)
  }

  function forgetSearches() {
    searches.clear()
    found.clear()
  }

  return { takeLines, makeInTurn, forgetSearches }
}
