import type { Line, Object3D } from 'three'
import { type MeasuredEdge, measureEdgeChainLength } from '../base/geometry/edge_length.ts'
import type { TapInView } from '../base/geometry/nearest_edge.ts'
import type { Point3 } from '../base/geometry/points.ts'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import type { App } from './app.ts'
import { type MeasuredCurve, measureHitCurveLength } from './core/curve_length.ts'

/** What a tap means to the tools that measure curves and edges. */
export function createLengthPicks({ selection }: App) {
  const inView = (tap: PointerRecord): TapInView => ({
    place: selection.pointerLayerPoint(tap),
    project: selection.projectToLayerPixels,
  })

  function curveAt(tap: PointerRecord): Line | null {
    return (selection.curveHitAt(tap)?.object as Line | undefined) ?? null
  }

  function measuredCurveAt(tap: PointerRecord): { object: Line; measured: MeasuredCurve } | null {
    const object = curveAt(tap)
    const measured = object && measureHitCurveLength(object, inView(tap))
    return measured && { object, measured }
  }

  /** An edge of the surface under the tap; `point`: where the tap hit the surface. */
  function measuredEdgeAt(
    tap: PointerRecord,
  ): { object: Object3D; point: Point3; measured: MeasuredEdge } | null {
    const hit = selection.meshHitAt(tap)
    const measured = hit && measureEdgeChainLength(hit, inView(tap))
    return measured && { object: hit.object, point: hit.point.toArray(), measured }
  }

  return { curveAt, measuredCurveAt, measuredEdgeAt }
}

export type LengthPicks = ReturnType<typeof createLengthPicks>
