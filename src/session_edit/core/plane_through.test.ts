/*
 * Runs two opposite corners through planeThrough and then rectangleCorners, so each case pins the
 * chosen plane by the four corners drawn on it.
 */
import { Vector3 } from 'three'
import { expect, test } from 'vitest'
import type { Point3 } from '../../base/geometry/points.ts'
import { worldXYWorkplane } from '../../display/core/workplane_geometry.ts'
import { rectangleCorners } from './drawn_curves.ts'
import { planeThrough } from './plane_through.ts'

const aslant = new Vector3(1, -2, 2).normalize()

// A wall needs a rise above the smaller sideways part: (8, 6, 3) has 3 < 6, so it slopes along x
// by 3/8. For (3, 4, 6) seen from (3, 4, 5), the wall's normal along (4, -3, 0) gives 12 - 12 = 0,
// edge-on, so y slopes by 6/4.
test.each<[string, end: Point3, towardsEye: Vector3, opposites: Point3[]]>([
  [
    'on a wall stands upright',
    [3, 0, 5],
    aslant,
    [
      [0, 0, 0],
      [3, 0, 0],
      [3, 0, 5],
      [0, 0, 5],
    ],
  ],
  [
    'on a slanted wall stands on its level side',
    [3, 4, 6],
    aslant,
    [
      [0, 0, 0],
      [3, 4, 0],
      [3, 4, 6],
      [0, 0, 6],
    ],
  ],
  [
    'from the ground to a low roof rises along its longer side',
    [8, 6, 3],
    aslant,
    [
      [0, 0, 0],
      [8, 0, 3],
      [8, 6, 3],
      [0, 6, 0],
    ],
  ],
  [
    'whose upright plane is seen edge-on rises along its longer side',
    [3, 4, 6],
    new Vector3(3, 4, 5).normalize(),
    [
      [0, 0, 0],
      [3, 0, 0],
      [3, 4, 6],
      [0, 4, 6],
    ],
  ],
])('a rectangle %s', (_, end, towardsEye, corners) => {
  const [start, opposite] = [new Vector3(), new Vector3(...end)]
  const plane = planeThrough(start, opposite, worldXYWorkplane(), towardsEye)
  const places = rectangleCorners(start, opposite, plane)
  // Adding 0 turns -0 into 0, which toEqual tells apart.
  expect(places.map((place) => place.toArray().map((part) => Math.round(part * 1e6) / 1e6 + 0))).toEqual(
    corners,
  )
})
