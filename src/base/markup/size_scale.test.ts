/*
 * Pins text heights, line scales and the levels read from stored sizes at sample values.
 */
import { expect, test } from 'vitest'
import { decorationScale, fontSizeForLevel, sizeLevelOf } from './size_scale.ts'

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
  expect(fontSizeForLevel(level)).toBeCloseTo(pixels, 1)
})

test('only small texts get finer lines', () => {
  expect(decorationScale({ sizeLevel: 30 })).toBeCloseTo(12 / 14)
  expect(decorationScale({ sizeLevel: 100 })).toBe(1)
  // Without any size the scale is 1, not the 12 / 14 of level 30.
  expect(decorationScale({})).toBe(1)
})

// The same 28 pixels are level 30 in a measurement, but 46 in a text.
test.each([
  [{ sizeLevel: 2500 }, 2000],
  [{ type: 'measurement', fontSize: 28 }, 30],
  [{ type: 'text', fontSize: 28 }, 46],
  [{ type: 'text', fontSize: 14 }, 34],
  [{ type: 'text' }, 30],
])('a stored size %j counts as level %d', (markup, level) => {
  expect(sizeLevelOf(markup)).toBe(level)
})
