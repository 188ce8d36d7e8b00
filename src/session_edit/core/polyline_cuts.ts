import { Line3, Vector3 } from 'three'
import { bendAt, leastBend } from '../../base/geometry/bends.ts'
import { meetsItself } from '../../base/geometry/polyline.ts'

// Curves are edited as the viewer draws them: as chains of straight steps.

/** Points closer to each other are one. Model units. */
const samePoint = 1e-10
/** A shorter step has no direction. */
const shortestStep = 1e-12
/** A point so close to a curve, as a share of its length, lies on it: places in a file are no truer. */
const onCurveShare = 1e-6

const foot = new Vector3()

/** A place on a curve. */
interface CurvePlace {
  /** The place lies between this point and the next. */
  readonly step: number
  readonly point: Vector3
  /** How far from the drawn step. */
  readonly away: number
  /** The way to it from the curve's start. */
  readonly along: number
}

/**
 * Where a place lies on the curve, the first time that it passes there; null for one without a length. The place stays as it is, for
 * the steps of a bent curve pass beside it, unless it is one of the points that the curve has.
 */
function placeOn(points: readonly Vector3[], target: Vector3): CurvePlace | null {
  const tolerance = onCurveShare * polylineLength(points)
  let nearest: CurvePlace | null = null
  let shortest = Number.POSITIVE_INFINITY
  let travelled = 0
  for (let step = 0; step < points.length - 1; step++) {
    const line = new Line3(points[step], points[step + 1])
    const length = line.distance()
    if (length <= shortestStep) continue
    const part = line.closestPointToPointParameter(target, true)
    const away = line.at(part, foot).distanceTo(target)
    if (away < shortest) {
      shortest = away
      const point = [line.start, line.end].find((end) => end.distanceTo(target) <= tolerance) ?? target
      nearest = { step, point, away, along: travelled + part * length }
    }
    travelled += length
  }
  return nearest
}

/** `tolerance`: as a part of its length. */
export function liesOnPolyline(
  points: readonly Vector3[],
  point: Vector3,
  tolerance = onCurveShare,
): boolean {
  const place = placeOn(points, point)
  return place !== null && place.away <= tolerance * polylineLength(points)
}

/** Where a round curve closes, nobody sees that it begins there. */
export function isUnseenStart(points: readonly Vector3[], point: Vector3): boolean {
  const [start, next] = points
  return (
    meetsItself(points) &&
    point.distanceTo(start!) <= onCurveShare * polylineLength(points) &&
    bendAt(points.at(-2)!, start!, next!) <= leastBend
  )
}

export type CurveSplit =
  | { readonly ok: true; readonly pieces: readonly [Vector3[], Vector3[]] }
  | { readonly ok: false; readonly reason: 'no-length' | 'endpoint' }

/** Cuts a curve in two at a place on it. */
export function splitPolyline(points: readonly Vector3[], at: Vector3): CurveSplit {
  const place = placeOn(points, at)
  if (!place) return { ok: false, reason: 'no-length' }
  const pieces = [upTo(points, place), onFrom(points, place)] as const
  return pieces.every(isCurve) ? { ok: true, pieces } : { ok: false, reason: 'endpoint' }
}

/**
 * What is left when the part between two places is cut out: one or two pieces, none when too little or all would go. Of a closed
 * curve the shorter of its two parts goes, wherever the curve begins.
 */
export function trimPolyline(points: readonly Vector3[], first: Vector3, second: Vector3): Vector3[][] {
  if (meetsItself(points)) return splitLoop(points, first, second).slice(0, 1)
  const between = placesInOrder(points, first, second)
  return between ? [upTo(points, between.low), onFrom(points, between.high)].filter(isCurve) : []
}

/** The two parts of a closed curve between two places, the longer one first; none when the places are too close. */
export function splitLoop(points: readonly Vector3[], first: Vector3, second: Vector3): Vector3[][] {
  const between = placesInOrder(points, first, second)
  if (!between) return []
  const { low, high, length, leastPart } = between
  const inner = high.along - low.along
  if (length - inner <= leastPart) return []
  const parts = [
    onFrom(points.slice(0, high.step + 1), low).concat(high.point),
    onFrom(points, high).slice(0, -1).concat(upTo(points, low)),
  ].map((part) => withoutRepeats(part))
  return inner > length / 2 ? parts : parts.reverse()
}

/** Null when next to nothing lies between them. */
function placesInOrder(points: readonly Vector3[], first: Vector3, second: Vector3) {
  const [one, other] = [placeOn(points, first), placeOn(points, second)]
  if (!one || !other) return null
  const [low, high] = one.along <= other.along ? [one, other] : [other, one]
  const length = polylineLength(points)
  const leastPart = Math.max(length * 1e-8, samePoint)
  return high.along - low.along > leastPart ? { low, high, length, leastPart } : null
}

const isCurve = (points: readonly Vector3[]) => points.length >= 2

const upTo = (points: readonly Vector3[], { step, point }: CurvePlace) =>
  withoutRepeats([...points.slice(0, step + 1), point])

const onFrom = (points: readonly Vector3[], { step, point }: CurvePlace) =>
  withoutRepeats([point, ...points.slice(step + 1)])

export function withoutRepeats(points: readonly Vector3[], tolerance = samePoint): Vector3[] {
  const kept: Vector3[] = []
  for (const point of points) {
    if (!kept.at(-1) || kept.at(-1)!.distanceTo(point) > tolerance) kept.push(point)
  }
  return kept
}

function polylineLength(points: readonly Vector3[]): number {
  return points.reduce((sum, point, index) => sum + (index ? point.distanceTo(points[index - 1]!) : 0), 0)
}

/** So many points at equal ways along a polyline, both ends among them; none for a polyline without a length. */
export function resamplePolyline(points: readonly Vector3[], count: number): Vector3[] {
  const total = polylineLength(points)
  if (points.length < 2 || !(total > shortestStep)) return []
  const samples: Vector3[] = []
  let step = 0
  let travelled = 0
  for (let sample = 0; sample < count; sample++) {
    const wanted = (total * sample) / Math.max(1, count - 1)
    let length = points[step]!.distanceTo(points[step + 1]!)
    while (travelled + length < wanted && step < points.length - 2) {
      travelled += length
      step++
      length = points[step]!.distanceTo(points[step + 1]!)
    }
    const part = length > shortestStep ? Math.min(1, (wanted - travelled) / length) : 0
    samples.push(points[step]!.clone().lerp(points[step + 1]!, part))
  }
  return samples
}
