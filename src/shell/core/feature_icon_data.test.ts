/*
 * Checks that sizes are rounded and held from 12 to 64, with 24 where none is usable.
 */
import { expect, test } from 'vitest'
import { featureIconButtons, featureIconDefinition, featureIconSize } from './feature_icon_data.ts'

test.each([
  [100, 64],
  [5, 12],
  [22.4, 22],
  [undefined, 24],
  [Number.NaN, 24],
])('an icon of size %s is drawn with %s pixels', (size, pixels) => {
  expect(featureIconSize(size)).toBe(pixels)
})

test('every button names an icon of the table, and an unknown id is refused', () => {
  for (const icon of Object.values(featureIconButtons)) {
    expect(featureIconDefinition(icon).elements.length).toBeGreaterThan(0)
  }
  // Plain objects inherit toString, so a bare lookup would find a function instead of nothing.
  expect(() => featureIconDefinition('toString')).toThrow(new RangeError('Unknown feature icon: toString'))
})
