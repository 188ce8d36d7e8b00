/*
 * Checks how colour texts and colour records are read, and which side of the light threshold two
 * backgrounds fall on.
 */
import { expect, test } from 'vitest'
import { colorRecordToHex, isLightColor, toHexColor } from './colors.ts'

test.each([
  ['abc', '#aabbcc'],
  [' #ABC ', '#aabbcc'],
  ['FF7A1A', '#ff7a1a'],
  ['#12345', '#00ff00'],
  ['red', '#00ff00'],
  [null, '#00ff00'],
])('reads %s as a colour', (text, expected) => {
  // The fallback is short and in capitals itself, so "#00ff00" shows that it is normalised too.
  expect(toHexColor(text, '#0F0')).toBe(expected)
})

test('the standard background counts as dark, a light grey as light', () => {
  // The first is a close call: its luminance is about 0.559 against a threshold of 0.56.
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
