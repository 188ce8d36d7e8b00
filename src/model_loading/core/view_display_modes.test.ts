/*
 * Builds small binary archives in memory and checks which display modes are read for their views.
 * The builders nest: chunks make up a view, views a list, and lists an archive. Intact, damaged
 * and cut-off archives are read both as a buffer and as a file, and the classifying of ids is
 * tested alone. The last group reads model files from disk and is skipped where their folder does
 * not exist.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { practiceModels } from '../../../tests/support/fixtures.ts'
import {
  classifyViewDisplayMode,
  readViewDisplayModesFromBlob,
  readViewDisplayModesFromBuffer,
} from './view_display_modes.ts'

const GHOSTED = 'ff608b97-81d3-4186-831c-41f7dc140881'

/** A chunk with its data, or a short one that holds a number. */
function chunk(typecode: number, content: Buffer[] | number): Buffer {
  // For a number there is no data: it takes the place of the length in the header, so the whole
  // chunk is 12 bytes long.
  const data = typeof content === 'number' ? Buffer.alloc(0) : Buffer.concat(content)
  // Four bytes of typecode, then eight bytes of length or number, both little-endian.
  const header = Buffer.alloc(12)
  header.writeUInt32LE(typecode)
  header.writeBigInt64LE(BigInt(typeof content === 'number' ? content : data.length), 4)
  return Buffer.concat([header, data])
}

/**
 * Passed as part of the content wherever it is used, so its four bytes count in the chunk's
 * length.
 */
const crc = Buffer.alloc(4)

/** The last part of the data of a view's attributes is the id, in its archive byte order. */
function view({ version = 0x12, legacy = 0, maximized = 0 } = {}): Buffer {
  // The id fills bytes 85 to 100, the end of the buffer.
  const attributes = Buffer.alloc(85 + 16)
  attributes[0] = version
  // The same id as GHOSTED. The first three groups have their bytes reversed, so ff608b97 is
  // written as 978b60ff, and the last eight bytes keep their order.
  Buffer.from('978b60ffd3818641831c41f7dc140881', 'hex').copy(attributes, 85)
  const parts = [
    chunk(0x20008b3b, [Buffer.from([0x10, maximized, 0, 0, 0])]),
    chunk(0x20008c3b, [attributes, crc]),
  ]
  // With 0 the chunk is left out altogether, not written with a zero.
  if (legacy) parts.push(chunk(0xa000093b, legacy))
  return chunk(0x2000803b, [...parts, crc])
}

function viewList(typecode: number, count: number, views: Buffer[]): Buffer {
  // The count is written as given and not taken from the views, so callers must keep the two in
  // step.
  const countBytes = Buffer.alloc(4)
  countBytes.writeInt32LE(count)
  return chunk(typecode, [countBytes, ...views, crc])
}

function archive(lists: Buffer[], version = '70'): Buffer {
  // The text has 24 characters and the padded version 8, which makes a header of 32 bytes.
  const header = Buffer.from(`3D Geometry File Format ${version.padStart(8)}`, 'latin1')
  return Buffer.concat([header, chunk(1, [Buffer.alloc(20)]), chunk(0x10000015, lists), chunk(0x7fff, [crc])])
}

test('the views of an archive come with their display modes, the same from a buffer and a file', async () => {
  // The first list becomes the named views, the second the ordinary ones. Version 0x11 yields no
  // id, so the old number 2 decides and gives "shaded".
  const file = archive([
    viewList(0x20008036, 1, [view({ version: 0x11, legacy: 2 })]),
    viewList(0x20008037, 2, [view(), view({ maximized: 1 })]),
  ])
  const table = readViewDisplayModesFromBuffer(file)
  const ghosted = { displayModeId: GHOSTED, displayMode: 'transparent', inheritance: 'compatible' }
  expect(table).toMatchObject({
    valid: true,
    archiveVersion: 70,
    views: [ghosted, { ...ghosted, maximized: true }],
    namedViews: [{ displayModeId: null, displayMode: 'shaded', inheritance: 'legacy' }],
  })
  expect(await readViewDisplayModesFromBlob(new Blob([new Uint8Array(file)]))).toEqual(table)
})

test('one damaged view empties its own list only', () => {
  // Cuts off the view's own header and keeps 48 bytes of content. The new outer length is right,
  // but the second inner chunk declares 105 bytes of data and only 19 are left.
  const damaged = chunk(0x2000803b, [view().subarray(12, 60)])
  const table = readViewDisplayModesFromBuffer(
    archive([viewList(0x20008037, 2, [view(), damaged]), viewList(0x20008036, 1, [view()])]),
  )
  expect(table).toMatchObject({ valid: true, views: [] })
  expect(table.namedViews).toHaveLength(1)
})

// The cut at 200 bytes falls inside the view's attributes. The lengths of the enclosing chunks
// then reach past the end of the file, which spoils the whole table and not just one list.
test.each([
  ['an unknown version', archive([], '55')],
  ['an empty file', Buffer.alloc(0)],
  ['a truncated file', archive([viewList(0x20008037, 1, [view()])]).subarray(0, 200)],
])('%s gives a table that is not valid', async (_name, file) => {
  expect(readViewDisplayModesFromBuffer(file).valid).toBe(false)
  expect((await readViewDisplayModesFromBlob(new Blob([new Uint8Array(file)]))).valid).toBe(false)
})

test('an abort ends the reading of a file after the slice in progress', async () => {
  const abort = new AbortController()
  let slices = 0
  const file = new Blob([new Uint8Array(archive([]))])
  // Bound to the file, because the replacement below calls it as a plain function.
  const slice = file.slice.bind(file)
  // Aborts while the first slice is being asked for but still returns its data, so a second call
  // would show that the signal was not checked in between.
  file.slice = (start, end) => {
    slices++
    abort.abort()
    return slice(start, end)
  }
  await expect(readViewDisplayModesFromBlob(file, { signal: abort.signal })).rejects.toMatchObject({
    name: 'AbortError',
  })
  expect(slices).toBe(1)
})

// A known id wins over the old number: 2 alone means "shaded", yet GHOSTED with 2 is
// "transparent". An id that is not known gives null and does not fall back to the number.
test.each([
  [GHOSTED, 2, 'transparent', 'compatible'],
  ['00000000-0000-0000-0000-000000000000', 2, 'shaded', 'legacy'],
  ['11111111-0000-0000-0000-000000000000', 2, null, 'unsupported'],
  [null, null, null, 'missing'],
])('mode %s with old number %s is %s', (id, legacyMode, displayMode, inheritance) => {
  expect(classifyViewDisplayMode(id, legacyMode)).toMatchObject({ displayMode, inheritance })
})

describe.skipIf(!existsSync(practiceModels))('files made in practice', () => {
  test.each([
    ['bar_joints.3dm', 80, ['Shaded', 'Wireframe', 'Wireframe', 'Wireframe'], ['Rendered']],
    ['lamp_surfaces.3dm', 50, ['Technical', 'Wireframe', 'Wireframe', 'Wireframe'], []],
    ['site_blocks.3dm', 60, ['Rendered', 'Wireframe', 'Wireframe', 'Wireframe'], ['Technical', 'Rendered']],
  ])('%s', (name, archiveVersion, views, namedViews) => {
    const table = readViewDisplayModesFromBuffer(readFileSync(join(practiceModels, name)))
    expect(table.archiveVersion).toBe(archiveVersion)
    // Compares whole arrays, so the order of the views in the file counts as well.
    expect(table.views.map(({ rhinoMode }) => rhinoMode)).toEqual(views)
    expect(table.namedViews.map(({ rhinoMode }) => rhinoMode)).toEqual(namedViews)
  })
})
