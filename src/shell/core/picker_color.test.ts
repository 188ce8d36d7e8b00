/*
 * Checks the colour picker's conversions between hex, RGB and HSV in both directions, and which
 * typed texts count as a colour.
 */
import { expect, test } from 'vitest'
import { hexToRgb, rgbToHex } from '../../base/view/colors.ts'
import { hsvToRgb, pickerColorFromHex, pickerColorFromHsv, rgbToHsv, typedColor } from './picker_color.ts'

// For #ff0001 the raw hue is about -0.24; adding 360 gives 359.76, which rounds up to 360 and not
// to 0.
test.each([
  ['#ff7a1a', { h: 25, s: 90, v: 100 }],
  ['#ff0001', { h: 360, s: 100, v: 100 }],
  ['#000000', { h: 0, s: 0, v: 0 }],
  ['#0000ff', { h: 240, s: 100, v: 100 }],
])('takes %s apart into hue, saturation and value', (hex, hsv) => {
  expect(rgbToHsv(hexToRgb(hex))).toEqual(hsv)
})

// Multiples of 60 are where one sector ends and the next begins; -60 wraps round to 300.
test('puts every sector of the hue circle together, and 360 degrees are 0', () => {
  const around = [0, 60, 120, 180, 240, 300, 360, -60].map((h) => rgbToHex(hsvToRgb({ h, s: 100, v: 100 })))
  expect(around).toEqual([
    '#ff0000',
    '#ffff00',
    '#00ff00',
    '#00ffff',
    '#0000ff',
    '#ff00ff',
    '#ff0000',
    '#ff00ff',
  ])
})

test('hue and saturation survive a way through black', () => {
  const blue = pickerColorFromHex('#2f80ed')
  const black = pickerColorFromHsv({ ...blue, v: 0 })
  expect(black).toMatchObject({ hex: '#000000', h: blue.h, s: blue.s })
})

test.each([
  ['00ff00', '#00ff00'],
  ['#f00', '#ff0000'],
  [' #FF7A1A ', '#ff7a1a'],
  ['#ff7a1', null],
  ['red', null],
  ['', null],
])('%j is typed for %s', (text, color) => expect(typedColor(text)).toBe(color))
