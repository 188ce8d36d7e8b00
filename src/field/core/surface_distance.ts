import { type Mesh, type Object3D, Triangle, Vector3 } from 'three'
import type { MeshBVH } from 'three-mesh-bvh'
import { drawnRange, vertexAt, worldVertex } from '../../base/model/drawn_geometry.ts'
import { isPlainMesh } from '../../base/model/object_data.ts'

const triangle = new Triangle()
const nearest = new Vector3()

/** From a point to the nearest face of these objects, by their world matrices as they are; infinite without a face. */
export function surfaceDistance(objects: readonly Object3D[], point: Vector3): number {
  return objects
    .filter(isPlainMesh)
    .reduce((shortest, mesh) => Math.min(shortest, meshDistance(mesh, point)), Number.POSITIVE_INFINITY)
}

function meshDistance(mesh: Mesh, point: Vector3): number {
  const { geometry, matrixWorld } = mesh
  if (geometry.boundsTree) {
    const local = point.clone().applyMatrix4(matrixWorld.clone().invert())
    const found = (geometry.boundsTree as MeshBVH).closestPointToPoint(local)
    return found ? found.point.applyMatrix4(matrixWorld).distanceTo(point) : Number.POSITIVE_INFINITY
  }
  const { a, b, c } = triangle
  const { start, end } = drawnRange(geometry)
  let shortest = Number.POSITIVE_INFINITY
  for (let at = start; at + 2 < end; at += 3) {
    worldVertex(mesh, vertexAt(geometry, at), a)
    worldVertex(mesh, vertexAt(geometry, at + 1), b)
    worldVertex(mesh, vertexAt(geometry, at + 2), c)
    shortest = Math.min(shortest, triangle.closestPointToPoint(point, nearest).distanceTo(point))
  }
  return shortest
}
