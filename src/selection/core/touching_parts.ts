import { Box3, type Mesh, type Object3D, Triangle, Vector3 } from 'three'
import { drawnVertices, worldVertex } from '../../base/model/drawn_geometry.ts'

/** Parts of a panel have few vertices; others are not looked at closely. */
const mostVertices = 400

/** Parts closer together than this share of their size touch. */
const touchShare = 1e-4

interface Part {
  readonly object: Object3D
  readonly vertices: readonly Vector3[]
  readonly box: Box3
}

/** Sorts parts into things that hold together: what touches is one, and so is what `groupOf` gives the same answer for. */
export function joinParts(
  objects: readonly Object3D[],
  groupOf: (object: Object3D) => Object3D,
): Map<Object3D, readonly Object3D[]> {
  const groups = new Map<Object3D, Object3D[]>()
  const parts = objects.map(partOf)
  for (const part of parts) {
    const joined = [...new Set(groups.values())].filter((group) =>
      group.some(
        (other) =>
          groupOf(other) === groupOf(part.object) ||
          areTouching(part, parts.find(({ object }) => object === other)!),
      ),
    )
    const whole = [...joined.flat(), part.object]
    for (const member of whole) groups.set(member, whole)
  }
  return groups
}

function partOf(object: Object3D): Part {
  const mesh = object as Mesh
  const vertices = drawnVertices(mesh.geometry)
  const box = new Box3().setFromObject(mesh)
  return {
    object,
    vertices: vertices.length > mostVertices ? [] : vertices.map((vertex) => worldVertex(mesh, vertex)),
    box,
  }
}

/** The world points that say how far parts reach: their vertices, of fine ones the corners of their boxes. */
export function farthestPoints(parts: readonly Object3D[]): Vector3[] {
  return parts.flatMap((object) => {
    const { vertices, box } = partOf(object)
    if (vertices.length > 0) return vertices
    const { min, max } = box
    return [min.x, max.x].flatMap((x) =>
      [min.y, max.y].flatMap((y) => [min.z, max.z].map((z) => new Vector3(x, y, z))),
    )
  })
}

function areTouching(one: Part, other: Part): boolean {
  const tolerance =
    touchShare * Math.min(...[one, other].map(({ box }) => box.getSize(new Vector3()).length()))
  if (!one.box.clone().expandByScalar(tolerance).intersectsBox(other.box)) return false
  return reaches(one, other, tolerance) || reaches(other, one, tolerance)
}

const triangle = new Triangle()
const nearest = new Vector3()

/** Whether a corner of one part lies on the surface of the other. */
function reaches({ vertices }: Part, { vertices: surface }: Part, tolerance: number): boolean {
  for (let at = 0; at + 2 < surface.length; at += 3) {
    triangle.set(surface[at]!, surface[at + 1]!, surface[at + 2]!)
    for (const vertex of vertices) {
      if (triangle.closestPointToPoint(vertex, nearest).distanceToSquared(vertex) <= tolerance ** 2)
        return true
    }
  }
  return false
}
