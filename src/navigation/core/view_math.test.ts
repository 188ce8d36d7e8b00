/*
 * Pins down how loose input becomes a usable view: directions, point pairs, finger actions and
 * lens angles, including what each falls back to or refuses.
 */
import { Vector3 } from 'three'
import { describe, expect, test } from 'vitest'
import {
  fileLensAngleToFov,
  normalizeViewDirection,
  viewControlMapping,
  viewFromTwoPoints,
} from './view_math.ts'

// Without a usable vector the direction is (1, -1, 0.8) brought to length 1; its squared length is
// 1 + 1 + 0.64 = 2.64.
test.each([
  ['a vector', { x: 0, y: 0, z: -4 }, [0, 0, -1]],
  ['a list', [3, 0, 4], [0.6, 0, 0.8]],
  ['no length', [0, 0, 0], [1 / Math.sqrt(2.64), -1 / Math.sqrt(2.64), 0.8 / Math.sqrt(2.64)]],
  ['no numbers', [Number.NaN, null], [1 / Math.sqrt(2.64), -1 / Math.sqrt(2.64), 0.8 / Math.sqrt(2.64)]],
])('a direction from %s', (_from, value, expected) => {
  const direction = normalizeViewDirection(value)
  expect(direction.distanceTo(new Vector3(...expected))).toBeLessThan(1e-12)
})

test('a view of the file needs two different, stated points', () => {
  // The direction runs from the second point to the first, here from height 1 up to 5.
  expect(viewFromTwoPoints([0, 0, 5], [0, 0, 1])?.direction).toEqual(new Vector3(0, 0, 1))
  expect(viewFromTwoPoints([1, 2, 3], [1, 2, 3])).toBeNull()
  expect(viewFromTwoPoints([1, 2], [0, 0, 0])).toBeNull()
  // The reading core's number for a coordinate that the file leaves open.
  const unset = -1.23432101234321e308
  // This number is finite, so a test for finiteness alone would let it pass.
  expect(viewFromTwoPoints([unset, unset, unset], [0, 0, 0])).toBeNull()
})

// A view of `bottom` or none is handled as `iso`. Drawing takes the finger's action away but
// leaves the view as it is.
describe('what one finger does', () => {
  test.each([
    ['iso', {}, 'iso', 'rotate'],
    ['top', {}, 'top', 'pan'],
    ['bottom', {}, 'iso', 'rotate'],
    [undefined, {}, 'iso', 'rotate'],
    ['top', { drawing: true }, 'top', 'none'],
  ] as const)('in %s with %o', (view, tool, used, action) => {
    const mapping = viewControlMapping(view, tool)
    expect(mapping).toMatchObject({ view: used, oneFingerAction: action })
    expect(mapping.enableRotate).toBe(used === 'iso')
  })
})

// Half angles are in radians and hold for the shorter side. Upright, atan(tan 0.3 / 0.5) doubled
// is 63.5 degrees; on the wide screen 0.6 radians are 34.4. The last two rows meet the limits of
// 10 and 100.
test.each([
  [0.3, 0.5, 63.5],
  [0.3, 1.8, 34.4],
  [0.05, 1.8, 10],
  [1.2, 1.8, 100],
])('a lens of half angle %d on a screen of aspect %d opens %d degrees', (halfAngle, aspect, fov) => {
  expect(fileLensAngleToFov(halfAngle, aspect)).toBeCloseTo(fov, 0)
})
