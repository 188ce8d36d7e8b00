/*
 * Pins down which values parse as a colour, and which colours still lie within a percentage of
 * black, with rows on both sides of the limit.
 */
import { expect, test } from 'vitest'
import { colorWithinTolerance, parseRgbColor } from './color_distance.ts'

// A record whose largest channel is at most 1 is scaled by 255, so 0.5 becomes 127.5 and is
// rounded to 128.
test.each([
  ['#FF7A1A', [255, 122, 26]],
  [' ff7a1a ', [255, 122, 26]],
  ['#f71', null],
  [
    [1, 2, 3],
    [1, 2, 3],
  ],
  [[1, 2, 300], null],
  [{ r: 1, g: 0.5, b: 0 }, [255, 128, 0]],
  [{ r: 10, g: 20, b: 30 }, [10, 20, 30]],
  [{ r: 10 }, null],
  [null, null],
])('%o is %o', (value, channels) => {
  expect(parseRgbColor(value)).toEqual(channels)
})

// Red 0x84 is 132 and stays within the 132.5, 0x85 is 133 and doesn't.
test.each([
  ['#000000', 0, true],
  ['#000001', 0, false],
  ['#ffffff', 100, true],
  ['#ffffff', 99.9, false],
  // 30 % of the way from black to white is a distance of 132.5.
  ['#840000', 30, true],
  ['#850000', 30, false],
  ['no colour', 100, false],
])('%s lies within %i %% of black: %s', (color, tolerance, within) => {
  expect(colorWithinTolerance(color, '#000000', tolerance)).toBe(within)
})
