/**
 * How far a mesh may stand off its surface. The tolerance alone would make a thin pipe square: an edge may also bend by no
 * more than a share of its length, down to a hundredth of the tolerance.
 *
 * Points are given as lists of coordinates, with the place at which each point begins.
 */

/** With this share a full circle gets 32 edges, and pipes and balls keep their area and volume within one percent. */
const LARGEST_BEND = 0.03
const SMALLEST_TOLERANCE = 0.01

/** The square of a curve point's distance from a chord, as a share of what is allowed: more than 1 is too far. */
export function chordDeviation(
  tolerance: number,
  point: Float64Array,
  start: Float64Array,
  end: Float64Array,
  pointAt = 0,
  startAt = 0,
  endAt = 0,
): number {
  const x = end[endAt]! - start[startAt]!
  const y = end[endAt + 1]! - start[startAt + 1]!
  const z = end[endAt + 2]! - start[startAt + 2]!
  const bend = Math.max((x * x + y * y + z * z) * LARGEST_BEND ** 2, (tolerance * SMALLEST_TOLERANCE) ** 2)
  return squaredDistance(point, start, end, pointAt, startAt, endAt) / Math.min(tolerance * tolerance, bend)
}

/** Twisted by 7°, a strip's triangles are a quarter of a percent too large, however narrow it is. */
const LARGEST_TWIST = 0.12

/**
 * Whether a strip turns too much about its length. Both its ends run from the point at `leftAt` to the one at `rightAt` of
 * their lists.
 */
export function isTwisted(
  tolerance: number,
  start: Float64Array,
  end: Float64Array,
  leftAt: number,
  rightAt: number,
): boolean {
  const width2 = Math.max(
    squaredDistance(start, start, start, leftAt, rightAt, rightAt),
    squaredDistance(end, end, end, leftAt, rightAt, rightAt),
  )
  const allowed = Math.max(Math.sqrt(width2) * LARGEST_TWIST, tolerance * SMALLEST_TOLERANCE)
  return distanceToPlane(tolerance, end, start, start, end, rightAt, leftAt, rightAt, leftAt) > allowed
}

/** From a point to the nearest point of a segment. */
export function distanceToSegment(point: Float64Array, start: Float64Array, end: Float64Array): number {
  return Math.sqrt(squaredDistance(point, start, end, 0, 0, 0))
}

function squaredDistance(
  point: Float64Array,
  start: Float64Array,
  end: Float64Array,
  pointAt: number,
  startAt: number,
  endAt: number,
): number {
  const x = end[endAt]! - start[startAt]!
  const y = end[endAt + 1]! - start[startAt + 1]!
  const z = end[endAt + 2]! - start[startAt + 2]!
  const offX = point[pointAt]! - start[startAt]!
  const offY = point[pointAt + 1]! - start[startAt + 1]!
  const offZ = point[pointAt + 2]! - start[startAt + 2]!
  const length2 = x * x + y * y + z * z
  const share = length2 > 0 ? Math.min(1, Math.max(0, (offX * x + offY * y + offZ * z) / length2)) : 0
  const awayX = offX - share * x
  const awayY = offY - share * y
  const awayZ = offZ - share * z
  return awayX * awayX + awayY * awayY + awayZ * awayZ
}

/**
 * From a point to the plane of a triangle; 0 when the triangle is too narrow to have one. At the tip of a cone two corners
 * are one point but for rounding.
 */
export function distanceToPlane(
  tolerance: number,
  point: Float64Array,
  a: Float64Array,
  b: Float64Array,
  c: Float64Array,
  pointAt = 0,
  aAt = 0,
  bAt = 0,
  cAt = 0,
): number {
  const ux = b[bAt]! - a[aAt]!
  const uy = b[bAt + 1]! - a[aAt + 1]!
  const uz = b[bAt + 2]! - a[aAt + 2]!
  const vx = c[cAt]! - a[aAt]!
  const vy = c[cAt + 1]! - a[aAt + 1]!
  const vz = c[cAt + 2]! - a[aAt + 2]!
  const x = uy * vz - uz * vy
  const y = uz * vx - ux * vz
  const z = ux * vy - uy * vx
  const length = Math.sqrt(x * x + y * y + z * z)
  const longestSide = Math.sqrt(Math.max(ux * ux + uy * uy + uz * uz, vx * vx + vy * vy + vz * vz))
  if (length <= longestSide * tolerance * SMALLEST_TOLERANCE) return 0
  const offX = point[pointAt]! - a[aAt]!
  const offY = point[pointAt + 1]! - a[aAt + 1]!
  const offZ = point[pointAt + 2]! - a[aAt + 2]!
  return Math.abs(offX * x + offY * y + offZ * z) / length
}
