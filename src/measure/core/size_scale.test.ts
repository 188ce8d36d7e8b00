/*
 * Pins sample points of the curve from size level to text height, and the scale of the lines that
 * go with a text.
 */
import { expect, test } from 'vitest'
import { decorationScale, fontSizeForLevel } from './size_scale.ts'

test.each([
  [1, 1.4],
  [20, 8.34],
  [30, 12],
  [40, 20],
  [50, 34.85],
  [100, 113.8],
  [200, 131.8],
  [2000, 191.6],
])('level %d is %d pixels high', (level, pixels) => {
  // One digit allows an error below 0.05 pixels.
  expect(fontSizeForLevel(level)).toBeCloseTo(pixels, 1)
})

test('only small texts get finer lines', () => {
  expect(decorationScale({ sizeLevel: 30 })).toBeCloseTo(12 / 14)
  expect(decorationScale({ sizeLevel: 100 })).toBe(1)
  expect(decorationScale({})).toBe(1)
})
