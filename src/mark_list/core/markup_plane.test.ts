/*
 * Checks how planes are squared, derived from views and met by rays, and how stored texts and dots
 * get their anchor back. Most cases start from the world XY plane and replace a few fields, so the
 * expected numbers can be read off directly.
 */
import { Ray, Vector3 } from 'three'
import { expect, test } from 'vitest'
import type { MarkupPlane, MarkupRecord } from '../../base/markup/markup_record.ts'
import {
  intersectMarkupPlane,
  normalizeMarkupAnchor,
  normalizeMarkupPlane,
  viewMarkupPlane,
  worldMarkupPlane,
} from './markup_plane.ts'

const plane = (axes: Partial<MarkupPlane>): MarkupPlane => ({ ...worldMarkupPlane('world-xy'), ...axes })

// In the first row y loses its part along x, so [5, 3, 0] becomes [0, 1, 0]. In the second the
// given z only chooses the side: y and z flip together, which keeps the frame right-handed, and
// the tilt of 0.1 is dropped.
test.each([
  ['a slanted y axis is squared', { xAxis: [2, 0, 0], yAxis: [5, 3, 0] }, [1, 0, 0], [0, 1, 0], [0, 0, 1]],
  ['the normal keeps to its side', { zAxis: [0, 0.1, -1] }, [1, 0, 0], [0, -1, 0], [0, 0, -1]],
] as const)('%s', (_, axes, xAxis, yAxis, zAxis) => {
  const frame = normalizeMarkupPlane(plane(axes))!
  for (const [name, axis] of Object.entries({ xAxis, yAxis, zAxis })) {
    // A distance ignores rounding and the negative zeros that flipping an axis leaves, which
    // `toEqual` would tell from 0.
    expect(new Vector3(...frame[name as 'xAxis']).distanceTo(new Vector3(...axis))).toBeLessThan(1e-12)
  }
})

test('axes along one line are no plane', () => {
  expect(normalizeMarkupPlane(plane({ yAxis: [-3, 0, 0] }))).toBeNull()
})

test('a fixed view gives its world plane, a free one the plane through the target that faces the camera', () => {
  // Looking along +y with z up, x is direction × up = [1, 0, 0] and y is x × direction = [0, 0,
  // 1]. The front view ignores this target and keeps the world origin.
  const camera = { target: new Vector3(5, 6, 7), direction: new Vector3(0, 1, 0), up: new Vector3(0, 0, 1) }
  expect(viewMarkupPlane('front', camera)).toMatchObject({ origin: [0, 0, 0], zAxis: [0, -1, 0] })
  expect(viewMarkupPlane('iso', camera)).toMatchObject({
    origin: [5, 6, 7],
    xAxis: [1, 0, 0],
    yAxis: [0, 0, 1],
    sourceLabel: '当前透视视窗平面',
  })
})

test('a ray meets a plane, runs along it or leaves it behind', () => {
  const from = (z: number, direction: [number, number, number]) =>
    intersectMarkupPlane(
      worldMarkupPlane('world-xy'),
      new Ray(new Vector3(1, 2, z), new Vector3(...direction)),
    )
  expect(from(10, [0, 0, -1])).toEqual({ ok: true, point: [1, 2, 0], local: [1, 2] })
  expect(from(10, [1, 0, 0])).toMatchObject({ ok: false, reason: 'parallel' })
  // The plane lies at distance -10 along this ray.
  expect(from(10, [0, 0, 1])).toMatchObject({ ok: false, reason: 'behind_camera' })
})

const markup = (fields: Partial<MarkupRecord>): MarkupRecord => ({
  id: 'a',
  type: 'text',
  color: '',
  ...fields,
})

test('a stored text in a plane gets its point from the plane', () => {
  // The stored world point is wrong on purpose: [3, 4] in a plane at height 100 must win over it.
  // The offset is cleared and the absent rotation becomes 0.
  const stored = markup({
    anchorMode: 'plane',
    plane: plane({ origin: [0, 0, 100] }),
    planeLocal: [3, 4],
    worldPoint: [9, 9, 9],
    offsetX: 0.2,
  })
  expect(normalizeMarkupAnchor(stored)).toMatchObject({ worldPoint: [3, 4, 100], offsetX: 0, rotation: 0 })
  // Without a plane nothing can be resolved. The rotation is given because filling it in would
  // make a copy, and `toBe` expects the same record.
  const broken = markup({ anchorMode: 'plane', planeLocal: [3, 4], rotation: 0 })
  expect(normalizeMarkupAnchor(broken)).toBe(broken)
})

test('a dot of an earlier version belongs to the point of the model that it names', () => {
  // No anchor mode is set; the valid world point alone makes this a model dot, while the explicit
  // screen mode below prevents that.
  const dot = markup({ type: 'dot', worldPoint: [1, 2, 3], offsetX: 0.1 })
  expect(normalizeMarkupAnchor(dot)).toMatchObject({ anchorMode: 'model', offsetX: 0 })
  const onScreen = markup({ type: 'dot', anchorMode: 'screen', x: 0.5, rotation: 0 })
  expect(normalizeMarkupAnchor(onScreen)).toBe(onScreen)
})
