import { Vector2, type Vector3 } from 'three'
import { haveCrossingSides } from '../../base/geometry/crossing_sides.ts'
import { flatness, normalOfCurve } from '../../base/geometry/flat_curve.ts'
import { basisFromNormal } from '../../base/geometry/plane_basis.ts'
import { withoutRepeats } from './polyline_cuts.ts'
import { sharpestCorner, withoutUsedUpSides } from './used_up_sides.ts'

// Curves beside others, at the same distance everywhere.

/** Shorter distances are none. Model units. */
const tolerance = 1e-7

/** An arc that shrinks to a point is drawn with steps that turn round a little, each by such a part of itself. */
const leastTurnedRound = 0.01
/** All of them together stay within such a part of the distance. */
const shrunkArc = 0.05

/** Sides that run in opposite directions differ by less, as a part of their length. */
const nearlyParallel = 0.02
/** What is left between them when the distance is half of that between them, as a part of it: numbers are rounded. */
const nothingLeft = 1e-4

/**
 * Moves a polyline sideways in a plane, to the left of its direction when seen against the normal. Corners stay corners, and a bend
 * that is too tight becomes one. Empty when the line would stay where it is, shrink to a point, run off at a corner like a needle, or
 * cross itself, as through a narrow neck, where its two sides would change places.
 */
export function offsetPolyline(points: readonly Vector3[], distance: number, normal: Vector3): Vector3[] {
  const path = withoutRepeats(points, tolerance)
  if (path.length < 2 || !Number.isFinite(distance)) return []
  const isClosed = path.length > 3 && path[0]!.distanceTo(path.at(-1)!) <= tolerance
  const moved = moveSides(path, distance, normal, isClosed)
  if (moved.length > 0 || crossesItself(path, distance, normal, isClosed)) return moved
  return moveSides(withoutUsedUpSides(path, distance, normal, isClosed), distance, normal, isClosed)
}

/** Empty as soon as a side would run backwards. */
function moveSides(
  path: readonly Vector3[],
  distance: number,
  normal: Vector3,
  isClosed: boolean,
): Vector3[] {
  const sideOf = (from: Vector3, to: Vector3) => {
    const side = normal.clone().cross(to.clone().sub(from))
    return side.length() > tolerance ? side.normalize() : side.set(0, 0, 0)
  }
  const sides = path.slice(1).map((to, step) => sideOf(path[step]!, to))
  if (sides.every((side) => side.length() === 0)) return []
  const corners = path.map((point, index) => {
    const before = sides[index - 1] ?? (isClosed ? sides.at(-1)! : sides[0]!)
    const after = sides[index] ?? (isClosed ? sides[0]! : sides.at(-1)!)
    return { point, shift: before.clone().add(after), openness: 1 + before.dot(after) }
  })
  if (corners.some(({ openness }) => openness < sharpestCorner)) return []
  const moved = corners.map(({ point, shift, openness }) =>
    point.clone().addScaledVector(shift, distance / openness),
  )
  const runsOn = path.slice(1).every((to, step) => {
    const along = to.clone().sub(path[step]!)
    const movedAlong = moved[step + 1]!.clone().sub(moved[step]!)
    const length = along.length()
    return movedAlong.dot(along) > -leastTurnedRound * length * Math.min(length, Math.abs(distance))
  })
  const crosses = (line: readonly Vector3[]) => crossesItself(line, distance, normal, isClosed)
  const withoutShrunkArcs = withoutRepeats(moved, shrunkArc * Math.abs(distance))
  // A line that crosses itself may go on doing so.
  const isSound =
    runsOn &&
    !liesOnItself(path, sides, moved, distance, isClosed) &&
    withoutShrunkArcs.length > 1 &&
    (!crosses(withoutShrunkArcs) || crosses(path))
  return isSound ? moved : []
}

/**
 * Nothing is left between two sides that became neighbours, as when a rectangle or a slot with round ends became a line. That no
 * sides cross says nothing of neighbours.
 */
function liesOnItself(
  path: readonly Vector3[],
  sides: readonly Vector3[],
  moved: readonly Vector3[],
  distance: number,
  isClosed: boolean,
): boolean {
  const size = Math.abs(distance)
  const left = [...sides.keys()].filter(
    (side) => moved[side]!.distanceTo(moved[side + 1]!) > shrunkArc * size,
  )
  if (isClosed) left.push(...left.slice(0, 1))
  return left.slice(1).some((side, index) => {
    const before = left[index]!
    const across = path[side]!.clone().sub(path[before + 1]!)
    const width = across.dot(sides[before]!) * Math.sign(distance)
    const runsBack = sides[before]!.clone().add(sides[side]!).length() < nearlyParallel
    return runsBack && width > tolerance && width < 2 * size * (1 + nothingLeft)
  })
}

/** Looked at in steps of the distance: the outline of a small part in a model of metres has tiny numbers. */
function crossesItself(
  line: readonly Vector3[],
  distance: number,
  normal: Vector3,
  isClosed: boolean,
): boolean {
  const [start] = line
  const plane = basisFromNormal(normal)
  if (!start || !plane) return false
  const flat = line.map((point) => {
    const fromStart = point.clone().sub(start).divideScalar(Math.abs(distance))
    return new Vector2(fromStart.dot(plane.x), fromStart.dot(plane.y))
  })
  return haveCrossingSides(isClosed ? flat.slice(0, -1) : flat, tolerance, { isClosed })
}

/** False for a way within the plane of a flat curve, or along a straight one. */
export function leavesCurve(points: readonly Vector3[], way: Vector3): boolean {
  const normal = normalOfCurve(points)
  if (normal) return Math.abs(way.dot(normal)) > flatness * way.length()
  const arm = points.at(-1)!.clone().sub(points[0]!)
  return arm.length() === 0 || arm.clone().cross(way).length() > flatness * arm.length() * way.length()
}
