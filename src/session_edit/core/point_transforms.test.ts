/*
 * Checks the two matrix builders by applying their results to single points and comparing rounded
 * coordinates.
 */
import { Vector3 } from 'three'
import { expect, test } from 'vitest'
import { moveByThreePoints, turnAboutLine } from './point_transforms.ts'

/**
 * The added 0 turns a -0 left by rounding into 0, as toEqual holds them to be different.
 */
const rounded = (point: Vector3) => point.toArray().map((value) => Number(value.toFixed(9)) + 0)

test('a turn is counter-clockwise seen from the end of its axis, and leaves the axis alone', () => {
  const start = new Vector3(10, 0, 0)
  const end = new Vector3(10, 0, 5)
  const turn = turnAboutLine(start, end, 90)
  expect(rounded(new Vector3(12, 0, 1).applyMatrix4(turn))).toEqual([10, 2, 1])
  expect(rounded(end.clone().applyMatrix4(turn))).toEqual([10, 0, 5])
})

const points = (...list: [number, number, number][]) => list.map((point) => new Vector3(...point))

test('three points come onto three others without a change of size', () => {
  const references = points([0, 0, 0], [4, 0, 0], [0, 1, 0])
  // Only directions count here: the second reference is 4 from the first, its target just 1, so it
  // lands 4 along z, at (10, 0, 4).
  const targets = points([10, 0, 0], [10, 0, 1], [10, 3, 0])
  const matrix = moveByThreePoints(references, targets)!
  expect(rounded(references[0]!.clone().applyMatrix4(matrix))).toEqual([10, 0, 0])
  expect(rounded(references[1]!.clone().applyMatrix4(matrix))).toEqual([10, 0, 4])
  expect(rounded(references[2]!.clone().applyMatrix4(matrix))).toEqual([10, 1, 0])
  // Points on one line span no plane, so either side being such gives null.
  const onLine = points([0, 0, 0], [1, 1, 1], [2, 2, 2])
  expect([moveByThreePoints(onLine, targets), moveByThreePoints(references, onLine)]).toEqual([null, null])
})
