import { type Mesh, Vector3 } from 'three'
import { drawnTriangles, type TriangleRange } from '../../base/geometry/mesh_sides.ts'
import { vertexAt, worldVertex } from '../../base/model/drawn_geometry.ts'
import { dataOf } from '../../base/model/object_data.ts'

export interface MeshArea {
  /** In square model units of the world. */
  readonly value: number
  readonly centroid: Vector3
  /** Not every triangle was measured. */
  readonly sampled: boolean
}

/**
 * Area of what meshes draw; null when there is none. Of a mesh with more triangles than the budget, every second, third … is
 * measured and stands for those between.
 */
export function measureMeshArea(meshes: readonly Mesh[], trianglesPerMesh: number): MeshArea | null {
  let value = 0
  let sampled = false
  const centroid = new Vector3()
  for (const mesh of meshes) {
    const area = measureMesh(mesh, trianglesPerMesh)
    // Also for a mesh with broken coordinates: nobody knows its area.
    if (!(area.value > 0)) continue
    value += area.value
    centroid.addScaledVector(area.centroid, area.value)
    sampled ||= area.sampled
  }
  return value > 0 ? { value, centroid: centroid.divideScalar(value), sampled } : null
}

/** 0 when nobody knows which triangles are a face. */
export function largestFaceArea(meshes: readonly Mesh[], trianglesPerFace: number): number {
  const areas = meshes.flatMap((mesh) =>
    (dataOf(mesh).brepFaceGroups ?? [])
      .filter(({ count }) => count > 0)
      .map(({ start, count }) => measureMesh(mesh, trianglesPerFace, { start, end: start + count }).value),
  )
  return areas.reduce((largest, area) => Math.max(largest, area), 0)
}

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
  const weighted = new Vector3()
  for (let at = start; at < end; at += 3 * step) {
    read(a, at)
    ab.subVectors(read(b, at + 1), a)
    ac.subVectors(read(c, at + 2), a)
    const area = ab.cross(ac).length() / 2
    value += area
    weighted.addScaledVector(a.add(b).add(c), area / 3)
  }
  const share = triangleCount / Math.ceil(triangleCount / step)
  return { value: value * share, centroid: weighted.divideScalar(value), sampled: step > 1 }
}
