import { describe, expect, test } from 'vitest'
import { type CategoryFacts, selectionCategoryOf, testSelectionFilter } from './categories.ts'

test.each<[Partial<CategoryFacts>, string | null]>([
  [{ type: 'Brep', faceCount: 1 }, 'surface'],
  [{ type: 'Brep', faceCount: 6 }, 'polysurface'],
  [{ type: 'Brep' }, null],
  [{ type: 'Extrusion' }, null],
  [{ type: 'SubD' }, null],
  [{ type: 'Curve', isInstance: true }, 'block'],
  [{ type: 'three:Nurbs Curve' }, 'curve'],
  [{ type: 'ObjectType.PointSet' }, 'point'],
  [{ type: 'Hatch_Object' }, 'hatch'],
  [{ type: 'Annotation', annotationKind: 'Leader' }, 'dimension'],
  [{ type: 'Annotation', annotationKind: 'DimLinear' }, 'dimension'],
  [{ type: 'Annotation', annotationKind: 'CenterlineDimension' }, 'dimension'],
  [{ type: 'Annotation', annotationKind: 'Text' }, 'text'],
  [{ type: 'Annotation', annotationKind: 'TextDot' }, 'textdot'],
  [{ type: 'Unknown', hasDisplayLines: true }, 'dimension'],
  [{ type: undefined }, null],
])('%o counts as %s', (facts, category) => {
  expect(selectionCategoryOf({ isInstance: false, type: '', faceCount: null, ...facts })).toBe(category)
})

describe('the filter', () => {
  const types = new Set(['curve', 'block'] as const)
  test.each([
    [false, null, true, 'disabled'],
    [true, 'curve', true, 'included'],
    [true, 'mesh', false, 'excluded'],
    [true, null, false, 'unknown'],
  ] as const)('enabled %s, %s: allowed %s, %s', (enabled, category, allowed, reason) => {
    expect(testSelectionFilter(category, { enabled, types })).toEqual({ allowed, category, reason })
  })
})
