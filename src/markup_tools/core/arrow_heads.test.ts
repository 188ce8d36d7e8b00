/*
 * Checks the three corners of an arrow head, the tip first.
 */
import { expect, test } from 'vitest'
import { arrowHeadTriangle } from './arrow_heads.ts'

test('the head of an arrow ends in its tip, also before the arrow has a length', () => {
  const [tip, left, right] = arrowHeadTriangle({ x: 0, y: 0 }, { x: 100, y: 0 }, { arrowSizeLevel: 5 })
  expect(tip).toEqual({ x: 100, y: 0 })
  expect([left.x, right.x]).toEqual([66, 66])
  expect(Math.abs(left.y)).toBeCloseTo(14.62)
  // Without a length the direction falls back to the right, and the default level 2 gives 15
  // pixels: 100 - 15 = 85.
  expect(arrowHeadTriangle(tip, tip)[1].x).toBe(85)
})
