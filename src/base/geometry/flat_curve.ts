import type { Vector3 } from 'three'

/** What leaves its plane by no more than such a part of its size is flat. */
export const flatness = 1e-4

/**
 * The direction square to a flat curve; null for a straight one and for one that is not flat. `thinnest`: what is thinner, as a part of
 * its length, is straight.
 */
export function normalOfCurve(points: readonly Vector3[], thinnest = flatness): Vector3 | null {
  const arms = points.map((point) => point.clone().sub(points[0]!))
  const longestOf = (vectors: readonly Vector3[]) =>
    vectors.reduce((longest, vector) => (vector.lengthSq() > longest.lengthSq() ? vector : longest))
  const reach = longestOf(arms)
  const size = reach.length()
  const normal = longestOf(arms.map((arm) => reach.clone().cross(arm)))
  if (normal.length() <= thinnest * size ** 2) return null
  normal.normalize()
  return arms.every((arm) => Math.abs(arm.dot(normal)) <= flatness * size) ? normal : null
}
