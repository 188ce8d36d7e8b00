/*
 * Sends lists through packing, a structured clone and unpacking, then compares values and shared
 * identity.
 */
import { expect, test } from 'vitest'
import { packList, unpackList } from './packed_records.ts'

const mode = { name: 'Normal', value: 0 }
const position = { itemSize: 3, array: Float32Array.of(1, 2, 3) }

test.each<[string, readonly unknown[]]>([
  ['nothing', []],
  ['bare values', ['a', 1, null]],
  ['records inside records', [1, 2].map((id) => ({ id, geometry: { data: { position: { ...position } } } }))],
  ['records with different members', [{ id: 1, text: '' }, { id: 2, groups: [4] }, {}]],
  ['members that are a record here and none there', [{ edges: { count: 1 } }, { edges: null }, {}]],
])('%s arrive as they were sent', (_, items) => {
  // `toStrictEqual` tells a missing member from an undefined one, so no record may gain a key.
  expect(unpackList(structuredClone(packList(items)))).toStrictEqual(items)
})

test('what records share is one object on the other side, too', () => {
  const [first, second, third] = unpackList(
    structuredClone(packList([{ mode }, { mode: { ...mode } }, { mode }])),
  )
  // The repeated `mode` keeps its column a plain list, and one clone preserves identities within
  // it.
  expect(first!.mode).toBe(third!.mode)
  expect(first!.mode).not.toBe(second!.mode)
})
