/*
 * Checks row order and colour recovery on tiny hand-made pixel arrays.
 */
import { expect, test } from 'vitest'
import { flipPixelRows, unpremultiplyPixels } from './capture_pixels.ts'

test('the lowest row comes last', () => {
  // Eight bytes are one row of two pixels. Bytes within a row are equal, so reversing the whole
  // array equals reversing the rows.
  const rows = [1, 2, 3].flatMap((row) => Array(8).fill(row))
  expect([...flipPixelRows(new Uint8Array(rows), 2)]).toEqual([...rows].reverse())
})

test('a half-covered pixel gets its own colour back', () => {
  // Half the light of white is the value 188.
  const pixels = new Uint8ClampedArray([188, 188, 0, 128, 10, 20, 30, 255, 90, 90, 90, 0])
  unpremultiplyPixels(pixels)
  expect([...pixels]).toEqual([255, 255, 0, 128, 10, 20, 30, 255, 0, 0, 0, 0])
})
