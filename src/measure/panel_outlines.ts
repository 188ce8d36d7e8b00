import { type Object3D, Vector3 } from 'three'
import { isStraight, type MeasuredEdge } from '../base/geometry/edge_length.ts'
import type { Point3 } from '../base/geometry/points.ts'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import type { App } from './app.ts'
import type { EdgePick } from './length_picks.ts'

/** Ends of edges that are closer together can't be told apart: in pixels, and as a part of how long the edge shows. */
const asOnePx = 12
const asOnePart = 0.1

/** As a part of an edge's length. */
const sameEnd = 1e-4
const sameDirection = 1 - 1e-6

/** From afar the bars and the glass of a panel look like one thing: then people mean its outline. */
export function createPanelOutlines({ selection, loading }: App) {
  function outlinesAmong(edges: readonly EdgePick[], tap: PointerRecord): EdgePick[] {
    const whole = edges.map((edge) => withNextBars(edge, tap))
    return whole.filter((edge) => !whole.some((other) => isAround(other, edge)))
  }

  /** The longer one of two edges of a panel that look like one. */
  function isAround({ object, measured: outer }: EdgePick, { object: part, measured: inner }: EdgePick) {
    if (
      outer.value <= (1 + sameEnd) * inner.value ||
      ![outer, inner].every(({ points }) => isStraight(points))
    )
      return false
    const [start, end] = endsOf(outer)
    const [innerStart, innerEnd] = endsOf(inner)
    const areClose = (one: Vector3, other: Vector3) => looksLikeOne(one, other, [start, end])
    return (
      ((areClose(start, innerStart) && areClose(end, innerEnd)) ||
        (areClose(start, innerEnd) && areClose(end, innerStart))) &&
      (object === part || selection.joinParts([object, part], panelOf).get(part)!.includes(object))
    )
  }

  const panelOf = (object: Object3D) => loading.componentBlockOf(object) ?? object

  /** Where a side of a frame is made of a bar and of the ends of those beside it. */
  function withNextBars(edge: EdgePick, tap: PointerRecord): EdgePick {
    if (!isStraight(edge.measured.points)) return edge
    const [start, end] = endsOf(edge.measured)
    const points = [endOfNextBar([end, start], tap), endOfNextBar([start, end], tap)]
    const value = points[0]!.distanceTo(points[1]!)
    return value > (1 + sameEnd) * edge.measured.value
      ? {
          ...edge,
          value,
          measured: { ...edge.measured, value, points: points.map((point) => point.toArray()) },
        }
      : edge
  }

  /** The end of the edge itself when it doesn't go on. */
  function endOfNextBar([start, end]: Ends, tap: PointerRecord): Vector3 {
    const [place, shown] = [selection.pointerLayerPoint(tap), selection.projectToLayerPixels(end)]
    if (!shown) return end
    const clientX = tap.clientX + shown.x - place.x
    const clientY = tap.clientY + shown.y - place.y
    const way = end.clone().sub(start)
    const tolerance = sameEnd * way.length()
    const steps = selection.solidPointsNear({ ...tap, clientX, clientY }).flatMap(({ step }) => step ?? [])
    const ends = steps.filter((point, at) => {
      const other = steps[at % 2 ? at - 1 : at + 1]!
      const next = point.clone().sub(end)
      return (
        other.distanceTo(end) <= tolerance &&
        next.dot(way) > sameDirection * next.length() * way.length() &&
        looksLikeOne(point, end, [start, end])
      )
    })
    return ends[0] ?? end
  }

  function looksLikeOne(one: Vector3, other: Vector3, edge: Ends): boolean {
    return shownBetween(one, other) <= Math.min(asOnePx, asOnePart * shownBetween(...edge))
  }

  /** In pixels. */
  function shownBetween(one: Vector3, other: Vector3): number {
    const [from, to] = [one, other].map((point) => selection.projectToLayerPixels(point))
    return from && to ? Math.hypot(to.x - from.x, to.y - from.y) : Number.POSITIVE_INFINITY
  }

  return { outlinesAmong }
}

type Ends = readonly [start: Vector3, end: Vector3]

const endsOf = ({ points }: Pick<MeasuredEdge, 'points'>): Ends => [
  toVector(points[0]!),
  toVector(points.at(-1)!),
]

const toVector = (point: Point3) => new Vector3(...point)
