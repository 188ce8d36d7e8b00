import { type Box3, type Mesh, type Object3D, Triangle, Vector3 } from 'three'
import type { MeshBVH } from 'three-mesh-bvh'
import { drawnRange, vertexAt, worldVertex } from '../../base/model/drawn_geometry.ts'
import { isPlainMesh } from '../../base/model/object_data.ts'
import { computeRoughWorldBox } from '../../base/model/precise_bounds.ts'
import { buildBoundsTree, isWorthTree } from '../../selection/core/bounds_tree.ts'

/** A mesh with a box around it: of the thousands of profiles in a frame few are near. */
export interface BoxedMesh {
  readonly mesh: Mesh
  readonly box: Box3
}

export const boxedMeshes = (objects: readonly Object3D[]): BoxedMesh[] =>
  objects.filter(isPlainMesh).map((mesh) => ({ mesh, box: computeRoughWorldBox(mesh) }))

/** From a point to the nearest face of these meshes; `most` where none is nearer than that. */
export function surfaceDistance(meshes: readonly BoxedMesh[], point: Vector3, most: number): number {
  let shortest = most
  const ask = ({ mesh, box }: BoxedMesh) => {
    if (box.distanceToPoint(point) >= shortest) return
    // Thousands of points may ask the same wall.
    if (isWorthTree(mesh.geometry)) buildBoundsTree(mesh.geometry)
    shortest = Math.min(shortest, faceDistance(mesh, point))
  }
  // After the one with the nearest box hardly any has to be asked.
  const first = nearestBox(meshes, point)
  if (first) ask(first)
  meshes.forEach(ask)
  return shortest
}

function nearestBox(meshes: readonly BoxedMesh[], point: Vector3): BoxedMesh | undefined {
  let nearest: BoxedMesh | undefined
  let distance = Number.POSITIVE_INFINITY
  for (const boxed of meshes) {
    const found = boxed.box.distanceToPoint(point)
    if (found >= distance) continue
    nearest = boxed
    distance = found
  }
  return nearest
}

const triangle = new Triangle()
const nearest = new Vector3()

function faceDistance(mesh: Mesh, point: Vector3): number {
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
