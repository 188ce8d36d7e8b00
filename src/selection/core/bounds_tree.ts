import type { BufferGeometry } from 'three'
import { MeshBVH, SAH } from 'three-mesh-bvh'

/** Smaller meshes are tested triangle by triangle just as fast. */
const minimumTriangles = 300

const treeOptions = { strategy: SAH, targetLeafSize: 18, indirect: true }

export function countTriangles({ index, attributes }: BufferGeometry): number {
  return Math.floor((index?.count ?? attributes.position?.count ?? 0) / 3)
}

export const isWorthTree = (geometry: BufferGeometry) => countTriangles(geometry) >= minimumTriangles

export function buildBoundsTree(geometry: BufferGeometry) {
  if (geometry.boundsTree) return
  try {
    geometry.boundsTree = new MeshBVH(geometry, treeOptions)
  } catch {
    // Without a tree the mesh is tested triangle by triangle.
  }
}
