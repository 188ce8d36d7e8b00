/*
 * Pins down the texts that lengths, areas and points are shown as, in millimetres or in model
 * units. Each row gives a raw value, its unit and the exact text, so a change in rounding,
 * grouping or unit choice fails here.
 */
import { expect, test } from 'vitest'
import { formatArea, formatLength, formatPointCoordinates } from './formats.ts'
import { millimetersPerUnitCode } from './units.ts'

const [millimeters, meters, inches, feet, none] = [2, 4, 8, 9, 0].map(millimetersPerUnitCode)

// 0.000437 asks for six decimals to keep three digits, but without a known unit five are the
// limit: 0.00044. With one the limit is two, so 0.437 mm reads 0.44.
test.each([
  [20, millimeters, '20 mm'],
  [2, meters, '2,000 mm'],
  [0.02, meters, '20 mm'],
  [1, inches, '25.4 mm'],
  [10, feet, '3,048 mm'],
  [17.283, millimeters, '17.28 mm'],
  [670.44, millimeters, '670.4 mm'],
  [2.675, millimeters, '2.68 mm'],
  [0.10005, meters, '100.1 mm'],
  [12_345.6, millimeters, '12,346 mm'],
  [-0.001, millimeters, '0 mm'],
  [0.437, millimeters, '0.44 mm'],
  [12.5, none, '12.5 模型单位'],
  [0.0125, none, '0.0125 模型单位'],
  [0.000437, none, '0.00044 模型单位'],
])('%d units of %s mm read "%s"', (value, unit, text) => {
  expect(formatLength(value, unit!)).toBe(text)
})

// Square metres begin at 1000 mm²: 4800 is told in them, 648.9 is not.
test.each([
  [17_283_000, millimeters, '17.28 ㎡'],
  [0.1256, meters, '0.126 ㎡'],
  [0.014432, meters, '0.0144 ㎡'],
  [4800, millimeters, '0.0048 ㎡'],
  [4837, millimeters, '0.00484 ㎡'],
  [242, millimeters, '242 mm²'],
  [648.9, millimeters, '649 mm²'],
  [0.0000075, meters, '7.5 mm²'],
  [0.01234, millimeters, '0.0123 mm²'],
  [0.0000075, none, '0.0000075 模型单位²'],
])('%d square units of %s mm read "%s"', (value, unit, text) => {
  expect(formatArea(value, unit!)).toBe(text)
})

test('an approximate number says so, and a small area has no more digits than are true', () => {
  expect(formatLength(12.5, 1, true)).toBe('≈12.5 mm')
  // 0.004108 would get five decimals; an approximate area stops at four.
  expect(formatArea(4108, 1, true)).toBe('≈0.0041 ㎡')
})

// -0.3 rounds to negative zero, which must lose its sign.
test.each([
  [[1280.4, -0.3, 2350], 1, '1280, 0, 2350 mm'],
  [[1.2804, -20, 0], 1000, '1280, -20000, 0 mm'],
  [[7.6, 0.4, -3], null, '8, 0, -3 模型单位'],
] as const)('the point %j, %s mm a unit, reads "%s"', (point, unit, text) => {
  expect(formatPointCoordinates(point, unit).compactText).toBe(text)
})

test('in three lines every coordinate has its name and unit', () => {
  expect(formatPointCoordinates([1, 2, 3], 25.4).lines).toEqual(['X=25 mm', 'Y=51 mm', 'Z=76 mm'])
})
