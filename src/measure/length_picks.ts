import type { Line, Object3D } from 'three'
import { type MeasuredEdge, measureEdgeChainLength } from '../base/geometry/edge_length.ts'
import type { TapInView } from '../base/geometry/nearest_edge.ts'
import type { Point3 } from '../base/geometry/points.ts'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import type { App } from './app.ts'
import { type MeasuredCurve, measureHitCurveLength } from './core/curve_length.ts'

/** Where an edge is looked for around a finger, in pixels: on a rim it comes down beside the surface as often as on it. */
const places = [
  [0, 0],
  ...[6, 12].flatMap((radius) =>
    Array.from({ length: 8 }, (_, part) => {
      const angle = (part * Math.PI) / 4
      return [radius * Math.cos(angle), radius * Math.sin(angle)]
    }),
  ),
] as [number, number][]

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

  /** An edge of the surface under the tap or just beside it; `point`: where the surface was hit. */
  function measuredEdgeAt(
    tap: PointerRecord,
  ): { object: Object3D; point: Point3; measured: MeasuredEdge } | null {
    for (const [x, y] of places) {
      const hit = selection.meshHitAt({ ...tap, clientX: tap.clientX + x, clientY: tap.clientY + y })
      const measured = hit && measureEdgeChainLength(hit, inView(tap))
      if (measured) return { object: hit.object, point: hit.point.toArray(), measured }
    }
    return null
  }

  return { curveAt, measuredCurveAt, measuredEdgeAt }
}

export type LengthPicks = ReturnType<typeof createLengthPicks>
