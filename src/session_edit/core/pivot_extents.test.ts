import { Box3, BoxGeometry, Group, Matrix4, Mesh, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { computePivotHalfExtents, computeRootsWorldBounds } from './pivot_extents.ts'

test('the distances run from the pivot to the faces, along its own axes', () => {
  const box = new Mesh(new BoxGeometry(4, 2, 2))
  const quarterTurn = new Matrix4().makeRotationZ(Math.PI / 2).setPosition(2, 0, 0)
  const extents = computePivotHalfExtents([box], quarterTurn)!
  expect(extents.halfExtents.toArray().map((part) => Number(part.toFixed(9)))).toEqual([1, 4, 1])
  // The pivot lies on a face: its handle still needs a place of its own.
  const { negativeHalfExtents } = extents
  expect(negativeHalfExtents.y).toBeGreaterThan(1e-8)
  expect(negativeHalfExtents.y).toBeLessThan(1e-5)
  expect(computePivotHalfExtents([box], new Matrix4().makeScale(0, 1, 1))).toBeNull()
})

test('objects without a size are measured by the box given in their place', () => {
  const fallback = new Box3(new Vector3(-1, -2, -3), new Vector3(1, 2, 3))
  expect(computePivotHalfExtents([new Group()], new Matrix4())).toBeNull()
  expect(computePivotHalfExtents([new Group()], new Matrix4(), fallback)?.halfExtents.toArray()).toEqual([
    1, 2, 3,
  ])
  expect(computeRootsWorldBounds([new Group()]).ok).toBe(false)
})
