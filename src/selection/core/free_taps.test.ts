/*
 * Checks which plane a tap beside the model lands on, and how a tap is carried over to a line.
 * Each row names the point that the finger covers, the view, what differs from the common scene,
 * and the place expected. Since a ray passes through many places, seen and expected point differ
 * wherever another plane is chosen than the one through the seen point.
 */
import { Box3, Ray, Vector3 } from 'three'
import { expect, test } from 'vitest'
import type { Point3 } from '../../base/geometry/points.ts'
import { type FreeTapScene, freeTap, freeTapOnLine, type Look } from './free_taps.ts'

/** A building of 10 × 10 × 10 on the ground, which is the workplane. */
const scene: FreeTapScene = {
  workplane: { origin: new Vector3(), normal: new Vector3(0, 0, 1), isSet: false },
  last: null,
  box: new Box3(new Vector3(-5, -5, 0), new Vector3(5, 5, 10)),
  target: new Vector3(0, 0, 5),
}

/** A finger on a point, seen from an eye that looks at the middle of the building, or in parallel in a direction. */
function lookAt(point: Point3, { eye, direction }: { eye?: Point3; direction?: Point3 }): Look {
  const place = new Vector3(...point)
  if (direction) {
    const along = new Vector3(...direction)
    // The ray starts 100 before the point, so the point lies ahead of it. The order matters too:
    // addScaledVector moves place itself.
    return { ray: new Ray(place.addScaledVector(along, -100), along), direction: along, isParallel: true }
  }
  const from = new Vector3(...eye!)
  return {
    ray: new Ray(from, place.sub(from).normalize()),
    direction: scene.target.clone().sub(from).normalize(),
    isParallel: false,
  }
}

const above = { direction: [0, 0, -1] } as const
const front = { direction: [0, 1, 0] } as const
const high = { eye: [0, -40, 45] } as const
const low = { eye: [0, -40, 9] } as const
const levelEye = { eye: [0, -40, 5] } as const
const wall = { origin: new Vector3(0, -5, 0), normal: new Vector3(0, -1, 0), isSet: true }

// From above, a last point at height 10 lifts the tap from 0 to 10. From the front the workplane
// is seen edge on, so the depth comes from the last point, 5, or from the front of the box, -5. In
// the low view the ray to height 12 rises and never meets the ground ahead. The chosen wall is met
// 25 beside the box, beyond the reach of about 21 that this eye would otherwise have, since a
// chosen plane isn't held to that distance.
test.each<
  [string, seen: Point3, view: Parameters<typeof lookAt>[1], more: Partial<FreeTapScene>, place: Point3]
>([
  ['the first point lies on the workplane', [8, 3, 0], high, {}, [8, 3, 0]],
  ['the next one as high as the last', [8, 3, 10], high, { last: new Vector3(5, 5, 10) }, [8, 3, 10]],
  ['also seen from above', [8, 3, 0], above, { last: new Vector3(5, 5, 10) }, [8, 3, 10]],
  ['and as deep, seen from the front', [8, 0, 3], front, { last: new Vector3(5, 5, 10) }, [8, 5, 3]],
  ['before the building where nobody said how deep', [8, 0, 3], front, {}, [8, -5, 3]],
  [
    'towards the horizon it stays beside the last',
    [8, 5, 12],
    low,
    { last: new Vector3(5, 5, 0) },
    [8, 5, 12],
  ],
  ['and beside the building', [8, 0, 12], low, {}, [8, 0, 12]],
  ['at eye level, too', [8, -5, 1], levelEye, { last: new Vector3(5, -5, 6) }, [8, -5, 1]],
  ['far beside it in a plan it is still on the ground', [90, 3, 0], above, {}, [90, 3, 0]],
  ['a workplane that was chosen is kept', [30, -5, 2], high, { workplane: wall }, [30, -5, 2]],
  [
    'the last corner of a panel lies in its plane',
    [-5, -5, 3],
    high,
    { last: new Vector3(5, -5, 10), panelNormal: new Vector3(0, -1, 0) },
    [-5, -5, 3],
  ],
  [
    'unless one sees its edge',
    [8, 3, 0],
    above,
    { workplane: wall, last: new Vector3(5, 5, 10) },
    [8, 3, 10],
  ],
])('%s', (_, seen, view, more, place) => {
  const tap = freeTap(lookAt(seen, view), { ...scene, ...more })
  // Rounding takes away noise of the arithmetic, and adding 0 turns -0 into 0, which toEqual tells
  // apart.
  expect(tap?.point.toArray().map((part) => Math.round(part * 1e6) / 1e6 + 0)).toEqual(place)
})

test('a height is the place of its line below the finger, and none when one looks along that', () => {
  const upwards = new Ray(new Vector3(2, 3, 0), new Vector3(0, 0, 1))
  const place = freeTapOnLine(lookAt([2, 3, 7], high), upwards)
  expect(place?.toArray().map((part) => Math.round(part * 1e6) / 1e6)).toEqual([2, 3, 7])
  // Seen from above, the view runs along the upright line, so no height can be told.
  expect(freeTapOnLine(lookAt([4, 3, 0], above), upwards)).toBeNull()
})
