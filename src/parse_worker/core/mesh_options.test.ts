/*
 * Checks that mesh tolerances follow the quality and the model's unit, and that unknown qualities,
 * units and unusable absolute tolerances fall back to defaults.
 */
import { expect, test } from 'vitest'
import { faceMeshOptions } from './mesh_options.ts'

// In metres, 1 mm becomes 0.001, and a tenth of that caps the absolute 0.01 at 0.0001.
test.each([
  // Quality, unit (2 millimetres, 4 metres, 8 inches), absolute tolerance, expected tolerances.
  ['ultra', 2, 0.001, { displayTolerance: 0.05, relativeTolerance: 0.0005, tolerance: 0.001 }],
  ['balanced', 8, 0.001, { displayTolerance: 0.5 / 25.4, relativeTolerance: 0.002, tolerance: 0.001 }],
  ['performance', 4, 0.01, { displayTolerance: 0.001, relativeTolerance: 0.004, tolerance: 0.0001 }],
  ['unheard-of', 11, 0, { displayTolerance: 0.5, relativeTolerance: 0.002, tolerance: 1e-6 }],
  ['high', 255, Number.NaN, { displayTolerance: 0.2, relativeTolerance: 0.001, tolerance: 1e-6 }],
])('quality %s in unit %d', (quality, unit, absoluteTolerance, expected) => {
  expect(faceMeshOptions(quality, unit, absoluteTolerance)).toEqual(expected)
})
