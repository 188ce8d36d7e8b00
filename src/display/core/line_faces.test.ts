/*
 * Runs small sets of lines through the face search: a bent line settles its plane by itself, a
 * straight one by counting neighbours, and degenerate ones still get a direction of length 1.
 */
import { expect, test } from 'vitest'
import { facesOfLines } from './line_faces.ts'

const line = (...points: [number, number, number][]) => new Float32Array(points.flat())
/**
 * Signs are dropped, since a plane may be described from either side: the roof below comes out as
 * (0, 0.6, -0.8).
 */
const shown = (lines: Float32Array[]) =>
  facesOfLines(lines).map((face) => face.toArray().map((value) => Math.abs(Math.round(value * 100) / 100)))

test('a bent line lies in its own plane', () => {
  const roof = line([0, 0, 0], [0, 4, 3], [5, 4, 3], [5, 0, 0], [0, 0, 0])
  expect(shown([roof])).toEqual([[0, 0.6, 0.8]])
})

test('a straight line lies in the plane that it shares with most others', () => {
  const level = [0, 0, 1]
  const wall = [0, 1, 0]
  const heights = [0, 1000, 2000, 3000]
  const joints = heights.map((z) => line([0, 0, z], [4000, 0, z]))
  // The plane y = 0 gathers all eight lines, a level one only a single joint.
  const posts = heights.map((x) => line([x, 0, 0], [x, 0, 3000]))
  expect(shown([...joints, ...posts])).toEqual([...joints, ...posts].map(() => wall))
  const plan = heights.map((y) => line([0, y, 20], [4000, y, 20]))
  expect(shown([...plan, line([9, 0, 20], [9, 4000, 20])])).toEqual([...plan, 0].map(() => level))
})

test.each([
  ['a point', line([1, 2, 3])],
  ['a line without length', line([1, 2, 3], [1, 2, 3])],
  ['an upright line', line([0, 0, 0], [0, 0, 5])],
  ['a line that leaves every plane', line([0, 0, 0], [4, 0, 0], [4, 4, 0], [4, 4, 4])],
])('%s has a face, too', (_, points) => {
  expect(facesOfLines([points])[0]!.length()).toBeCloseTo(1)
})
