import { CatmullRomCurve3, type Vector3 } from 'three'

// The points of the curves that the user draws. None for taps that make no such curve.

/** Shorter distances are none. Model units. */
const tolerance = 1e-7
/** What is thinner, as a share of its length, is a line. */
const thinnest = 1e-6

/** Of a plane that leans less than this from the view, as a sine, one sees a line. */
const leastLean = 0.1

/** The directions in which a plane is drawn on; both of length 1. */
export interface PlaneAxes {
  readonly x: Vector3
  readonly y: Vector3
}

/** With fewer steps all the way round, each would bend so much that a measurement takes them for corners. */
const fullTurnSteps = 96
const fewestArcSteps = 8

/**
 * Closed. The opposite corner stays where it was tapped, also when it lies off the plane. Corners that are rather above
 * each other than side by side are those of a rectangle that stands on the plane, as on a wall, unless it would be seen
 * edge-on: from above, a roof and the ground lie side by side.
 */
export function rectanglePoints(
  corner: Vector3,
  opposite: Vector3,
  { x, y }: PlaneAxes,
  towardsEye: Vector3,
): Vector3[] {
  const diagonal = opposite.clone().sub(corner)
  const partAlong = (axis: Vector3) => axis.clone().multiplyScalar(diagonal.dot(axis))
  const acrossX = partAlong(x)
  const acrossY = partAlong(y)
  const foot = acrossX.clone().add(acrossY)
  const rise = diagonal.clone().sub(foot)
  const isSteep = rise.length() > Math.min(acrossX.length(), acrossY.length()) + tolerance
  const stands = isSteep && Math.abs(foot.clone().cross(rise).normalize().dot(towardsEye)) > leastLean
  const [next, last] = stands ? [foot, rise] : [acrossX, acrossY]
  if (Math.min(next.length(), last.length()) <= thinnest * diagonal.length()) return []
  return [corner.clone(), next.add(corner), opposite.clone(), last.add(corner), corner.clone()]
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
