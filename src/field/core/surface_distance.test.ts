import { BoxGeometry, Mesh, Vector3 } from 'three'
import { expect, test, vi } from 'vitest'
import { boxedMeshes, surfaceDistance } from './surface_distance.ts'

test.each([
  ['few', 1],
  ['many', 12],
])(
  'of thousands of bars of %s triangles each only those beside a point are asked for its distance',
  (_, parts) => {
    const bar = new BoxGeometry(0.1, 0.2, 3, parts, parts, parts)
    const read = vi.spyOn(bar.getAttribute('position'), 'getX')
    const bars = boxedMeshes(Array.from({ length: 3000 }, (_, index) => new Mesh(bar).translateX(index)))
    const point = new Vector3(2000.25, 0, 0)
    expect(surfaceDistance(bars, point, Number.POSITIVE_INFINITY)).toBeCloseTo(0.2)
    expect(surfaceDistance(bars, point, 0.1)).toBe(0.1)
    expect(read.mock.calls.length).toBeLessThan(bars.length)
  },
)
