import { Box3, PerspectiveCamera, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { alignmentAxis, alignmentMoves, extentAlong } from './alignment.ts'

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

const plane = { xAxis: [1, 0, 0], yAxis: [0, 1, 0], zAxis: [0, 0, 1] } as const

test.each([
  ['from above', [0, -0.001, 9], { right: [1, 0, 0], up: [0, 1, 0] }],
  ['at a slant', [5, -5, 5], { right: [1, 0, 0], up: [0, 1, 0] }],
  ['from the front', [0, -9, 0], { right: [1, 0, 0], up: [0, 0, 1] }],
  ['from behind', [0, 9, 0], { right: [-1, 0, 0], up: [0, 0, 1] }],
  ['from the right, a little to the front', [9, -2, 0.2], { right: [0, 1, 0], up: [0, 0, 1] }],
] as const)('seen %s, right and up are where the eye has them', (_, eye, { right, up }) => {
  const camera = new PerspectiveCamera()
  camera.up.set(0, 0, 1)
  camera.position.fromArray(eye)
  camera.lookAt(0, 0, 0)
  camera.updateMatrixWorld()
  const axisOf = (key: 'align-right' | 'align-top') =>
    alignmentAxis(key, plane, camera)
      .toArray()
      .map((value) => value + 0)
  expect([axisOf('align-right'), axisOf('align-top')]).toEqual([right, up])
})

test('a box reaches as far as its corners, also along a slanted axis', () => {
  const box = new Box3(new Vector3(0, 0, 0), new Vector3(3, 4, 100))
  const { min, max } = extentAlong(box, new Vector3(0.6, -0.8, 0))
  expect([min, max]).toEqual([expect.closeTo(-3.2), expect.closeTo(1.8)])
})
