/*
 * Runs the practice rounds between two decodes of one file, which must give equal results.
 */
import { expect, test } from 'vitest'
import { decodeFile } from '../../tests/support/decode.ts'
import { facadeFile, readingCore } from '../../tests/support/fixtures.ts'
import { practise } from './practice.ts'

test('practising decodes its documents to the end and changes nothing in what a file gives afterwards', async () => {
  const { bytes } = await facadeFile({ panels: 12, layers: 3 })
  const before = await decodeFile(bytes)
  const steps = practise(await readingCore())
  let count = 0
  while (!steps.next().done) count++
  // One stop after making room and one before each of 24 rounds; the last round ends in the call
  // that reports done.
  expect(count).toBe(25)
  expect(await decodeFile(bytes)).toEqual(before)
})
