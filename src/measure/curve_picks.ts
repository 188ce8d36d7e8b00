import type { Line } from 'three'
import type { App } from '../app.ts'
import type { PointerRecord } from '../selection/records.ts'
import type { TapInView } from './core/nearest_edge.ts'

/** What a tap means to the tools that measure curves. */
export function createCurvePicks({ loading, selection }: App) {
  /** The curve under the tap; the lines of texts and dimensions are none. */
  function curveAt(tap: PointerRecord): Line | null {
    const object = selection.curveHitAt(tap)?.object
    return object && loading.isCurveObject(object) ? (object as Line) : null
  }

  function inView(tap: PointerRecord): TapInView {
    return { place: selection.pointerLayerPoint(tap), project: selection.projectToLayerPixels }
  }

  return { curveAt, inView }
}

export type CurvePicks = ReturnType<typeof createCurvePicks>
