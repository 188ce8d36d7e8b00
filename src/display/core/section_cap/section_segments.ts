import { type BufferAttribute, Matrix4, type Mesh, type Plane, type Vector3, Vector4 } from 'three'
import { drawnTriangles } from '../../../base/geometry/mesh_sides.ts'
import { vertexAt, worldVertex } from '../../../base/model/drawn_geometry.ts'

/** The line in which a plane cuts one triangle. */
export interface SectionSegment {
  readonly start: Vector3
  readonly end: Vector3
  /** Which mesh it comes from. */
  readonly source: number
}

/** Corners within the tolerance of the plane count as lying in it. The world matrices must be up to date. */
export function collectSectionSegments(
  meshes: readonly Mesh[],
  plane: Plane,
  tolerance: number,
): SectionSegment[] {
  return meshes.flatMap((mesh, source) => cutMesh(mesh, source, plane, tolerance))
}

function cutMesh(mesh: Mesh, source: number, plane: Plane, tolerance: number): SectionSegment[] {
  const { geometry, matrixWorld } = mesh
  const position = geometry.getAttribute('position') as BufferAttribute
  const plain = planeInMesh(plane, matrixWorld)
  if (!geometry.boundingSphere) geometry.computeBoundingSphere()
  const { center, radius } = geometry.boundingSphere!
  const reach = radius * Math.hypot(plain.x, plain.y, plain.z) + tolerance
  if (Math.abs(distanceTo(plain, center.x, center.y, center.z)) > reach) return []

  const segments: SectionSegment[] = []
  const drawn = drawnTriangles(geometry)
  const corners: Corner[] = [0, 1, 2].map(() => ({ vertex: 0, distance: 0 }))
  for (let first = drawn.start; first < drawn.end; first += 3) {
    for (let i = 0; i < 3; i++) {
      const corner = corners[i]!
      const vertex = vertexAt(geometry, first + i)
      corner.vertex = vertex
      corner.distance = distanceTo(plain, position.getX(vertex), position.getY(vertex), position.getZ(vertex))
    }
    if (!isCut(corners, tolerance)) continue
    const places = corners.map(({ vertex }) => worldVertex(mesh, vertex))
    const [start, stop] = cutTriangle(corners, places, tolerance)
    if (!start || !stop || start.distanceTo(stop) <= tolerance) continue
    segments.push({ start, end: stop, source })
  }
  return segments
}

interface Corner {
  vertex: number
  /** From the plane, in the world's units. */
  distance: number
}

const transposed = new Matrix4()

/** The plane as factors of a mesh's own coordinates, so that only the corners of cut triangles have to be moved. */
function planeInMesh({ normal, constant }: Plane, matrixWorld: Matrix4): Vector4 {
  return new Vector4(normal.x, normal.y, normal.z, constant).applyMatrix4(
    transposed.copy(matrixWorld).transpose(),
  )
}

function distanceTo(plane: Vector4, x: number, y: number, z: number): number {
  return plane.x * x + plane.y * y + plane.z * z + plane.w
}

/** False also for triangles that lie in the plane, or have a corner nowhere. */
function isCut([a, b, c]: readonly Corner[], tolerance: number): boolean {
  const lowest = Math.min(a!.distance, b!.distance, c!.distance)
  const highest = Math.max(a!.distance, b!.distance, c!.distance)
  const liesInPlane = lowest >= -tolerance && highest <= tolerance
  return lowest <= tolerance && highest >= -tolerance && !liesInPlane
}

/** The ends of the cut; fewer than two when the triangle only touches the plane. */
function cutTriangle(corners: readonly Corner[], places: readonly Vector3[], tolerance: number): Vector3[] {
  const ends = places.filter((_, i) => Math.abs(corners[i]!.distance) <= tolerance)
  for (let i = 0; i < 3; i++) {
    const next = (i + 1) % 3
    const [one, other] = [corners[i]!.distance, corners[next]!.distance]
    if (Math.abs(one) <= tolerance || Math.abs(other) <= tolerance || one < 0 === other < 0) continue
    // Always from below to above: the triangle on the other side of this edge then gets exactly the same point.
    const [below, above] = one < 0 ? [i, next] : [next, i]
    const share = corners[below]!.distance / (corners[below]!.distance - corners[above]!.distance)
    ends.push(places[below]!.clone().lerp(places[above]!, share))
  }
  return ends
}
