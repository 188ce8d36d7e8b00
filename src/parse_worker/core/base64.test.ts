/*
 * Checks the encoder against Node's own Base64, the decoder against the original bytes, and that
 * malformed text gives null.
 */
import { expect, test } from 'vitest'
import { base64ToBytes, bytesToBase64 } from './base64.ts'

test('Base64 both ways, for every length of the last group', () => {
  for (let length = 0; length < 7; length++) {
    const bytes = Uint8Array.from({ length }, (_, index) => 255 - index * 37)
    const text = Buffer.from(bytes).toString('base64')
    expect(bytesToBase64(bytes)).toBe(text)
    expect(base64ToBytes(text)).toEqual(bytes)
  }
  // 100001 leaves two bytes for the last group; values above 255 wrap round.
  const long = Uint8Array.from({ length: 100001 }, (_, index) => index * 7)
  expect(base64ToBytes(bytesToBase64(long))).toEqual(long)
})

test.each(['abc', 'ab=c', 'a===', '====', 'ab c', 'ab-_', 'abcé'])('%j is not Base64', (text) => {
  expect(base64ToBytes(text)).toBeNull()
})
