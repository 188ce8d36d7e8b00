import { Matrix3, type Mesh, Vector3 } from 'three'
import { drawnRange, vertexAt, worldVertex } from '../../base/model/drawn_geometry.ts'
import type { SurfaceShape } from './surface_shapes.ts'

/** A copy of a larger mesh would hold the page up for seconds. */
const mostVertices = 260_000

/**
 * What a mesh draws, in world coordinates. With a distance every point moves that far along its normal. Null for a mesh that
 * is too large, and for one without the normals that are needed.
 */
export function meshShapeOf(mesh: Mesh, distance = 0): SurfaceShape | null {
  const { geometry } = mesh
  const position = geometry.getAttribute('position')
  const normal = geometry.getAttribute('normal')
  const { start, end } = drawnRange(geometry)
  if (!position || end === start || (distance !== 0 && !normal)) return null

  mesh.updateWorldMatrix(true, false)
  const normalMatrix = new Matrix3().getNormalMatrix(mesh.matrixWorld)
  const vertices: Vector3[] = []
  const triangles: number[] = []
  const numbers = new Map<number, number>()
  for (let at = start; at < end; at++) {
    const vertex = vertexAt(geometry, at)
    let number = numbers.get(vertex)
    if (number === undefined) {
      number = vertices.length
      if (number === mostVertices) return null
      numbers.set(vertex, number)
      const point = worldVertex(mesh, vertex)
      if (distance !== 0) {
        const side = new Vector3().fromBufferAttribute(normal!, vertex).applyNormalMatrix(normalMatrix)
        point.addScaledVector(side, distance)
      }
      vertices.push(point)
    }
    triangles.push(number)
  }
  return { vertices, triangles }
}
