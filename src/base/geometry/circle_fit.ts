import { Matrix3, Vector3 } from 'three'
import type { Point3 } from './points.ts'
import { boundsDiagonal, polylineLength } from './polyline.ts'

/** The circle that the points of a polyline lie on, or why they lie on none. In model units. */
export type CircleFit =
  | {
      readonly ok: true
      readonly radius: number
      readonly center: Point3
      /** On the circle, next to where it was tapped. */
      readonly edgePoint: Point3
      readonly spanDegrees: number
      /** The largest distance of a point from the circle, as a share of the radius. */
      readonly residualRatio: number
      /** The arc is so short that its radius is only about right. */
      readonly isRough: boolean
    }
  | { readonly ok: false; readonly reason: CircleFailure }

type CircleFailure =
  | 'insufficient_points'
  | 'curve_point_limit_exceeded'
  | 'degenerate_plane'
  | 'non_planar_curve'
  | 'unstable_circle_fit'
  | 'radial_residual_exceeded'
  | 'inconsistent_curve_order'
  | 'samples_too_sparse'
  | 'insufficient_arc_span'

export interface CircleFitOptions {
  readonly pickedPoint: Point3
  /** How far points may lie from where they belong because of the way they are stored. */
  readonly storageTolerance?: number
  /** Where the file says it. */
  readonly radius?: number | undefined
}

const fewestPoints = 6
const mostPoints = 200_000
const sureSpan = 15
/** How many times as far as its points may be off, a shorter arc has to rise above its chord. */
const leastRise = 400
/** Half of one, drawn with a little less. */
const smallestRoundHole = 175
/** Seen from the centre, in degrees. Points farther apart would make a circle of a polygon. */
const largestStep = 15
/** Shares of the radius, of one point and on average. */
const largestResidual = 0.001
const averageResidual = 2e-4
/** Shares of the size. */
const largestUnevenness = 1e-5
const averageUnevenness = 2e-6
/** The share of all turning that goes the same way. */
const steadyTurn = 0.99

export function fitCircle(
  polyline: readonly Point3[],
  { pickedPoint, storageTolerance = 0, radius: knownRadius }: CircleFitOptions,
): CircleFit {
  if (knownRadius) return knownCircle(polyline, knownRadius, pickedPoint)
  if (polyline.length > mostPoints) return failed('curve_point_limit_exceeded')
  const size = boundsDiagonal(polyline)
  const { points, closed } = distinctPoints(polyline, size * 1e-9)
  if (points.length < fewestPoints) return failed('insufficient_points')

  const plane = planeThrough(points, size * 1e-12)
  if (!plane) return failed('degenerate_plane')
  const { origin, u, v, normal } = plane
  const offsets = points.map((point) => point.clone().sub(origin))
  const heights = offsets.map((offset) => Math.abs(offset.dot(normal)))
  if (!areSmall(heights, size * largestUnevenness, size * averageUnevenness, storageTolerance))
    return failed('non_planar_curve')

  const places = offsets.map((offset) => ({ x: offset.dot(u), y: offset.dot(v) }))
  const circle = leastSquaresCircle(places)
  if (!circle) return failed('unstable_circle_fit')
  const { x, y, radius } = circle
  const { span, allTurning, longestStep } = turningAround(circle, places, closed)
  const residuals = places.map((place) => Math.abs(Math.hypot(place.x - x, place.y - y) - radius))
  // The same errors that leave a hole round can make a short arc look half or twice as large.
  const roundness = span > degrees(smallestRoundHole) ? storageTolerance : 0
  if (!areSmall(residuals, radius * largestResidual, radius * averageResidual, roundness))
    return failed('radial_residual_exceeded')

  if (span < steadyTurn * allTurning) return failed('inconsistent_curve_order')
  // A twentieth of a degree for what stored coordinates make of an even division.
  if (longestStep > degrees(largestStep + 0.05)) return failed('samples_too_sparse')
  const isRough = span < degrees(sureSpan)
  const noise = Math.max(storageTolerance, largestOf(residuals))
  if (isRough && radius * (1 - Math.cos(span / 2)) < leastRise * noise) return failed('insufficient_arc_span')

  const center = origin.clone().addScaledVector(u, x).addScaledVector(v, y)
  const toEdge = new Vector3(...pickedPoint).sub(center).projectOnPlane(normal).normalize()
  if (!(toEdge.lengthSq() > 0)) toEdge.subVectors(points[0]!, center).normalize()
  return {
    ok: true,
    radius,
    center: center.toArray(),
    edgePoint: center.clone().addScaledVector(toEdge, radius).toArray(),
    spanDegrees: (span * 180) / Math.PI,
    residualRatio: largestOf(residuals) / radius,
    isRough,
  }
}

/** Of an arc that is drawn with even steps, however short it is. */
function knownCircle(polyline: readonly Point3[], radius: number, pickedPoint: Point3): CircleFit {
  const half = Math.floor((polyline.length - 1) / 2)
  const [start, middle, end] = [0, half, 2 * half].map((at) => new Vector3(...polyline[at]!)) as [
    Vector3,
    Vector3,
    Vector3,
  ]
  const inwards = start.clone().lerp(end, 0.5).sub(middle).normalize()
  if (!(inwards.lengthSq() > 0)) return failed('degenerate_plane')
  const center = middle.clone().addScaledVector(inwards, radius)
  const toEdge = new Vector3(...pickedPoint).sub(center).setLength(radius)
  return {
    ok: true,
    radius,
    center: center.toArray(),
    edgePoint: center.clone().add(toEdge).toArray(),
    spanDegrees: (polylineLength(polyline) / radius) * (180 / Math.PI),
    residualRatio: 0,
    isRough: false,
  }
}

const failed = (reason: CircleFailure): CircleFit => ({ ok: false, reason })

const degrees = (angle: number) => (angle * Math.PI) / 180

/** Of positive values; there may be more than a call takes as arguments. */
const largestOf = (values: readonly number[]) => values.reduce((one, other) => Math.max(one, other), 0)

/** `tolerance`: what each of them may be in any case. */
function areSmall(errors: readonly number[], largest: number, average: number, tolerance: number): boolean {
  return (
    largestOf(errors) <= Math.max(largest, tolerance) &&
    rootMeanSquare(errors) <= Math.max(average, tolerance / 2)
  )
}

const rootMeanSquare = (values: readonly number[]) =>
  Math.sqrt(values.reduce((sum, value) => sum + value * value, 0) / values.length)

interface Place {
  readonly x: number
  readonly y: number
}

/** How a curve runs around a centre: how far in its main direction, how far in both, and between two points at most. */
function turningAround(center: Place, places: readonly Place[], closed: boolean) {
  const angles = places.map(({ x, y }) => Math.atan2(y - center.y, x - center.x))
  const turns = angles.slice(1).map((angle, index) => shortestTurn(angle - angles[index]!))
  if (closed) turns.push(shortestTurn(angles[0]! - angles.at(-1)!))
  const forwards = turns.reduce((sum, turn) => sum + Math.max(0, turn), 0)
  const backwards = turns.reduce((sum, turn) => sum + Math.max(0, -turn), 0)
  return {
    span: Math.max(forwards, backwards),
    allTurning: forwards + backwards,
    longestStep: largestOf(turns.map(Math.abs)),
  }
}

/** From −180° to 180°. */
const shortestTurn = (turn: number) => turn - 2 * Math.PI * Math.round(turn / (2 * Math.PI))

/** Without repeated points. A curve that comes back to its first point is closed. */
function distinctPoints(polyline: readonly Point3[], tolerance: number) {
  const points: Vector3[] = []
  for (const [x, y, z] of polyline) {
    const point = new Vector3(x, y, z)
    const last = points.at(-1)
    if (!last || last.distanceTo(point) > tolerance) points.push(point)
  }
  const closed = points.length > 2 && points[0]!.distanceTo(points.at(-1)!) <= tolerance
  return { points: closed ? points.slice(0, -1) : points, closed }
}

/** Spanned by points as far apart as possible, so that small errors turn it little; null for points on a line. */
function planeThrough(points: readonly Vector3[], tolerance: number) {
  const farthest = (distance: (point: Vector3) => number) =>
    points.reduce((best, point) => (distance(point) > distance(best) ? point : best))
  const start = farthest((point) => point.distanceToSquared(points[0]!))
  const end = farthest((point) => point.distanceToSquared(start))
  const u = start.clone().sub(end).normalize()
  const aside = (point: Vector3) => point.clone().sub(end).projectOnPlane(u)
  const v = aside(farthest((point) => aside(point).lengthSq()))
  if (!(v.length() > tolerance)) return null
  v.normalize()
  const origin = points.reduce((sum, point) => sum.add(point), new Vector3()).divideScalar(points.length)
  return { origin, u, v, normal: u.clone().cross(v).normalize() }
}

/** Solves x² + y² + dx + ey + f = 0 for the places, which lie around the origin. */
function leastSquaresCircle(places: readonly Place[]) {
  // With coordinates around 1 the sums have about the same size in every unit.
  const scale = largestOf(places.map(({ x, y }) => Math.hypot(x, y)))
  const sum = (term: (x: number, y: number) => number) =>
    places.reduce((total, { x, y }) => total + term(x / scale, y / scale), 0)
  const [xx, xy, yy] = [sum((x) => x * x), sum((x, y) => x * y), sum((_, y) => y * y)]
  const [sx, sy] = [sum((x) => x), sum((_, y) => y)]
  const squares = (x: number, y: number) => x * x + y * y
  const sums = new Matrix3(xx, xy, sx, xy, yy, sy, sx, sy, places.length)
  if (!(Math.abs(sums.determinant()) > 2 ** -52)) return null
  const [d, e, f] = new Vector3(
    -sum((x, y) => x * squares(x, y)),
    -sum((x, y) => y * squares(x, y)),
    -sum(squares),
  )
    .applyMatrix3(sums.invert())
    .toArray()
  const radius = Math.sqrt((d * d + e * e) / 4 - f)
  return radius > 0 ? { x: (-d / 2) * scale, y: (-e / 2) * scale, radius: radius * scale } : null
}
