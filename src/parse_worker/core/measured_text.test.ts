/*
 * Checks which text a dimension shows for its authored text, points and length factor, and how
 * numbers are rounded and trimmed. The cases share a few annotations whose coordinates make a
 * wrong axis or a missed step show up as another number.
 */
import { expect, test } from 'vitest'
import type { PointTuple } from '../../base/model/decoded_objects.ts'
import { annotationNumber, resolvedAnnotationText } from './measured_text.ts'

/**
 * The x axis is deliberately not of unit length: unless it is normalized, the width of 123.5 would
 * come out as 247.
 */
const plane = {
  origin: [0, 0, 0] as PointTuple,
  xAxis: [2, 0, 0] as PointTuple,
  yAxis: [0, 1, 0] as PointTuple,
  zAxis: [0, 0, 1] as PointTuple,
}
const annotation = (kind: string, points: Record<string, number[]>, more = {}) => ({
  kind,
  annotationType: '',
  plane,
  points,
  ...more,
})

/**
 * The second point also lies 50 off the axis, so the straight distance, about 133.2, differs from
 * the expected 123.5.
 */
const width = annotation('DimLinear', { defpt1: [0, 0, 0], defpt2: [123.5, 50, 0] })
const radius = annotation('DimRadial', { centerpt: [1, 1, 0], radiuspt: [1, 13.5, 0] })
const diameter = { ...radius, annotationType: 'AnnotationTypes_Diameter' }
/**
 * 40 along x and 7 along y, so the result tells which coordinate was chosen. A line running mostly
 * along x gives 7, one along y gives 40.
 */
const measured = { basept: [0, 0, 0], defpt: [40, 7, 0] }
/**
 * One radian is 57.2958°, which two decimals turn into 57.3.
 */
const angle = annotation('DimAngular', {}, { angle: 1 })

test.each([
  ['a length along the dimension', '<>', width, 1, '123.5'],
  ['a length between other words', 'L=<> mm (<>)', width, 1, 'L=123.5 mm (123.5)'],
  ['a length that the author typed over', '约 120', width, 1, '约 120'],
  ['a length in another unit', '', width, 0.1, '12.35'],
  ['a radius', '', radius, 2, 'R25'],
  ['a diameter', '<>', diameter, 1, 'Ø25'],
  ['a diameter with a sign of its own', '⌀ <>', diameter, 1, '⌀ 25'],
  [
    'a height beside a line to the right',
    '',
    annotation('DimOrdinate', { ...measured, kinkpt1: [50, 7, 0] }),
    1,
    '7',
  ],
  [
    'a position below a line upwards',
    '',
    annotation('DimOrdinate', { ...measured, kinkpt1: [40, 9, 0] }),
    1,
    '40',
  ],
  [
    'a position whose line begins on the measured point',
    '',
    annotation('DimOrdinate', { ...measured, kinkpt1: [40, 7, 0], leaderpt: [90, 8, 0] }),
    1,
    '7',
  ],
  ['the larger coordinate without a line', '', annotation('DimOrdinate', measured), 1, '40'],
  ['an angle, which has no unit of length', '', angle, 10, '57.3°'],
  ['a dimension that measures nothing', 'L=<>', annotation('DimLinear', {}), 1, 'L=<>'],
  ['a text', '<> 标高', annotation('Text', {}), 1, '<> 标高'],
])('%s', (_, authored, given, lengthFactor, shown) => {
  expect(resolvedAnnotationText(authored, given, lengthFactor)).toBe(shown)
})

test.each([
  [2.0000000001, '2'],
  [0.1 + 0.2, '0.3'],
  [12.3456, '12.346'],
  [1200, '1200'],
  [Number.NaN, ''],
])('%d is written as %j', (value, text) => {
  expect(annotationNumber(value, 3)).toBe(text)
})
