/*
 * Tests how a chunk's header is read and how the version is taken from an archive's first bytes.
 * `chunkView` writes one header into 32 bytes, and the cases vary the limit, the value and its
 * size around the points where `readChunk` turns to null.
 */
import { describe, expect, test } from 'vitest'
import { type ChunkValueSize, END_OF_TABLE, readArchiveVersion, readChunk } from './archive_bytes.ts'

function chunkView(typecode: number, value: bigint, valueSize: ChunkValueSize = 8) {
  const view = new DataView(new ArrayBuffer(32))
  view.setUint32(0, typecode, true)
  if (valueSize === 8) view.setBigInt64(4, value, true)
  else view.setInt32(4, Number(value), true)
  return view
}

describe('chunks', () => {
  // A header takes 12 bytes: 20 bytes of data end exactly at the limit of 32, 21 would pass it.
  test.each([
    ['data within the limit', 0x10000013, 20n, 32, { short: false, value: 20, dataStart: 12, end: 32 }],
    ['no data', 0x10000013, 0n, 32, { short: false, value: 0, dataStart: 12, end: 12 }],
    ['a short chunk, whose value is no length', END_OF_TABLE, -5n, 32, { short: true, value: -5, end: 12 }],
    ['data past the limit', 0x10000013, 21n, 32, null],
    ['a header past the limit', 0x10000013, 0n, 11, null],
    ['a negative length', 0x10000013, -1n, 32, null],
    ['zeros, which no program writes there', 0, 0n, 32, null],
    ['nor ones', END_OF_TABLE, -1n, 32, null],
    ['a length beyond exact numbers', 0x10000013, 2n ** 53n, 32, null],
  ])('%s', (_, typecode, value, limit, expected) => {
    const chunk = readChunk(chunkView(typecode, value), 0, limit)
    if (expected) expect(chunk).toMatchObject({ typecode, ...expected })
    else expect(chunk).toBeNull()
  })

  test('old archives have lengths of 4 bytes', () => {
    expect(readChunk(chunkView(1, 24n, 4), 0, 32, 4)).toMatchObject({ dataStart: 8, end: 32 })
  })

  test('a view may hold the header alone', () => {
    // The view has 32 bytes and the data 5000, yet the chunk is valid: its end, 70000 + 12 + 5000,
    // is compared with the limit, not with the view.
    const chunk = readChunk(chunkView(0x10000013, 5000n), 70000, 80000, 8, 70000)
    expect(chunk).toMatchObject({ start: 70000, dataStart: 70012, end: 75012 })
  })
})

// The name has 23 characters, and spaces and digits fill it up to 32. The last text has only 26
// and fails for its length, although 70 is a known version.
test.each([
  ['3D Geometry File Format       70', 70],
  ['3D Geometry File Format        4', 4],
  ['3D Geometry File Format\0\0     60\0\0', 60],
  ['3D Geometry File Format        5', null],
  ['3D Geometry File Format       55', null],
  ['3D Geometry File Format       ab', null],
  ['3D Geometry File Format 70', null],
])('archive version of %j', (text, version) => {
  expect(readArchiveVersion(new TextEncoder().encode(text))).toBe(version)
})
