import { expect, test } from 'vitest'
import type { ElementTypeName, GeometryArray } from '../records.ts'
import {
  collectTransferableBuffers,
  compactObjectGeometryBuffers,
  gatherGeometryBuffers,
} from './transfer.ts'

function compacted(entry: object): unknown {
  const position = { itemSize: 3, ...entry } as GeometryArray & { itemSize: number }
  compactObjectGeometryBuffers({ geometry: { data: { attributes: { position } } } })
  return position.array
}

test('geometry arrays become the bytes of their element type', () => {
  const floats = new Float32Array([1, 2, 3])
  expect(compacted({ type: 'Float32Array', array: [1, 2, 3] })).toEqual(floats.buffer)
  expect(compacted({ type: 'Float32Array', array: new Float64Array([1, 2, 3]) })).toEqual(floats.buffer)
  expect(compacted({ type: 'Float32Array', array: floats })).toBe(floats.buffer)
  // Part of a buffer: only those bytes travel.
  expect(
    compacted({ type: 'Float32Array', array: new Float32Array([0, 1, 2, 3, 4]).subarray(1, 4) }),
  ).toEqual(floats.buffer)
  expect(compacted({ type: 'BigInt64Array', array: [1] })).toEqual([1])
})

test('the index is compacted too', () => {
  const index = { type: 'Uint16Array' as const, array: [0, 1, 2] }
  compactObjectGeometryBuffers({ geometry: { data: { attributes: {}, index } } })
  expect(index.array).toEqual(new Uint16Array([0, 1, 2]).buffer)
})

test('small arrays of a message share a buffer, whatever their types; all buffers are moved', () => {
  const entry = (type: ElementTypeName, array: ArrayBufferLike) => ({ type, itemSize: 3, array })
  const large = new ArrayBuffer(4096)
  const first = {
    attributes: { position: entry('Float32Array', new Float32Array([1, 2, 3]).buffer) },
    index: entry('Uint16Array', new Uint16Array([0, 1, 2]).buffer),
  }
  const second = {
    attributes: {
      position: entry('Float64Array', new Float64Array([4, 5, 6]).buffer),
      normal: entry('Float32Array', large),
    },
  }
  const outlines = new Float32Array(2048)
  const userData = { tavikBrepTrimEdges: { positions: outlines } }
  const moved = gatherGeometryBuffers([
    { data: first },
    null,
    { text: 'a text dot' },
    { data: second, userData },
  ])
  const small = [first.attributes.position, first.index, second.attributes.position].map(({ array }) => array)
  expect(small).toEqual([
    new Float32Array([1, 2, 3]),
    new Uint16Array([0, 1, 2]),
    new Float64Array([4, 5, 6]),
  ])
  const buffers = new Set((small as unknown as Uint8Array[]).map(({ buffer }) => buffer))
  expect(second.attributes.normal.array).toBe(large)
  expect(moved).toEqual([outlines.buffer, large, ...buffers])
})

test('large buffers are moved, each once; small ones travel by copy', () => {
  const large = new ArrayBuffer(8192)
  const edges = new Float32Array(4096)
  const root: Record<string, unknown> = {
    objects: [{ array: large }, { array: new Uint8Array(large) }, { array: new ArrayBuffer(36) }],
    edges,
    empty: null,
  }
  root.self = root
  expect(collectTransferableBuffers(root)).toEqual([large, edges.buffer])
})
