/*
 * Checks that thinning a path keeps its shape within the tolerance, and its ends and corners
 * exactly.
 */
import { expect, test } from 'vitest'
import type { Point3 } from '../../base/geometry/points.ts'
import { drawnPath } from './drawn_path.ts'

test('a circle keeps its look with a sixth of its points, and a polyline its corners', () => {
  const circle = Array.from({ length: 721 }, (_, step): Point3 => {
    const angle = (step / 360) * Math.PI
    return [1000 * Math.cos(angle), 1000 * Math.sin(angle), 0]
  })
  const drawn = drawnPath(circle)
  expect(drawn.length).toBeLessThan(130)
  for (const [index, [x, y]] of drawn.slice(1).entries()) {
    const [beforeX, beforeY] = drawn[index]!
    // The extent is about 2828, which allows a deviation of 0.57, so the middle of a chord stays
    // that close to the radius of 1000.
    expect(Math.hypot((x + beforeX) / 2, (y + beforeY) / 2)).toBeGreaterThan(999.4)
  }
  const corners: Point3[] = [
    [0, 0, 0],
    [5, 0, 0],
    [5, 0, 5],
    [0, 0, 0],
  ]
  expect(drawnPath([corners[0]!, [2, 0, 0], ...corners.slice(1)])).toEqual(corners)
})
