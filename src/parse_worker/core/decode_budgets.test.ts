import { expect, test } from 'vitest'
import { retainsObjects } from './decode_budgets.ts'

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
