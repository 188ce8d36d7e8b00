/*
 * Checks the points made for rectangles, circles, arcs and smooth curves, including the input that
 * makes no curve and gives an empty list. Several points lie above or below the plane on purpose,
 * as just their position seen from straight above may count. Lengths are measured with the
 * function that recognises bends, which ties the number of steps here to what it takes for round.
 */
import { Vector3 } from 'three'
import { expect, test } from 'vitest'
import { worldXYWorkplane } from '../../display/core/workplane_geometry.ts'
import { bentLength } from '../../measure/core/bent_curve.ts'
import { arcPoints, circlePoints, rectangleCorners, smoothCurvePoints } from './drawn_curves.ts'

const at = (x: number, y: number, z = 0) => new Vector3(x, y, z)
const world = { x: at(1, 0), y: at(0, 1) }
const rounded = (points: readonly Vector3[]) =>
  points.map((point) => point.toArray().map((part) => Math.round(part * 1e6) / 1e6 + 0))

test('a rectangle lies in its plane and begins at the lower left, whichever corners were given', () => {
  // The heights 8 and -3 are dropped in favour of the plane's 7.
  const plane = { ...worldXYWorkplane(), origin: [0, 0, 7] } as const
  expect(rounded(rectangleCorners(at(5, 1, 8), at(2, 4, -3), plane))).toEqual([
    [2, 1, 7],
    [5, 1, 7],
    [5, 4, 7],
    [2, 4, 7],
  ])
  expect(rectangleCorners(at(1, 1), at(4, 1), plane)).toEqual([])
})

test('circles and arcs are as long as round ones', () => {
  const lengthOf = (points: readonly Vector3[]) => bentLength(points.map((point) => point.toArray()))
  const circle = circlePoints(at(1, 0), at(1, 2), world)
  // A circle begins on the x axis, not at the given rim point (1, 2). With 96 steps, index 24 is a
  // quarter turn and index 96 the start again.
  expect(rounded([0, 1, 4].map((quarter) => circle[(quarter * (circle.length - 1)) / 4]!))).toEqual([
    [3, 0, 0],
    [1, 2, 0],
    [3, 0, 0],
  ])
  // The bare chords would be about 0.002 too short, so nine digits hold only if the steps are
  // measured as an arc.
  expect(lengthOf(circle)).toBeCloseTo(4 * Math.PI, 9)
  expect(circlePoints(at(1, 0), at(1, 0), world)).toEqual([])
  expect(circlePoints(at(1, 0), at(1, 0, 9), world)).toEqual([])
  expect(rounded(circlePoints(at(1, 0), at(3, 0, 9), world).slice(0, 1))).toEqual([[3, 0, 0]])

  // Three quarters of a turn: the end lies clockwise of the start.
  const arc = arcPoints(at(0, 0), at(2, 0), at(0, -9), world)
  // The end gives a direction and no radius: (0, -9) stops the arc at (0, -2).
  expect(rounded([arc[0]!, arc.at(-1)!])).toEqual([
    [2, 0, 0],
    [0, -2, 0],
  ])
  expect(lengthOf(arc)).toBeCloseTo(3 * Math.PI, 9)
  // Start and end in the same direction give a sweep of 0, which becomes a full turn.
  expect(lengthOf(arcPoints(at(0, 0), at(2, 0), at(5, 0), world))).toBeCloseTo(4 * Math.PI, 9)
  expect(arcPoints(at(0, 0), at(0, 0, 7), at(5, 0), world)).toEqual([])
})

// There are 16 steps for each point, 240 at most, and one more point than steps: 160 + 1, and 240
// + 1 instead of 320 + 1. Two points come back as they are.
test.each([
  [2, 2],
  [10, 161],
  [20, 241],
])('a smooth curve through %i points is drawn with %i', (given, drawn) => {
  const points = Array.from({ length: given }, (_, x) => at(x, x % 2))
  const curve = smoothCurvePoints(points, 'chordal')
  expect(curve).toHaveLength(drawn)
  expect(rounded([curve[0]!, curve.at(-1)!])).toEqual(rounded([points[0]!, points.at(-1)!]))
})
