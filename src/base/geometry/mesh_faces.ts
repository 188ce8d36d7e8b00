import { type BufferGeometry, Vector3 } from 'three'
import { vertexAt } from '../model/drawn_geometry.ts'
import { isCrease } from './feature_edges.ts'
import type { MeshSide, MeshSides } from './mesh_sides.ts'

/** The faces of a mesh that has none of its own: triangles that meet without a crease. For each triangle the number of its face. */
export function facesOfMesh(mesh: MeshSides): Int32Array {
  const faces = Int32Array.from(mesh.positions, (_, triangle) => triangle)
  const faceOf = (triangle: number): number => {
    let face = triangle
    while (faces[face] !== face) {
      faces[face] = faces[faces[face]!]!
      face = faces[face]!
    }
    return face
  }
  for (let number = 0; number < mesh.sideCount; number++) {
    const side = mesh.sideAt(number)
    if (!isFaceBorder(side, mesh)) faces[faceOf(side.triangles[0]!)] = faceOf(side.triangles[1]!)
  }
  return faces.map((_, triangle) => faceOf(triangle))
}

/** A rim, a crease, or a side of several triangles. */
export function isFaceBorder(side: MeshSide, { normals }: MeshSides): boolean {
  return side.triangles.length !== 2 || isCrease(side, normals)
}

/** In radians. A bent surface turns by more from one corner of a triangle to the next. */
const leastBend = 0.005

const [normal, nextNormal] = [new Vector3(), new Vector3()]

/**
 * Whether a surface is as flat as it is drawn between two corners of a triangle, by the normals that are stored with them. Both are
 * elements of the draw range.
 */
export function isFlatBetween(geometry: BufferGeometry, corner: number, nextCorner: number): boolean {
  const normals = geometry.getAttribute('normal')
  if (!normals) return false
  normal.fromBufferAttribute(normals, vertexAt(geometry, corner))
  nextNormal.fromBufferAttribute(normals, vertexAt(geometry, nextCorner))
  return normal.angleTo(nextNormal) < leastBend
}
