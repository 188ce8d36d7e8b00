import { Box3, Line3, Vector3 } from 'three'
import type { Point3 } from './points.ts'

/** Length in model units. */
export function polylineLength(points: readonly Point3[]): number {
  return sumOf(points.slice(1).map((point, step) => distanceBetween(points[step]!, point)))
}

/** Rounding errors don't add up, however many values there are. */
export function sumOf(values: readonly number[]): number {
  let total = 0
  let excess = 0
  for (const value of values) {
    const step = value - excess
    const next = total + step
    excess = next - total - step
    total = next
  }
  return total
}

export function distanceBetween([ax, ay, az]: Point3, [bx, by, bz]: Point3): number {
  return Math.hypot(bx - ax, by - ay, bz - az)
}

/** The point at half the length. */
export function polylineMidpoint(points: readonly Point3[]): Point3 {
  let left = polylineLength(points) / 2
  for (let i = 1; i < points.length; i++) {
    const [from, to] = [points[i - 1]!, points[i]!]
    const step = distanceBetween(from, to)
    if (step > 0 && left <= step) return pointBetween(from, to, left / step)
    left -= step
  }
  return points.at(-1) ?? [0, 0, 0]
}

export function pointBetween([ax, ay, az]: Point3, [bx, by, bz]: Point3, part = 0.5): Point3 {
  return [ax + (bx - ax) * part, ay + (by - ay) * part, az + (bz - az) * part]
}

/** Of the box around the points. */
export function boundsDiagonal(points: readonly Point3[]): number {
  const box = new Box3()
  for (const point of points) box.expandByPoint(new Vector3(...point))
  return box.isEmpty() ? 0 : box.min.distanceTo(box.max)
}

const step = new Line3()
const onStep = new Vector3()

/** From a place to the nearest one on the polyline. */
export function distanceToPolyline(points: readonly Point3[], place: Vector3): number {
  let shortest = Number.POSITIVE_INFINITY
  for (let at = 1; at < points.length; at++) {
    step.start.fromArray(points[at - 1]!)
    step.end.fromArray(points[at]!)
    shortest = Math.min(shortest, step.closestPointToPoint(place, true, onStep).distanceTo(place))
  }
  return shortest
}

/** Whether a line ends where it begins. Its points are stored as they lie from its first one, so only its own size makes them coarse. */
export function meetsItself(points: readonly Vector3[]): boolean {
  const [first, last] = [points[0], points.at(-1)]
  if (points.length < 3 || !first || !last) return false
  const size = new Box3().setFromPoints([...points]).getSize(new Vector3())
  return first.distanceTo(last) <= Math.max(10, size.x, size.y, size.z) * 1e-7
}
