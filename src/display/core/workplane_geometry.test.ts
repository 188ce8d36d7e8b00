/*
 * Checks the axes of planes made from three points or from a face's normal, and the refusals when
 * the input fixes no plane.
 */
import { expect, test } from 'vitest'
import type { Point3 } from '../../base/geometry/points.ts'
import { workplaneFromFace, workplaneFromThreePoints } from './workplane_geometry.ts'

test('the second point gives the direction of x, the third only the side of y', () => {
  expect(workplaneFromThreePoints([1, 1, 1], [5, 1, 1], [9, 3, 1])).toMatchObject({
    origin: [1, 1, 1],
    xAxis: [1, 0, 0],
    yAxis: [0, 1, 0],
    zAxis: [0, 0, 1],
    source: 'three-point',
  })
})

// Less the origin, the first row gives two parallel vectors, whose cross product has length 0. In
// the other rows one vector has length 0 itself, and that check comes first, so the reason is not
// collinear.
test.each<[Point3, Point3, reason: string]>([
  [[1, 0, 0], [2, 0, 0], 'collinear_points'],
  [[0, 0, 0], [0, 1, 0], 'coincident_points'],
  [[1, 0, 0], [0, 0, 0], 'coincident_points'],
])('no plane through the origin, %j and %j: %s', (onX, beside, reason) => {
  expect(workplaneFromThreePoints([0, 0, 0], onX, beside)).toEqual({ ok: false, reason })
})

test.each<[normal: Point3, xAxis: Point3]>([
  [
    [0, 0, 1],
    [1, 0, 0],
  ],
  [
    [1, 0, 0],
    [0, 1, 0],
  ],
  [
    [0, 3, 0],
    [1, 0, 0],
  ],
])('on a face with the normal %j x runs along %j', (normal, xAxis) => {
  expect(workplaneFromFace([1, 2, 3], normal)).toMatchObject({ origin: [1, 2, 3], xAxis, source: 'object' })
})

test('a face without a direction gives no plane', () => {
  expect(workplaneFromFace([0, 0, 0], [0, 0, 0]).ok).toBe(false)
})
