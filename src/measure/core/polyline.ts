import { Box3, Vector3 } from 'three'
import type { Point3 } from '../records.ts'

/** Length in model units. */
export function polylineLength(points: readonly Point3[]): number {
  return sumOf(points.slice(1).map((point, step) => distanceBetween(points[step]!, point)))
}

/** Rounding errors don't add up, however many values there are. */
function sumOf(values: readonly number[]): number {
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

/** In radians. Where a polyline turns by more from one step to the next, the curve may have a corner. */
const mostBend = 0.07

/**
 * The length of a bent curve of which these points are known. The straight steps between them cut its arcs short: of a circle
 * of 2 m by several tenths of a millimetre. Each step is taken for an arc that turns as the steps around it do.
 */
export function bentLength(points: readonly Point3[]): number {
  const steps = points
    .slice(1)
    .map((point, step) => new Vector3(...point).sub(new Vector3(...points[step]!)))
    .filter((step) => step.lengthSq() > 0)
  const bends = steps.slice(1).map((step, index) => {
    const bend = steps[index]!.angleTo(step)
    return bend <= mostBend ? bend : null
  })
  return sumOf(
    steps.map((step, index) => {
      const around = [bends[index - 1], bends[index]].filter((bend) => typeof bend === 'number')
      const half = around.reduce((sum, bend) => sum + bend, 0) / Math.max(1, around.length) / 2
      return step.length() * (half > 0 ? half / Math.sin(half) : 1)
    }),
  )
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
