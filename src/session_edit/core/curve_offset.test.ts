/*
 * Moves small outlines to the left of their direction and compares the result with exact corners,
 * with a number of points, or with whether anything came back at all. Many distances sit just
 * before and just after the one at which a shape is used up, so a changed tolerance or a dropped
 * check in the offset shows here. Arcs and circles come from the drawing functions, whose step
 * counts the expected numbers rely on. The last two tables cover the plane of a curve and the ways
 * that leave it.
 */
import { Vector3 } from 'three'
import { expect, test } from 'vitest'
import { normalOfCurve } from '../../base/geometry/flat_curve.ts'
import { leavesCurve, offsetPolyline } from './curve_offset.ts'
import { arcPoints, circlePoints } from './drawn_curves.ts'

const at = (x: number, y: number, z = 0) => new Vector3(x, y, z)
const up = at(0, 0, 1)
const axes = { x: at(1, 0), y: at(0, 1) }
/**
 * Adding 0 turns -0 into 0, which toEqual would tell apart.
 */
const rounded = (points: readonly Vector3[]) =>
  points.map((point) => point.toArray().map((part) => Math.round(part * 1e6) / 1e6 + 0))

test('an offset runs to the left, and every side of a rectangle moves by the whole distance', () => {
  expect(rounded(offsetPolyline([at(0, 0), at(5, 0)], 10, up))).toEqual([
    [0, 10, 0],
    [5, 10, 0],
  ])
  // Square to the plane it would lie unseen on itself.
  expect(offsetPolyline([at(0, 0), at(5, 0)], 10, at(1, 0))).toEqual([])
  // It runs counter-clockwise, so left is inwards. At the first corner the sideways directions (1,
  // 0) and (0, 1) add up to (1, 1) with an openness of 1, which moves the corner by (10, 10).
  const rectangle = [at(0, 0), at(100, 0), at(100, 50), at(0, 50), at(0, 0)]
  expect(rounded(offsetPolyline(rectangle, 10, up))).toEqual([
    [10, 10, 0],
    [90, 10, 0],
    [90, 40, 0],
    [10, 40, 0],
    [10, 10, 0],
  ])
  const gable = [at(0, 0), at(400, 0), at(400, 100), at(0, 0)]
  // A negative distance goes outwards here. The corner of 14.04 degrees becomes a long point: 10 /
  // tan(7.02°) is about 81.23 along the base.
  expect(offsetPolyline(gable, -10, up)[0]!.distanceTo(at(-81.231, -10))).toBeLessThan(0.001)
})

test.each([
  ['less than its radius', 8, 27],
  ['its radius, which leaves a corner', 10, 27],
  ['more than its radius, which leaves a corner, too', 12, 3],
])('a rounded corner is offset by %s', (_, distance, pointCount) => {
  // A quarter turn takes 24 of the 96 steps, so 25 points, and 27 with both ends. At a distance of
  // 10 they are still all there, on one place; at 12 the used-up sides are taken out and a single
  // corner stays between the ends.
  const corner = arcPoints(at(40, 10), at(40, 0), at(50, 10), axes)
  const outline = [at(0, 0), ...corner, at(50, 50)]
  expect(offsetPolyline(outline, distance, up)).toHaveLength(pointCount)
})

test('a short side is used up between an outer corner and an inner one, too', () => {
  // The side from (100, 0) to (95, 10) is about 11.2 long and vanishes at a distance of 20. Its
  // neighbours then meet directly, at x = 95 - 20 = 75.
  const outline = [at(0, 0), at(100, 0), at(95, 10), at(95, 80), at(0, 80), at(0, 0)]
  const corners = rounded(offsetPolyline(outline, 20, up)).map(([x, y]) => [x, y])
  expect(corners).toEqual([
    [20, 20],
    [75, 20],
    [75, 60],
    [20, 60],
    [20, 20],
  ])
})

/** Two rooms, 40 by 40, with a passage between them that is 10 wide. */
const rooms = [
  [0, 0],
  [40, 0],
  [40, 15],
  [60, 15],
  [60, 0],
  [100, 0],
  [100, 40],
  [60, 40],
  [60, 25],
  [40, 25],
  [40, 40],
  [0, 40],
  [0, 0],
].map(([x, y]) => at(x!, y!))

const rectangle = [at(0, 0), at(400, 0), at(400, 300), at(0, 300), at(0, 0)]

/**
 * The largest circle inside has a radius of about 26.29, twice the area over the outline: 22000 /
 * 836.7. The distances 26.2 and 26.5 lie on either side of it.
 */
const triangle = [at(0, 0), at(400, 0), at(30, 55), at(0, 0)]

const slot = [
  at(0, 0),
  ...arcPoints(at(400, 50), at(400, 0), at(400, 100), axes),
  ...arcPoints(at(0, 50), at(0, 100), at(0, 0), axes),
]

// The passage of 10 keeps a width of 2 at a distance of 4, but 6 from both sides needs 12. The tip
// of the needle would run out some 2000 units, and a line that comes back on itself has an
// openness of 0 where it turns.
test.each([
  ['fits into a narrow neck', rooms, 4, true],
  ['does not', rooms, 6, false],
  ['does not, between the ends of an open curve', rooms.slice(1, -2), 6, false],
  ['runs around it', rooms, -6, true],
  ['leaves a narrow strip of a rectangle', rectangle, 149.9, true],
  ['leaves a line of a rectangle', rectangle, 150, false],
  ['goes a little farther', rectangle, 151, false],
  ['puts the arms of a hairpin on each other', rectangle.slice(0, -1), 150, false],
  [
    'goes with an arched window',
    [at(0, 0), at(90, 0), ...arcPoints(at(45, 20), at(90, 50), at(0, 50), axes), at(0, 0)],
    10,
    true,
  ],
  ['leaves a narrow strip of a slot with round ends', slot, 49.9, true],
  ['leaves a line of it', slot, 50, false],
  ['goes a little farther there', slot, 50.2, false],
  ['runs around a needle', [at(0, 0), at(400, 0), at(100, 3), at(0, 0)], -10, false],
  ['runs around a line that comes back on itself', [at(0, 0), at(5, 0), at(0, 0)], 1, false],
  ['leaves a small triangle', triangle, 26.2, true],
  ['turns a triangle inside out', triangle, 26.5, false],
  ['leaves a small circle', circlePoints(at(0, 0), at(9, 0), axes), 8, true],
  ['leaves nothing of a circle', circlePoints(at(0, 0), at(9, 0), axes), 9, false],
  ['goes with a curve that crosses itself', [at(0, 0), at(50, 50), at(50, 0), at(0, 50)], 4, true],
])('an offset that %s', (_, curve, distance, isDone) => {
  expect(offsetPolyline(curve, distance, up).length > 0).toBe(isDone)
})

test.each<[string, Vector3[], number[] | null]>([
  ['a frame in a wall', [at(1, 5, 0), at(9, 5, 0), at(9, 5, 7), at(1, 5, 7)], [0, 1, 0]],
  ['a bend and its counterpart', [at(0, 0), at(1, 1), at(3, -1), at(4, 0)], [0, 0, 1]],
  ['a straight line', [at(0, 0), at(1, 1), at(3, 3)], null],
  ['a pipe that leaves its wall', [at(0, 0), at(4, 0), at(4, 4), at(4, 4, 4)], null],
])('the plane of %s', (_, points, normal) => {
  const found = normalOfCurve(points)
  // A normal may point to either side of its plane, so signs are dropped; null passes through
  // unchanged.
  expect(found && rounded([found])[0]!.map(Math.abs)).toEqual(normal)
})

test.each([
  ['up from it, however far', [0, 0, 30_000], true],
  ['along it, but for the last digits', [500, 1e-13, 0], false],
])('a way leaves a straight curve: %s', (_, way, leaves) => {
  // A straight line has no plane, so the way is compared with the line itself. The limit is
  // relative to both lengths: neither a way of 30,000 nor a rounding error of 1e-13 may change the
  // answer.
  const line = [new Vector3(), new Vector3(900, 0, 0)]
  expect(leavesCurve(line, new Vector3(...way))).toBe(leaves)
})
