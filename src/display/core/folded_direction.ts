import type { Vector3 } from 'three'

/**
 * A direction as two numbers from −1 to 1, for the graphics card: the octahedron around the origin, folded out into a square. The
 * way back stands in `line_lift.ts`. Null when there is no direction.
 */
export function foldDirection({ x, y, z }: Vector3): [u: number, v: number] | null {
  const sum = Math.abs(x) + Math.abs(y) + Math.abs(z)
  if (!(sum > 0)) return null
  const [u, v] = [x / sum, y / sum]
  if (z >= 0) return [u, v]
  return [(1 - Math.abs(v)) * (u < 0 ? -1 : 1), (1 - Math.abs(u)) * (v < 0 ? -1 : 1)]
}
