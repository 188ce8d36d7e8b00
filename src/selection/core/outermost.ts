import { Vector3 } from 'three'

/** Corners of panels stand out clearly: what isn't told after so many attempts lies between others. */
const mostAttempts = 40

/**
 * Whether a point is a corner of the whole that the points make up, and lies neither within it nor between two of its corners. Of an
 * edge any place can be asked about: seen along it, the edge is a point.
 */
export function isOutermost(point: Vector3, points: readonly Vector3[], edge?: Vector3): boolean {
  const offsets = points.map((other) => other.clone().sub(point))
  const size = Math.max(...offsets.map((offset) => offset.length()))
  if (edge) for (const offset of offsets) offset.projectOnPlane(edge)
  const ways = offsets.filter((offset) => offset.length() > 1e-4 * size).map((offset) => offset.normalize())
  if (ways.length === 0) return true
  // Is there a direction from which all others lie behind the point?
  const outward = ways.reduce((sum, way) => sum.sub(way), new Vector3())
  for (let attempt = 0; attempt < mostAttempts; attempt++) {
    const foremost = ways.reduce((one, other) => (other.dot(outward) > one.dot(outward) ? other : one))
    if (foremost.dot(outward) < -1e-3 * outward.length()) return true
    outward.sub(foremost)
  }
  return false
}
