/*
 * Reads stretches of a file of two and a half mebibytes through a blob source and compares them
 * with the same bytes in memory. The length of the target sets how much is read.
 */
import { expect, test } from 'vitest'
import { FileStandIn } from '../../../tests/support/decode.ts'
import { blobSource } from './byte_source.ts'

const MEBIBYTE = 1048576
const content = Uint8Array.from({ length: 2.5 * MEBIBYTE }, (_, index) => (index * 31) >> 3)

test.each([
  ['at the start', 0, 100],
  ['across two pieces of the file', MEBIBYTE - 10, 100],
  ['up to the end', content.length - 100, 100],
  ['more than a piece', 12345, 1.5 * MEBIBYTE],
  ['nothing', 5, 0],
])('bytes %s', (_, position, length) => {
  const target = new Uint8Array(length)
  blobSource(new FileStandIn(content)).copy(position, target)
  expect(Buffer.compare(target, content.subarray(position, position + length))).toBe(0)
})

test('a file that ends too early fails the read', () => {
  const source = blobSource(new FileStandIn(content))
  // Only 50 bytes are left from there, so both reads run out, the short one and the one longer
  // than a piece.
  for (const length of [100, 2 * MEBIBYTE]) {
    const target = new Uint8Array(length)
    expect(() => source.copy(content.length - 50, target)).toThrow('Unexpected empty Blob slice')
  }
})
