import { expect, test } from 'vitest'
import {
  arrowHeadTriangle,
  decorationScale,
  fontSizeForLevel,
  planarTextWorldHeight,
  sizeLevelOf,
} from './size_scale.ts'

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
  expect(decorationScale({})).toBe(1)
})

test.each([
  [{ sizeLevel: 2500 }, 2000],
  [{ type: 'measurement', fontSize: 28 }, 30],
  [{ type: 'text', fontSize: 28 }, 46],
  [{ type: 'text', fontSize: 14 }, 34],
  [{ type: 'text' }, 30],
])('a stored size %j counts as level %d', (markup, level) => {
  expect(sizeLevelOf(markup)).toBe(level)
})

test('a text in a plane is as high as its millimetres say, and never smaller than it looked', () => {
  const meters = { worldUnitsPerPixel: 0, millimetersPerModelUnit: 1000 }
  expect(planarTextWorldHeight(100, meters)).toBeCloseTo(0.1)
  expect(planarTextWorldHeight(30, { ...meters, worldUnitsPerPixel: 0.01 })).toBeCloseTo(0.12)
  expect(planarTextWorldHeight(30, { worldUnitsPerPixel: 0, millimetersPerModelUnit: 0 })).toBeCloseTo(4 / 3)
})

test('the head of an arrow ends in its tip, also before the arrow has a length', () => {
  const [tip, left, right] = arrowHeadTriangle({ x: 0, y: 0 }, { x: 100, y: 0 }, { arrowSizeLevel: 5 })
  expect(tip).toEqual({ x: 100, y: 0 })
  expect([left.x, right.x]).toEqual([66, 66])
  expect(Math.abs(left.y)).toBeCloseTo(14.62)
  expect(arrowHeadTriangle(tip, tip)[1].x).toBe(85)
})
