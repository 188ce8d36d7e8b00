import { expect, test } from 'vitest'
import { type CategoryFacts, selectionCategoryOf } from './categories.ts'

test.each<[Partial<CategoryFacts>, string | null]>([
  [{ type: 'Brep', faceCount: 6 }, 'polysurface'],
  [{ type: 'SubD' }, null],
  [{ type: 'three:Nurbs Curve' }, 'curve'],
  [{ type: 'Hatch_Object' }, 'hatch'],
  [{ type: 'Annotation', annotationKind: 'DimLinear' }, 'dimension'],
  [{ type: 'Annotation', annotationKind: 'CenterlineDimension' }, 'dimension'],
  [{ type: 'Annotation', annotationKind: 'TextDot' }, 'textdot'],
  [{ type: 'Unknown', hasDisplayLines: true }, 'dimension'],
  [{ type: undefined }, null],
])('%o counts as %s', (facts, category) => {
  expect(selectionCategoryOf({ isInstance: false, type: '', faceCount: null, ...facts })).toBe(category)
})
