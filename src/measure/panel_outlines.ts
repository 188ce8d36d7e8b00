import { type Object3D, Vector3 } from 'three'
import { isStraight, type MeasuredEdge } from '../base/geometry/edge_length.ts'
import { distanceToSegment } from '../base/geometry/nearest_edge.ts'
import type { Point3, ScreenPoint } from '../base/geometry/points.ts'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import type { App } from './app.ts'
import type { EdgePick } from './length_picks.ts'

/** Ends of edges that are closer together can't be told apart: in pixels, and as a part of how long the edge shows. */
const asOnePx = 12
const asOnePart = 0.1

/** An inner edge that shows so far from the outer one can be aimed at, in pixels. */
const apartPx = 4

/** What lies around two places so close together is about the same. */
const samePlacePx = 6

/** As a part of an edge's length. */
const sameEnd = 1e-4
const sameDirection = 1 - 1e-6

/** From afar the bars and the glass of a panel look like one thing: then people mean its outline. */
export function createPanelOutlines({ selection, views, opened }: App) {
  function outlinesAmong(edges: readonly EdgePick[], tap: PointerRecord): EdgePick[] {
    const stepsAt = createStepSearch(tap)
    const whole = edges.map((edge) => withNextBars(edge, stepsAt))
    const inner = new Map(whole.map((edge) => [edge, whole.filter((other) => isAround(other, edge))]))
    const outer = new Set([...inner.values()].flat())
    return whole
      .filter((edge) => inner.get(edge)!.length === 0)
      .map((edge) => (outer.has(edge) ? { ...edge, isOutline: true } : edge))
  }

  /** The longer one of two edges of a panel that look like one: only seen from there, if they don't run the same way. */
  function isAround({ object, measured: outer }: EdgePick, { object: part, measured: inner }: EdgePick) {
    if (
      outer.value <= (1 + sameEnd) * inner.value ||
      ![outer, inner].every(({ points }) => isStraight(points))
    )
      return false
    const [start, end] = endsOf(outer)
    const [innerStart, innerEnd] = endsOf(inner)
    if (!runAlike([start, end], [innerStart, innerEnd])) return false
    const areClose = (one: Vector3, other: Vector3) => looksLikeOne(one, other, [start, end])
    return (
      ((areClose(start, innerStart) && areClose(end, innerEnd)) ||
        (areClose(start, innerEnd) && areClose(end, innerStart))) &&
      [innerStart, innerEnd].every((point) => shownBeside(point, [start, end]) < apartPx) &&
      (object === part || selection.joinParts([object, part], panelOf).get(part)!.includes(object))
    )
  }

  const panelOf = (object: Object3D) => opened.componentBlockOf(object) ?? object

  /** Where a side of a frame is made of a bar and of the ends of those beside it. */
  function withNextBars(edge: EdgePick, stepsAt: StepSearch): EdgePick {
    if (!isStraight(edge.measured.points)) return edge
    const [start, end] = endsOf(edge.measured)
    const points = [endOfNextBar([end, start], stepsAt), endOfNextBar([start, end], stepsAt)]
    const value = points[0]!.distanceTo(points[1]!)
    return value > (1 + sameEnd) * edge.measured.value
      ? {
          ...edge,
          value,
          isOutline: true,
          measured: { ...edge.measured, value, points: points.map((point) => point.toArray()) },
        }
      : edge
  }

  /** The end of the edge itself when it doesn't go on. */
  function endOfNextBar([start, end]: Ends, stepsAt: StepSearch): Vector3 {
    const way = end.clone().sub(start)
    const tolerance = sameEnd * way.length()
    const isNextEnd = (point: Vector3, other: Vector3) => {
      const next = point.clone().sub(end)
      return (
        other.distanceTo(end) <= tolerance &&
        next.dot(way) > sameDirection * next.length() * way.length() &&
        looksLikeOne(point, end, [start, end])
      )
    }
    for (const [from, to] of stepsAt(end)) {
      if (isNextEnd(from, to)) return from
      if (isNextEnd(to, from)) return to
    }
    return end
  }

  /** The edges beside a place. Several panels end at about the same one, and each search takes long in a fine mesh. */
  function createStepSearch(tap: PointerRecord): StepSearch {
    const finger = views.pointerLayerPoint(tap)
    const known: { readonly place: ScreenPoint; readonly steps: readonly Ends[] }[] = []
    return (point) => {
      const place = views.projectToLayerPixels(point)
      if (!place) return []
      const near = known.find(
        (other) => Math.hypot(other.place.x - place.x, other.place.y - place.y) < samePlacePx,
      )
      if (near) return near.steps
      const clientX = tap.clientX + place.x - finger.x
      const clientY = tap.clientY + place.y - finger.y
      const steps = selection
        .solidPointsNear({ ...tap, clientX, clientY })
        .flatMap(({ step }) => (step ? [step] : []))
      known.push({ place, steps })
      return steps
    }
  }

  function looksLikeOne(one: Vector3, other: Vector3, edge: Ends): boolean {
    return shownBetween(one, other) <= Math.min(asOnePx, asOnePart * shownBetween(...edge))
  }

  /** From a place to an edge, in pixels. */
  function shownBeside(point: Vector3, edge: Ends): number {
    const [place, start, end] = [point, ...edge].map((end) => views.projectToLayerPixels(end))
    return place && start && end ? distanceToSegment(place, start, end) : Number.POSITIVE_INFINITY
  }

  /** In pixels. */
  function shownBetween(one: Vector3, other: Vector3): number {
    const [from, to] = [one, other].map((point) => views.projectToLayerPixels(point))
    return from && to ? Math.hypot(to.x - from.x, to.y - from.y) : Number.POSITIVE_INFINITY
  }

  return { outlinesAmong }
}

type Ends = readonly [start: Vector3, end: Vector3]

type StepSearch = (point: Vector3) => readonly Ends[]

const endsOf = ({ points }: Pick<MeasuredEdge, 'points'>): Ends => [
  toVector(points[0]!),
  toVector(points.at(-1)!),
]

function runAlike([start, end]: Ends, [otherStart, otherEnd]: Ends): boolean {
  const [way, other] = [end.clone().sub(start), otherEnd.clone().sub(otherStart)]
  return Math.abs(way.dot(other)) > sameDirection * way.length() * other.length()
}

const toVector = (point: Point3) => new Vector3(...point)
