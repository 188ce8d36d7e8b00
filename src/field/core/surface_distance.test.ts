/*
 * Checks distances to mesh surfaces and whether a point is enclosed, using boxes whose answers can
 * be worked out by hand.
 */
import { BoxGeometry, Mesh, Vector3 } from 'three'
import { mergeGeometries } from 'three/examples/jsm/utils/BufferGeometryUtils.js'
import { expect, test, vi } from 'vitest'
import { boxedMeshes, isWithin, surfaceDistance } from './surface_distance.ts'

test.each([
  ['few', 1],
  ['many', 12],
])(
  'of thousands of bars of %s triangles each only those beside a point are asked for its distance',
  (_, parts) => {
    const bar = new BoxGeometry(0.1, 0.2, 3, parts, parts, parts)
    // The bars share one geometry, so this spy counts vertex reads for all of them. Fewer reads
    // than bars shows that most were ruled out by their boxes.
    const read = vi.spyOn(bar.getAttribute('position'), 'getX')
    const bars = boxedMeshes(Array.from({ length: 3000 }, (_, index) => new Mesh(bar).translateX(index)))
    // The bar at 2000 ends at 2000.05, which leaves 0.2.
    const point = new Vector3(2000.25, 0, 0)
    expect(surfaceDistance(bars, point, Number.POSITIVE_INFINITY)).toBeCloseTo(0.2)
    expect(surfaceDistance(bars, point, 0.1)).toBe(0.1)
    expect(read.mock.calls.length).toBeLessThan(bars.length)
  },
)

const bar = (x: number) => new BoxGeometry(10, 15, 100).translate(x, 0, 0)
const hollow = mergeGeometries([
  bar(-50),
  bar(50),
  ...[-50, 50].map((x) => bar(x).scale(0.9, 0.9, 0.9).scale(-1, 1, 1)),
])!

// The middle between the profiles lies in the mesh's box, so the box alone can't decide. Mirroring
// flips the sign of the enclosed share, and only its size counts.
test.each([
  ['of a wall', new BoxGeometry(100, 15, 100), true],
  ['of a wall that is mirrored', new BoxGeometry(100, 15, 100).scale(-1, 1, 1), true],
  ['between hollow profiles', hollow, false],
])('whether the middle %s lies within it', (_, geometry, expected) => {
  expect(isWithin(boxedMeshes([new Mesh(geometry)]), new Vector3())).toBe(expected)
})
