import { Vector3 } from 'three'
import { areStepsOfArc, bendAt } from './bends.ts'
import type { Point3 } from './points.ts'
import { distanceBetween } from './polyline.ts'

/** In radians. Steps that turn less are one line. */
const leastTurn = 1e-3
/** A line is the tangent of its arc: there the way turns by half of what it turns between two steps of the arc. */
const mostTurnIntoArc = 0.75

/**
 * Around a pane with rounded corners, sides and corners follow one another without a kink, but who taps one of them does not mean
 * them all. Of an edge that is made of lines and arcs this is the part that a step belongs to, of every other edge the whole.
 * `step`: the number of the point that it begins at.
 */
export function stretchAt(points: readonly Point3[], step: number): readonly Point3[] {
  const stepCount = points.length - 1
  const isRing = distanceBetween(points[0]!, points[stepCount]!) === 0
  // Thrice around a ring: no part is cut where it was begun.
  const around = points.slice(1)
  const way = (isRing ? [...points, ...around, ...around] : points).map((point) => new Vector3(...point))
  const turns = way.map((point, at) =>
    at > 0 && at < way.length - 1 ? bendAt(way[at - 1]!, point, way[at + 1]!) : Number.POSITIVE_INFINITY,
  )
  const corners = [...way.keys()].filter((at) => turns[at]! > leastTurn)
  const lineAfter = (corner: number) => way[corners[corner]!]!.distanceTo(way[corners[corner + 1]!]!)
  const isEnd = (corner: number) => corner <= 0 || corner >= corners.length - 1
  const isInArc = (corner: number) => {
    if (isEnd(corner)) return false
    return areStepsOfArc(lineAfter(corner - 1), lineAfter(corner))
  }
  const turnsInto = (corner: number, inArc: number, further: number) =>
    isInArc(inArc) && isInArc(further) && turns[corners[corner]!]! < mostTurnIntoArc * turns[corners[inArc]!]!
  const isTangent = (corner: number) =>
    isEnd(corner) || turnsInto(corner, corner + 1, corner + 2) || turnsInto(corner, corner - 1, corner - 2)

  const tapped = step + (isRing ? stepCount : 0)
  let start = corners.findLastIndex((at) => at <= tapped)
  let end = start + 1
  while (isInArc(start)) start--
  while (isInArc(end)) end++
  const [from, to] = [corners[start]!, corners[end]!]
  const isPart = to - from < stepCount && isTangent(start) && isTangent(end)
  return isPart ? way.slice(from, to + 1).map((point) => point.toArray()) : points
}
