/*
 * Checks the room that marks take in the model, once as a box that holds for any turn of the
 * labels and once as points for given screen axes. The marks are built by hand, with label sizes
 * of zero unless a case needs them.
 */
import { Vector3 } from 'three'
import { expect, test } from 'vitest'
import { type MarkExtent, measurementBounds, measurementFramingPoints } from './mark_extent.ts'

const noLabel = {
  widthWorld: 0,
  heightWorld: 0,
  inkWidthWorld: 0,
  inkHeightWorld: 0,
  gapWorld: 0,
  centered: true,
}

function mark(points: Vector3[], label: Partial<MarkExtent['label']> = {}): MarkExtent {
  return { points, anchor: points[0] ?? null, label: { ...noLabel, ...label } }
}

test('a label needs room on every side of its anchor', () => {
  // The label reaches 4 around the origin, so x runs from -4 to 10; a tenth of that 14 is then
  // added on every side.
  const distance = mark([new Vector3(0, 0, 0), new Vector3(10, 0, 0)], { widthWorld: 4, heightWorld: 1 })
  const box = measurementBounds([distance], 50)!
  expect(box.min.toArray()).toEqual([-5.4, -5.4, -5.4])
  expect(box.max.toArray()).toEqual([11.4, 5.4, 5.4])
})

test('a single point gets a square of its own', () => {
  const point = mark([new Vector3(7, 7, 7)])
  const box = measurementBounds([point], 50)!
  expect(box.max.x - box.min.x).toBe(100)
  const [right, upward] = [new Vector3(1, 0, 0), new Vector3(0, 1, 0)]
  const xs = measurementFramingPoints([point], right, upward, 50).map(({ x }) => x)
  expect([Math.min(...xs), Math.max(...xs)]).toEqual([-43, 57])
  expect(measurementBounds([], 50)).toBeNull()
})

test('a label beside its anchor is framed where it is drawn, in the plane of the screen', () => {
  const radius = mark([new Vector3(0, 0, 0), new Vector3(1, 0, 0)], {
    inkWidthWorld: 6,
    inkHeightWorld: 2,
    gapWorld: 3,
    centered: false,
  })
  const [right, upward] = [new Vector3(0, 1, 0), new Vector3(0, 0, 1)]
  const points = measurementFramingPoints([radius], right, upward, 50)
  // Right is y and upward is z here, so the far corner lies at 3 + 6 and 3 + 2.
  expect(points).toContainEqual(new Vector3(0, 9, 5))
  expect(Math.max(...points.map(({ x }) => x))).toBe(1)
})
