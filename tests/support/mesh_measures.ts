/*
 * Resolves a mesh's index into triples of corner points and sums area, signed volume and direction
 * over them in one pass.
 */
import type { GeometryPayload, PointTuple } from '../../src/base/model/decoded_objects.ts'

export function trianglesOf({ data }: GeometryPayload): PointTuple[][] {
  const positions = data.attributes['position']!.array
  const corners = Array.from(
    data.index!.array,
    (vertex) => [0, 1, 2].map((axis) => positions[vertex * 3 + axis]!) as PointTuple,
  )
  return Array.from({ length: corners.length / 3 }, (_, index) => corners.slice(index * 3, index * 3 + 3))
}

export function measureMesh(geometry: GeometryPayload) {
  let area = 0
  let volume = 0
  const sum = [0, 0, 0]
  for (const [a, b, c] of trianglesOf(geometry) as [PointTuple, PointTuple, PointTuple][]) {
    const [u, v] = [b, c].map((corner) => corner.map((value, axis) => value - a[axis]!)) as [
      number[],
      number[],
    ]
    // Half the cross product of the edges u and v, so its length is the triangle's area. For axis
    // 1, next is 2 and last is 3 - 2 - 1 = 0.
    const turned = [1, 2, 0].map((next, axis) => {
      const last = 3 - next - axis
      return (u[next]! * v[last]! - u[last]! * v[next]!) / 2
    })
    area += Math.hypot(...turned)
    // Signed volume of the tetrahedron between the origin and the triangle; only for a closed mesh
    // is the sum independent of where the origin lies.
    volume += a.reduce((total, value, axis) => total + value * turned[axis]!, 0) / 3
    turned.forEach((value, axis) => {
      sum[axis]! += value
    })
  }
  /** The areas of a closed mesh, each in its triangle's direction, cancel out. */
  return { area, volume, openness: Math.hypot(...sum) / area, direction: sum as PointTuple }
}
