import { isSamePoint, type TapPlace } from '../src/base/interaction/double_tap.ts'
import { doubleTapMs } from '../src/base/interaction/pointer_samples.ts'
import type { Point, Viewer } from '../tests/support/page_driver.ts'

const lastTaps = new WeakMap<Viewer, TapPlace>()

/** As fast as the page answers; only what would be a double tap waits. */
export async function tapInTurn(viewer: Viewer, places: readonly Point[]) {
  for (const place of places) {
    const last = lastTaps.get(viewer)
    if (last && isSamePoint(last, { time: Date.now(), ...place }))
      await viewer.page.waitForTimeout(doubleTapMs)
    await viewer.touch('touchStart', [place])
    await viewer.touch('touchEnd', [])
    lastTaps.set(viewer, { time: Date.now(), ...place })
  }
}
