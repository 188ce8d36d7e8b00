import { expect, test } from 'vitest'
import {
  colorRecordToHex,
  hexToRgb,
  hsvToRgb,
  isLightColor,
  pickerColorFromHex,
  pickerColorFromHsv,
  rgbToHex,
  rgbToHsv,
  toHexColor,
} from './colors.ts'

test.each([
  ['abc', '#aabbcc'],
  [' #ABC ', '#aabbcc'],
  ['FF7A1A', '#ff7a1a'],
  ['#12345', '#00ff00'],
  ['red', '#00ff00'],
  [null, '#00ff00'],
])('reads %s as a colour', (text, expected) => {
  expect(toHexColor(text, '#0F0')).toBe(expected)
})

test.each([
  ['#ff7a1a', { h: 25, s: 90, v: 100 }],
  ['#ff0001', { h: 360, s: 100, v: 100 }],
  ['#000000', { h: 0, s: 0, v: 0 }],
  ['#0000ff', { h: 240, s: 100, v: 100 }],
])('takes %s apart into hue, saturation and value', (hex, hsv) => {
  expect(rgbToHsv(hexToRgb(hex))).toEqual(hsv)
})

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

test('the standard background counts as dark, a light grey as light', () => {
  expect(['#8dcdf4', '#d7d9dc'].map(isLightColor)).toEqual([false, true])
})

test.each([
  [{ r: 1, g: 2, b: 255 }, '#123', '#0102ff'],
  [{ r: 0.5, g: 0, b: 0 }, ' #ABC', '#aabbcc'],
  [null, '', null],
  [{ r: 256, g: 0, b: 0 }, 'aabbcc', null],
])('turns the colour record %j into a colour', (record, fallback, expected) => {
  expect(colorRecordToHex(record, fallback)).toBe(expected)
})
