import { expect, test } from 'vitest'
import { createDefinitionCurveBudget, retainsObjects } from './decode_budgets.ts'

const MEBIBYTE = 1048576

test.each([
  ['performance', 50000, 256 * MEBIBYTE, true],
  ['performance', 50000, 256 * MEBIBYTE + 1, false],
  ['balanced', 50000, 1, false],
  ['balanced', 49999, 32 * MEBIBYTE, true],
  ['balanced', 49999, 32 * MEBIBYTE + 1, false],
  ['balanced', 4999, 1, false],
])('%s, %d objects in %d bytes: objects stay in place %s', (quality, objects, bytes, retained) => {
  expect(retainsObjects(quality, objects, bytes)).toBe(retained)
})

test.each([
  ['performance', 100000, [24, 49, 74, 99]],
  ['performance', 99999, Array.from({ length: 100 }, (_, index) => index)],
  ['balanced', 100000, Array.from({ length: 100 }, (_, index) => index)],
])('%s, %d objects: which curves of blocks are converted', (quality, objects, converted) => {
  const budget = createDefinitionCurveBudget(quality, objects)
  const curves = Array.from({ length: 100 }, (_, index) => index)
  expect(curves.filter(() => !budget.skipsNext())).toEqual(converted)
  expect(budget.statistics().skippedCurves).toBe(100 - converted.length)
})
