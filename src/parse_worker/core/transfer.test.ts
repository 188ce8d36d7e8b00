/*
 * Checks how `gatherGeometryBuffers` sorts arrays by size, and that it puts new arrays into the
 * entries it was given, so the test reads `first` and `second` again after the call.
 */
import { expect, test } from 'vitest'
import type { ElementArray } from '../../base/model/decoded_objects.ts'
import { gatherGeometryBuffers } from './transfer.ts'

const entry = (array: ElementArray) => ({ itemSize: 3, array })

test('small arrays of a message share a buffer, whatever their types; large ones keep theirs', () => {
  // Exactly 4096 bytes, the smallest size that still moves with its own buffer.
  const large = new Float32Array(1024)
  const outlines = new Float32Array(2048)
  const first = {
    attributes: { position: entry(new Float32Array([1, 2, 3])) },
    index: entry(new Uint16Array([0, 1, 2])),
  }
  const second = { attributes: { position: entry(new Float64Array([4, 5, 6])), normal: entry(large) } }
  const moved = gatherGeometryBuffers([
    { data: first },
    null,
    { text: 'a text dot' },
    { data: second, userData: { tavikBrepTrimEdges: { positions: outlines } } },
  ])
  const small = [first.attributes.position, first.index, second.attributes.position].map(({ array }) => array)
  expect(small).toEqual([
    new Float32Array([1, 2, 3]),
    new Uint16Array([0, 1, 2]),
    new Float64Array([4, 5, 6]),
  ])
  const common = new Set(small.map(({ buffer }) => buffer))
  expect(common.size).toBe(1)
  expect(second.attributes.normal.array).toBe(large)
  // The common buffer comes last; here it has 16 + 8 + 24 = 48 bytes, each part rounded up to
  // eight.
  expect(moved).toEqual([large.buffer, outlines.buffer, ...common])
})
