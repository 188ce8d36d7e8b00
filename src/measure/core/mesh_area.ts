import { type Mesh, Vector3 } from 'three'
import { weldStepFor } from '../../base/geometry/feature_edges.ts'
import { createBorderTest, facesOfMesh, isFlatBetween } from '../../base/geometry/mesh_faces.ts'
import {
  collectMeshSides,
  drawnDiagonal,
  drawnTriangles,
  type MeshSide,
  type TriangleRange,
} from '../../base/geometry/mesh_sides.ts'
import { vertexAt, worldVertex } from '../../base/model/drawn_geometry.ts'
import { dataOf } from '../../base/model/object_data.ts'

export interface MeshArea {
  /** In square model units of the world. */
  readonly value: number
  readonly centroid: Vector3
  /** Not every triangle was measured. */
  readonly sampled: boolean
  /** The triangles stand for a surface that bends between their corners. */
  readonly bent: boolean
}

/**
 * Area of what meshes draw; null when there is none. Of a mesh with more triangles than the budget, every second, third … is
 * measured and stands for those between.
 */
export function measureMeshArea(meshes: readonly Mesh[], trianglesPerMesh: number): MeshArea | null {
  let value = 0
  let sampled = false
  let bent = false
  const centroid = new Vector3()
  for (const mesh of meshes) {
    const area = measureMesh(mesh, trianglesPerMesh)
    // Also for a mesh with broken coordinates: nobody knows its area.
    if (!(area.value > 0)) continue
    value += area.value
    centroid.addScaledVector(area.centroid, area.value)
    sampled ||= area.sampled
    bent ||= area.bent
  }
  return value > 0 ? { value, centroid: centroid.divideScalar(value), sampled, bent } : null
}

/** Of the whole. The faces of a mesh that is creased all over say nothing. */
const smallestShare = 1 / 20

/** Finding the faces of a larger mesh would hold the page up. */
const mostFaceTriangles = 100_000

/** 0 when there is none to speak of. */
export function largestFaceArea(mesh: Mesh, trianglesPerFace: number): number {
  const groups = (dataOf(mesh).brepFaceGroups ?? []).filter(({ count }) => count > 0)
  const areas =
    groups.length > 0
      ? groups.map(
          ({ start, count }) => measureMesh(mesh, trianglesPerFace, { start, end: start + count }).value,
        )
      : creasedFaceAreas(mesh)
  const whole = areas.reduce((sum, area) => sum + area, 0)
  const largest = areas.reduce((one, area) => Math.max(one, area), 0)
  return areas.length > 1 && largest >= whole * smallestShare ? largest : 0
}

/** Of a mesh whose faces aren't known. */
function creasedFaceAreas(mesh: Mesh): number[] {
  const range = drawnTriangles(mesh.geometry)
  if (range.end - range.start > 3 * mostFaceTriangles) return []
  const sides = collectMeshSides(mesh.geometry, [range], weldStepFor(drawnDiagonal(mesh.geometry, range)))
  const areas = new Map<number, number>()
  const isCreased = createBorderTest(sides, null)
  const bent = sides.positions.map(
    (start) => dataOf(mesh).objectType !== 'Mesh' && isBentTriangle(mesh, start),
  )
  // A flat side of a rounded panel ends where the rounding begins, though there is no crease.
  const isBorder = (side: MeshSide) =>
    isCreased(side) || bent[side.triangles[0]!] !== bent[side.triangles[1]!]
  for (const [triangle, face] of facesOfMesh(sides, isBorder).entries()) {
    const start = sides.positions[triangle]!
    const { value } = measureMesh(mesh, 1, { start, end: start + 3 })
    areas.set(face, (areas.get(face) ?? 0) + value)
  }
  return [...areas.values()]
}

const isBentTriangle = ({ geometry }: Mesh, start: number) =>
  !isFlatBetween(geometry, start, start + 1) || !isFlatBetween(geometry, start + 1, start + 2)

function measureMesh(
  mesh: Mesh,
  budget: number,
  range: TriangleRange = drawnTriangles(mesh.geometry),
): MeshArea {
  const { geometry } = mesh
  const { start, end } = range
  const triangleCount = (end - start) / 3
  const step = Math.max(1, Math.ceil(triangleCount / budget))
  const [a, b, c, ab, ac] = Array.from({ length: 5 }, () => new Vector3()) as [
    Vector3,
    Vector3,
    Vector3,
    Vector3,
    Vector3,
  ]
  const read = (corner: Vector3, at: number) => worldVertex(mesh, vertexAt(geometry, at), corner)

  let value = 0
  let bent = false
  const weighted = new Vector3()
  for (let at = start; at < end; at += 3 * step) {
    read(a, at)
    ab.subVectors(read(b, at + 1), a)
    ac.subVectors(read(c, at + 2), a)
    const area = ab.cross(ac).length() / 2
    value += area
    bent ||= isBentTriangle(mesh, at)
    weighted.addScaledVector(a.add(b).add(c), area / 3)
  }
  const share = triangleCount / Math.ceil(triangleCount / step)
  return { value: value * share, centroid: weighted.divideScalar(value), sampled: step > 1, bent }
}
