import type {
  ElementArray,
  GeometryAttribute,
  GeometryPayload,
  PointTuple,
} from '../../base/model/decoded_objects.ts'
import { using } from '../reading/core_adapter.ts'
import type { CoreMesh, CorePointCloud } from '../reading/core_types.ts'

/**
 * A mesh with positions that count from its first vertex. The core moves it there before it rounds them to 32 bits; the mesh
 * itself is of no use afterwards.
 */
export function exportMeshGeometry(mesh: CoreMesh): GeometryPayload {
  const origin = using(mesh.vertices(), (vertices) => (vertices.count > 0 ? vertices.point3dAt(0) : null))
  if (!origin) return meshArrays(mesh)
  const userData = { tavikBrepRenderOrigin: origin, tavikSavedRounding: savedRoundingAt(origin) }
  return { ...exportMeshAround(origin, mesh), userData }
}

/** Of coordinates that a file has in 32-bit numbers, at a place of the file. */
export function savedRoundingAt(place: PointTuple): number {
  return 2 ** -23 * Math.max(...place.map(Math.abs))
}

export function exportMeshAround([x, y, z]: PointTuple, mesh: CoreMesh): GeometryPayload {
  mesh.translate([-x, -y, -z])
  return meshArrays(mesh)
}

/** The core hands out copies, which the record takes as they are. */
function meshArrays(mesh: CoreMesh): GeometryPayload {
  const { vertexCount, position, normal, uv, color, index } = mesh.toThreejsBuffers(false)
  const attributes: Record<string, GeometryAttribute> = {}
  if (position?.length) attributes['position'] = vertexAttribute(position, vertexCount, 3)
  if (normal?.length) attributes['normal'] = vertexAttribute(normal, vertexCount, 3)
  if (uv?.length) attributes['uv'] = vertexAttribute(uv, vertexCount, 2)
  if (color?.length) attributes['color'] = vertexAttribute(color, vertexCount, 4)
  if (!index?.length) return { data: { attributes } }
  return { data: { attributes, index: { array: index } } }
}

function vertexAttribute(array: ElementArray, vertexCount: number, usualSize: number): GeometryAttribute {
  const itemSize = array.length / vertexCount
  return { itemSize: Number.isInteger(itemSize) ? itemSize : usualSize, array }
}

/** Points of one cloud at most, when the display quality is "performance". */
const POINT_BUDGET = 350000

export interface PointCloudStatistics {
  sourcePointCloudPoints: number
  retainedPointCloudPoints: number
  skippedPointCloudPoints: number
}

/** A point cloud, evenly thinned to the budget; a thinned one loses its colours and normals. */
export function budgetPointCloudGeometry(
  cloud: CorePointCloud,
  displayQuality: string,
  statistics: PointCloudStatistics,
): GeometryPayload {
  const count = cloud.count
  const kept = displayQuality === 'performance' ? Math.min(count, POINT_BUDGET) : count
  statistics.sourcePointCloudPoints += count
  statistics.retainedPointCloudPoints += kept
  statistics.skippedPointCloudPoints += count - kept
  const origin: PointTuple = count > 0 ? cloud.pointAt(0) : [0, 0, 0]
  const userData = { tavikBrepRenderOrigin: origin }
  if (kept === count) {
    cloud.translate([-origin[0], -origin[1], -origin[2]])
    return { data: { attributes: cloudArrays(cloud) }, userData }
  }

  const positions = new Float32Array(kept * 3)
  for (let sample = 0; sample < kept; sample++) {
    const source = Math.floor((sample * (count - 1)) / (kept - 1))
    const point = cloud.pointAt(source)
    for (let axis = 0; axis < 3; axis++) positions[sample * 3 + axis] = point[axis]! - origin[axis]! || 0
  }
  return {
    data: { attributes: { position: { itemSize: 3, array: positions } } },
    userData,
  }
}

/** The core hands out lists of numbers, which take many times the room. */
function cloudArrays(cloud: CorePointCloud): Record<string, GeometryAttribute> {
  const arrays = Object.entries(cloud.toThreejsJSON().data.attributes)
  return Object.fromEntries(
    arrays.map(([name, { itemSize, array }]) => [name, { itemSize, array: Float32Array.from(array) }]),
  )
}
