/*
 * Checks how object types map to selection categories, and how the filter judges a category or the
 * lack of one.
 */
import { expect, test } from 'vitest'
import { selectionCategoryOf, testSelectionFilter } from './categories.ts'

// The face count matters for a Brep alone: one face makes it a surface, six a polysurface. The
// other types are given null.
test.each([
  ['Brep', 1, 'surface'],
  ['Brep', 6, 'polysurface'],
  ['PointSet', null, 'point'],
  ['Text', null, 'text'],
  ['Leader', null, 'dimension'],
  ['Extrusion', null, 'polysurface'],
  ['SubD', null, 'polysurface'],
  ['Unknown', null, null],
] as const)('the filter takes %s with %s faces for %s', (type, faceCount, category) => {
  expect(selectionCategoryOf(type, faceCount)).toBe(category)
})

test('a filter refuses what it has no category for; a switched off one refuses nothing', () => {
  const filter = { enabled: true, types: new Set(['mesh'] as const) }
  expect(testSelectionFilter('mesh', filter).allowed).toBe(true)
  expect(testSelectionFilter('curve', filter)).toMatchObject({ allowed: false, reason: 'excluded' })
  expect(testSelectionFilter(null, filter)).toMatchObject({ allowed: false, reason: 'unknown' })
  // Being switched off is tested before the category, so even null passes.
  expect(testSelectionFilter(null, { ...filter, enabled: false }).allowed).toBe(true)
})
