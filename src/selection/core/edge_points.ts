import { type Mesh, type Ray, Vector3 } from 'three'
import type { EdgeLines } from '../../display/core/edge_line_table.ts'
import { normalScale } from '../../display/core/mesh_outline.ts'

/** Fine edges have hundreds of steps below a finger; the nearest to its middle are enough. */
const mostPoints = 12

/** Faces that meet at a larger angle than 30° have an edge between them. */
const sharpCosine = Math.cos(Math.PI / 6)

const from = new Vector3()
const to = new Vector3()
const nearest = new Vector3()

/** The place on each edge of a mesh that is nearest to a ray; of many edges only the nearest ones. */
export function edgePointsNear(
  { matrixWorld }: Mesh,
  { positions, normals }: EdgeLines,
  ray: Ray,
  isParallel: boolean,
): Vector3[] {
  const found: { readonly point: Vector3; readonly gap: number }[] = []
  for (let line = 0; line < positions.length / 6; line++) {
    if (normals && !isSharp(normals, line * 6)) continue
    from.fromArray(positions, line * 6).applyMatrix4(matrixWorld)
    to.fromArray(positions, line * 6 + 3).applyMatrix4(matrixWorld)
    const distance = Math.sqrt(ray.distanceSqToSegment(from, to, undefined, nearest))
    const gap = isParallel ? distance : distance / nearest.distanceTo(ray.origin)
    if (found.length === mostPoints && gap >= found.at(-1)!.gap) continue
    found.push({ point: nearest.clone(), gap })
    found.sort((one, other) => one.gap - other.gap)
    if (found.length > mostPoints) found.pop()
  }
  return found.map(({ point }) => point)
}

/** The outline of a mesh has the sides of all its faces. */
function isSharp(normals: Int16Array, at: number): boolean {
  const [x, y, z, otherX, otherY, otherZ] = normals.subarray(at, at + 6) as unknown as number[]
  const cosine = (x! * otherX! + y! * otherY! + z! * otherZ!) / normalScale ** 2
  return cosine < sharpCosine
}
