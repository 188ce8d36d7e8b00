/*
 * Checks the height of texts in a plane.
 */
import { expect, test } from 'vitest'
import { planarTextWorldHeight } from './planar_text_height.ts'

test('a text in a plane is as high as its millimetres say, and never smaller than it looked', () => {
  const meters = { worldUnitsPerPixel: 0, millimetersPerModelUnit: 1000 }
  expect(planarTextWorldHeight(100, meters)).toBeCloseTo(0.1)
  // Level 30 is 4/3 mm, about 0.0013 units, so the height on the screen wins.
  expect(planarTextWorldHeight(30, { ...meters, worldUnitsPerPixel: 0.01 })).toBeCloseTo(0.12)
  // Without a known unit, millimetres count as model units.
  expect(planarTextWorldHeight(30, { worldUnitsPerPixel: 0, millimetersPerModelUnit: 0 })).toBeCloseTo(4 / 3)
})
