/*
 * Checks the distances from a turned and shifted pivot, and what comes back for a group that draws
 * nothing.
 */
import { BoxGeometry, Group, Matrix4, Mesh } from 'three'
import { expect, test } from 'vitest'
import { computeRootsWorldBounds, negativeFaceDistances } from './pivot_extents.ts'

test('the distances run from the pivot to the faces, along its own axes', () => {
  const box = new Mesh(new BoxGeometry(4, 2, 2))
  // The pivot's y axis points along world -x, so its negative side ends at x = 2, 2 - 0.5 = 1.5
  // away.
  const quarterTurn = new Matrix4().makeRotationZ(Math.PI / 2).setPosition(0.5, 0, 0)
  const distances = negativeFaceDistances([box], quarterTurn)
  expect(distances.toArray().map((part) => Number(part.toFixed(9)))).toEqual([1, 1.5, 1])
  expect(negativeFaceDistances([new Group()], quarterTurn).toArray()).toEqual([0, 0, 0])
  expect(computeRootsWorldBounds([new Group()]).ok).toBe(false)
})
