/*
 * Checks the moves of five commands on three extents that are not in order, and the reach of a
 * box.
 */
import { Box3, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { alignmentMoves, extentAlong } from './alignment.ts'

const extents = [
  { min: 0, max: 2 },
  { min: 8, max: 12 },
  { min: -1, max: 5 },
]

test.each([
  ['align-left', [-1, -9, 0]],
  ['align-bottom', [-1, -9, 0]],
  ['align-right', [10, 0, 7]],
  ['align-top', [10, 0, 7]],
  // Middles 1, 10 and 2: only the last one has to move.
  ['distribute-x', [0, 0, 3.5]],
] as const)('%s', (key, moves) => {
  expect(alignmentMoves(key, extents)).toEqual(moves)
})

test('a box reaches as far as its corners, also along a slanted axis', () => {
  const box = new Box3(new Vector3(0, 0, 0), new Vector3(3, 4, 100))
  // The middle lies at 0.9 - 1.6 = -0.7 and the half extent is 0.9 + 1.6 = 2.5.
  const { min, max } = extentAlong(box, new Vector3(0.6, -0.8, 0))
  expect([min, max]).toEqual([expect.closeTo(-3.2), expect.closeTo(1.8)])
})
