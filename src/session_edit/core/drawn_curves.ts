import { CatmullRomCurve3, Vector3 } from 'three'
import type { PlaneFrame } from '../../base/markup/markup_record.ts'

// The points of the curves that the user draws. None for taps that make no such curve.

/** Shorter distances are none. Model units. */
const tolerance = 1e-7
/** What is thinner, as a share of its length, is a line. */
const thinnest = 1e-6

/** The directions in which a plane is drawn on; both of length 1. */
export interface PlaneAxes {
  readonly x: Vector3
  readonly y: Vector3
}

/** With fewer steps all the way round, each would bend so much that a measurement takes them for corners. */
const fullTurnSteps = 96
const fewestArcSteps = 8

/**
 * The corners of the rectangle on a plane between two places, as seen from straight above it. It begins where both of the plane's
 * coordinates are smallest, so a picture on it stands upright whichever corners were given.
 */
export function rectangleCorners(corner: Vector3, opposite: Vector3, plane: PlaneFrame): Vector3[] {
  const origin = new Vector3(...plane.origin)
  const [x, y] = [new Vector3(...plane.xAxis), new Vector3(...plane.yAxis)]
  const extentAlong = (axis: Vector3) => {
    const [one, other] = [corner, opposite].map((point) => point.clone().sub(origin).dot(axis)) as [
      number,
      number,
    ]
    return [Math.min(one, other), Math.max(one, other)] as const
  }
  const [[left, right], [low, high]] = [extentAlong(x), extentAlong(y)]
  if (Math.min(right - left, high - low) <= thinnest * corner.distanceTo(opposite)) return []
  const place = (u: number, v: number) => origin.clone().addScaledVector(x, u).addScaledVector(y, v)
  return [place(left, low), place(right, low), place(right, high), place(left, high)]
}

/** From the centre to a point, as seen from straight above the plane: the ground and a roof lie side by side. */
function armInPlane(center: Vector3, point: Vector3, { x, y }: PlaneAxes) {
  const arm = point.clone().sub(center)
  const [u, v] = [arm.dot(x), arm.dot(y)]
  const radius = Math.hypot(u, v)
  return { angle: Math.atan2(v, u), radius: radius > thinnest * arm.length() ? radius : 0 }
}

/** Closed. */
export function circlePoints(center: Vector3, rim: Vector3, axes: PlaneAxes): Vector3[] {
  const { radius } = armInPlane(center, rim, axes)
  return radius > tolerance ? turn(center, radius, axes, 0, 2 * Math.PI, fullTurnSteps) : []
}

/** Runs counter-clockwise from the start to the direction of the end; all the way round when that is the same. */
export function arcPoints(center: Vector3, start: Vector3, end: Vector3, axes: PlaneAxes): Vector3[] {
  const { radius, angle: first } = armInPlane(center, start, axes)
  if (radius <= tolerance) return []
  let sweep = armInPlane(center, end, axes).angle - first
  while (sweep <= 0) sweep += 2 * Math.PI
  const steps = Math.max(fewestArcSteps, Math.ceil((fullTurnSteps * sweep) / (2 * Math.PI)))
  return turn(center, radius, axes, first, sweep, steps)
}

function turn(
  center: Vector3,
  radius: number,
  { x, y }: PlaneAxes,
  first: number,
  sweep: number,
  steps: number,
): Vector3[] {
  return Array.from({ length: steps + 1 }, (_, step) => {
    const angle = first + (sweep * step) / steps
    return center
      .clone()
      .addScaledVector(x, radius * Math.cos(angle))
      .addScaledVector(y, radius * Math.sin(angle))
  })
}

/** A smooth curve through the points, also where it comes back to its start; two points are joined by a line. */
export function smoothCurvePoints(points: readonly Vector3[], spacing: 'centripetal' | 'chordal'): Vector3[] {
  if (points.length < 3) return [...points]
  const steps = Math.max(24, Math.min(240, 16 * points.length))
  const isClosed = points.length > 3 && points[0]!.equals(points.at(-1)!)
  const knots = isClosed ? points.slice(0, -1) : [...points]
  return new CatmullRomCurve3(knots, isClosed, spacing).getPoints(steps)
}
