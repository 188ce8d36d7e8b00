/*
 * Checks that panel colours are scaled until their brightest channel lies between 24 and 112.
 */
import { expect, test } from 'vitest'
import { normalizeGlassPanelRgb } from './glass_color.ts'

// For '#0a0005' the factor is 24 / 10, so 10 and 5 become 24 and 12. Three-digit colours get the
// default.
test.each([
  ['#ffffff', '#707070'],
  ['#000000', '#181818'],
  ['#0a0005', '#18000c'],
  ['#342D29', '#342d29'],
  ['#abc', '#303a48'],
  [undefined, '#303a48'],
])('a panel of %s becomes %s', (color, expected) => {
  expect(normalizeGlassPanelRgb(color)).toBe(expected)
})
