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

/** Whether a point lies within one of these meshes, as in a wall, and unlike the middle of a frame. */
export const isWithin = (meshes: readonly BoxedMesh[], point: Vector3): boolean =>
  meshes.some(({ mesh, box }) => box.containsPoint(point) && shareAround(mesh, point) > 0.5)

/** In how many of all directions from a point a mesh closes it in. Where a ray enters the mesh and leaves it again, the two cancel. */
function shareAround(mesh: Mesh, point: Vector3): number {
  let share = 0
  eachTriangle(mesh, ({ a, b, c }) => {
    for (const corner of [a, b, c]) corner.sub(point)
    const [toA, toB, toC] = [a.length(), b.length(), c.length()]
    const spread = toA * toB * toC + a.dot(b) * toC + b.dot(c) * toA + c.dot(a) * toB
    share += Math.atan2(a.dot(b.cross(c)), spread) / (2 * Math.PI)
  })
  return Math.abs(share)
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
  let shortest = Number.POSITIVE_INFINITY
  eachTriangle(mesh, (face) => {
    shortest = Math.min(shortest, face.closestPointToPoint(point, nearest).distanceTo(point))
  })
  return shortest
}

/** In the world. The triangle is the same one each time. */
function eachTriangle(mesh: Mesh, visit: (triangle: Triangle) => void) {
  const { geometry } = mesh
  const { start, end } = drawnRange(geometry)
  for (let at = start; at + 2 < end; at += 3) {
    worldVertex(mesh, vertexAt(geometry, at), triangle.a)
    worldVertex(mesh, vertexAt(geometry, at + 1), triangle.b)
    worldVertex(mesh, vertexAt(geometry, at + 2), triangle.c)
    visit(triangle)
  }
}
