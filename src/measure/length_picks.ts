import type { Intersection, Line, Object3D } from 'three'
import { type MeasuredEdge, measureEdgeStretch } from '../base/geometry/edge_length.ts'
import { nearestPlaceOn, type TapInView } from '../base/geometry/nearest_edge.ts'
import type { Point3, ScreenPoint } from '../base/geometry/points.ts'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import type { App } from './app.ts'
import { type MeasuredCurve, measureHitCurveLength } from './core/curve_length.ts'

const ring = (radius: number): ScreenPoint[] =>
  Array.from({ length: 8 }, (_, part) => {
    const angle = (part * Math.PI) / 4
    return { x: radius * Math.cos(angle), y: radius * Math.sin(angle) }
  })

/** Where an edge is looked for around a finger, in pixels: on a rim it comes down beside the surface as often as on it. */
const places = [{ x: 0, y: 0 }, ...ring(6), ...ring(12)]

/** So near to an edge that is seen, one sees its surface on one of its sides. */
const besideEdge = ring(3)

/** Curves are often drawn along edges, and then it is they that are measured. In pixels. */
const clearlyNearer = 6

/** What a tap may mean. */
export interface LinePick<Drawn extends Object3D, Measured> {
  readonly object: Drawn
  readonly measured: Measured
  /** Where the object was hit. */
  readonly point: Point3
  /** Between the finger and the line. */
  readonly distancePx: number
}

export type CurvePick = LinePick<Line, MeasuredCurve>
export type EdgePick = LinePick<Object3D, MeasuredEdge>

/** What a tap means to the tools that measure curves and edges. */
export function createLengthPicks({ selection }: App) {
  const inView = (tap: PointerRecord): TapInView => ({
    place: selection.pointerLayerPoint(tap),
    project: selection.projectToLayerPixels,
  })

  const movedBy = (tap: PointerRecord, { x, y }: ScreenPoint): PointerRecord => ({
    ...tap,
    clientX: tap.clientX + x,
    clientY: tap.clientY + y,
  })

  /** From the finger to where a line passes nearest to it. */
  function wayTo(points: Point3[], tap: PointerRecord): ScreenPoint {
    const { place, project } = inView(tap)
    const { x, y } = nearestPlaceOn(points, { place, project }) ?? { x: Infinity, y: Infinity }
    return { x: x - place.x, y: y - place.y }
  }

  function curveAt(tap: PointerRecord): Line | null {
    return (selection.curveHitAt(tap)?.object as Line | undefined) ?? null
  }

  function measuredCurveAt(tap: PointerRecord): CurvePick | null {
    const hit = selection.curveHitAt(tap)
    const object = hit?.object as Line
    const measured = hit && measureHitCurveLength(object, inView(tap))
    if (!measured) return null
    const { x, y } = wayTo(measured.points, tap)
    return { object, measured, point: hit.point.toArray(), distancePx: Math.hypot(x, y) }
  }

  /** The nearest edge of the surfaces under the tap and just beside it. */
  function measuredEdgeAt(tap: PointerRecord): EdgePick | null {
    const hits = places.flatMap((place) => selection.meshHitAt(movedBy(tap, place)) ?? [])
    const triangles = new Map<string, Intersection>()
    for (const hit of hits) {
      const triangle = `${hit.object.id}:${hit.faceIndex}`
      if (!triangles.has(triangle)) triangles.set(triangle, hit)
    }
    const edges = [...triangles.values()].flatMap((hit) => {
      const measured = measureEdgeStretch(hit, inView(tap))
      if (!measured) return []
      const way = wayTo(measured.points, tap)
      const distancePx = Math.hypot(way.x, way.y)
      return [{ object: hit.object, point: hit.point.toArray(), measured, way, distancePx }]
    })
    return edges.sort((one, other) => one.distancePx - other.distancePx).find(isSeen) ?? null

    /** An edge of a surface behind may pass the finger unseen. */
    function isSeen({ object, way }: (typeof edges)[number]): boolean {
      return besideEdge.some(
        ({ x, y }) => selection.meshHitAt(movedBy(tap, { x: way.x + x, y: way.y + y }))?.object === object,
      )
    }
  }

  return { curveAt, measuredCurveAt, measuredEdgeAt }
}

export type LengthPicks = ReturnType<typeof createLengthPicks>

/** Which of the two a tap means. */
export function nearerLine<Curve extends { distancePx: number }, Edge extends { distancePx: number }>(
  curve: Curve | null,
  edge: Edge | null,
): Curve | Edge | null {
  if (!curve || !edge) return curve ?? edge
  return edge.distancePx + clearlyNearer < curve.distancePx ? edge : curve
}
