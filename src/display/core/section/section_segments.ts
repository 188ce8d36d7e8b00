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

/** The world matrices must be up to date. */
export function* collectSectionSegments(
  meshes: readonly Mesh[],
  plane: Plane,
  tolerance: number,
): Generator<void, SectionSegment[]> {
  const segments: SectionSegment[] = []
  for (const [source, mesh] of meshes.entries()) {
    for (const segment of cutMesh(mesh, source, plane, tolerance)) segments.push(segment)
    yield
  }
  return segments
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
    if (!isCut(corners)) continue
    const places = corners.map(({ vertex }) => worldVertex(mesh, vertex))
    const [start, stop] = cutTriangle(corners, places) as [Vector3, Vector3]
    if (start.distanceTo(stop) <= tolerance) continue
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

/** False also for triangles that have a corner nowhere. */
function isCut([a, b, c]: readonly Corner[]): boolean {
  const lowest = Math.min(a!.distance, b!.distance, c!.distance)
  const highest = Math.max(a!.distance, b!.distance, c!.distance)
  return lowest < 0 && highest >= 0
}

/** The two ends of the cut. */
function cutTriangle(corners: readonly Corner[], places: readonly Vector3[]): Vector3[] {
  const ends: Vector3[] = []
  for (let i = 0; i < 3; i++) {
    const next = (i + 1) % 3
    const isBelow = corners[i]!.distance < 0
    if (isBelow === corners[next]!.distance < 0) continue
    // Always from below to above: the triangle on the other side of this edge then gets exactly the same point.
    const [below, above] = isBelow ? [i, next] : [next, i]
    const [from, to] = [corners[below]!.distance, corners[above]!.distance]
    ends.push(places[below]!.clone().lerp(places[above]!, -from / (to - from)))
  }
  return ends
}
