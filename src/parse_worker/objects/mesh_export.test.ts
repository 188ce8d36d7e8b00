import { expect, test } from 'vitest'
import type { CoreMeshBuffers, CorePointCloud } from '../reading/core_types.ts'
import { budgetPointCloudGeometry, exportMeshGeometry } from './mesh_export.ts'

function exportCloud(count: number, displayQuality: string) {
  const whole = { data: { attributes: {} } }
  const cloud = { count, pointAt: (index: number) => [index, 0, 0], toThreejsJSON: () => whole }
  const statistics = { sourcePointCloudPoints: 0, retainedPointCloudPoints: 0, skippedPointCloudPoints: 0 }
  const geometry = budgetPointCloudGeometry(cloud as unknown as CorePointCloud, displayQuality, statistics)
  return { geometry, statistics, isWhole: geometry === whole }
}

test('only "performance" thins a point cloud, and keeps its first and last point', () => {
  expect(exportCloud(350001, 'balanced').isWhole).toBe(true)
  expect(exportCloud(350000, 'performance').isWhole).toBe(true)

  const { geometry, statistics } = exportCloud(1000000, 'performance')
  const positions = geometry.data.attributes['position']!.array as Float32Array
  expect(positions).toHaveLength(350000 * 3)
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
  expect(exportMeshGeometry({ toThreejsBuffers: () => buffers } as never)).toEqual({
    data: {
      attributes: {
        position: { itemSize: 3, type: 'Float32Array', array: position },
        color: { itemSize: 3, type: 'Float32Array', array: color },
      },
      index: { type: 'Uint32Array', array: index },
    },
  })
})
