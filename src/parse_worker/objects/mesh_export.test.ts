/*
 * Checks how point clouds and meshes become geometry. The first two tests pass plain objects with
 * just the members that the conversion reads; the last builds its mesh in the real core, where the
 * positions are rounded.
 */
import { expect, test } from 'vitest'
import { readingCore } from '../../../tests/support/fixtures.ts'
import type { CoreMesh, CoreMeshBuffers, CorePointCloud } from '../reading/core_types.ts'
import { budgetPointCloudGeometry, exportMeshGeometry } from './mesh_export.ts'

/**
 * The positions tell which way was taken: a whole cloud gives [1, 2, 3] from the JSON whatever its
 * count, a thinned one gives each point's index as x.
 */
function exportCloud(count: number, displayQuality: string) {
  const data = { attributes: { position: { itemSize: 3, array: [1, 2, 3] } } }
  const cloud = {
    count,
    pointAt: (index: number) => [index, 0, 0],
    translate: () => true,
    toThreejsJSON: () => ({ data }),
  }
  const statistics = { sourcePointCloudPoints: 0, retainedPointCloudPoints: 0, skippedPointCloudPoints: 0 }
  const geometry = budgetPointCloudGeometry(cloud as unknown as CorePointCloud, displayQuality, statistics)
  const positions = geometry.data.attributes['position']!.array as Float32Array
  return { positions, statistics }
}

test('only "performance" thins a point cloud, and keeps its first and last point', () => {
  const whole = new Float32Array([1, 2, 3])
  expect(exportCloud(350001, 'balanced').positions).toEqual(whole)
  expect(exportCloud(350000, 'performance').positions).toEqual(whole)

  const { positions, statistics } = exportCloud(1000000, 'performance')
  expect(positions).toHaveLength(350000 * 3)
  // The last sample reads point 349999 * 999999 / 349999 = 999999, and point 0 as origin takes
  // nothing off.
  expect([positions[0], positions.at(-3)]).toEqual([0, 999999])
  expect(statistics).toEqual({
    sourcePointCloudPoints: 1000000,
    retainedPointCloudPoints: 350000,
    skippedPointCloudPoints: 650000,
  })
})

test('arrays of a mesh: components follow from the number of vertices, empty ones are left out', () => {
  const position = new Float32Array(9)
  const color = new Float32Array(9)
  const index = new Uint32Array(3)
  const buffers: CoreMeshBuffers = { vertexCount: 3, position, color, index, uv: new Float32Array(0) }
  // A count of 0 means no origin, so the mesh is not moved and the result has no userData.
  const vertices = () => ({ count: 0, delete() {} })
  expect(exportMeshGeometry({ vertices, toThreejsBuffers: () => buffers } as never)).toEqual({
    data: {
      attributes: {
        position: { itemSize: 3, array: position },
        color: { itemSize: 3, array: color },
      },
      index: { array: index },
    },
  })
})

test('a mesh that the file has in 64-bit numbers keeps its width far from the origin', async () => {
  const core = await readingCore()
  const mesh = new core.Mesh()
  for (const x of [1e6, 1e6 + 60.32]) for (const y of [0, 100]) mesh.vertices().addPoint3d(x, y, 0)
  mesh.faces().addQuadFace(0, 1, 3, 2)
  const { data, userData } = exportMeshGeometry(mesh as unknown as CoreMesh)
  expect(userData!.tavikBrepRenderOrigin).toEqual([1e6, 0, 0])
  // Entry 6 is the x of the third vertex. Near 1e6, 32-bit floats lie 0.0625 apart, so rounding
  // before the move would give 60.3125.
  expect((data.attributes['position']!.array as Float32Array)[6]).toBeCloseTo(60.32, 5)
})
