/*
 * Builds small archives byte by byte and checks which display modes and maximized flags
 * `readViewStates` finds in them. `chunk` frames data, `view` and `viewList` nest such frames, and
 * `statesOf` sets the lists into a whole archive and reads it. Files from practice confirm the
 * result where their folder exists.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { practiceModels } from '../../../tests/support/fixtures.ts'
import { bytesSource } from '../reading/byte_source.ts'
import { indexArchive } from './archive_index.ts'
import { readViewStates } from './view_display_modes.ts'

/** A chunk with its data, or a short one that holds a number. */
function chunk(typecode: number, content: Buffer[] | number): Buffer {
  const data = typeof content === 'number' ? Buffer.alloc(0) : Buffer.concat(content)
  // Four bytes for the typecode and eight for the length or number. That width has to suit the
  // version 70 in the header that `statesOf` writes.
  const header = Buffer.alloc(12)
  header.writeUInt32LE(typecode)
  header.writeBigInt64LE(BigInt(typeof content === 'number' ? content : data.length), 4)
  return Buffer.concat([header, data])
}

/**
 * Only the room for a checksum counts: `readViewStates` leaves out these four bytes and doesn't
 * compare them.
 */
const crc = Buffer.alloc(4)
const ghosted = '978b60ffd3818641831c41f7dc140881'

/** The last part of the data of a view's attributes is the id of its mode, in its archive byte order. */
function view({ version = 0x12, mode = ghosted, legacy = 0, maximized = 0 } = {}): Buffer {
  const attributes = Buffer.alloc(85 + 16)
  attributes[0] = version
  Buffer.from(mode, 'hex').copy(attributes, 85)
  const parts = [
    chunk(0x20008b3b, [Buffer.from([0x10, maximized, 0, 0, 0])]),
    chunk(0x20008c3b, [attributes, crc]),
  ]
  // The typecode has its highest bit set, and the value is the number itself, with no data behind
  // it.
  if (legacy) parts.push(chunk(0xa000093b, legacy))
  return chunk(0x2000803b, [...parts, crc])
}

function viewList(typecode: number, count: number, views: Buffer[]): Buffer {
  const countBytes = Buffer.alloc(4)
  countBytes.writeInt32LE(count)
  return chunk(typecode, [countBytes, ...views, crc])
}

const views = (...all: Buffer[]) => viewList(0x20008037, all.length, all)
const namedViews = (...all: Buffer[]) => viewList(0x20008036, all.length, all)

function statesIn(file: Uint8Array) {
  const source = bytesSource(file)
  return readViewStates(source, indexArchive(source)!)
}

function statesOf(...lists: Buffer[]) {
  const header = Buffer.from('3D Geometry File Format       70', 'latin1')
  const endOfTable = chunk(0xffffffff, 0)
  // The end mark closes each table; the reader takes it as the proper end of a range of chunks.
  const tables = [chunk(0x10000015, [...lists, endOfTable]), chunk(0x10000013, [endOfTable])]
  return statesIn(Buffer.concat([header, chunk(1, [Buffer.alloc(20)]), ...tables, chunk(0x7fff, [crc, crc])]))
}

test('the views of a file come with their display modes, and the one that filled the window', () => {
  const maximized = false
  expect(statesOf(namedViews(view()), views(view({ maximized: 1 }), view()))).toEqual({
    views: [
      { displayMode: 'transparent', maximized: true },
      { displayMode: 'transparent', maximized },
    ],
    namedViews: [{ displayMode: 'transparent', maximized }],
  })
})

// The old number is an index from 1 on: 2 is shaded, 3 is rendered. Version 0x11 has the minor
// version 1, and the id is read only from 2 on, so the ghosted id in those bytes is passed over.
test.each([
  ['the id goes before the old number', { legacy: 2 }, 'transparent'],
  ['without an id the old number counts', { mode: '', legacy: 2 }, 'shaded'],
  ['so it does in old records, which have no id', { version: 0x11, legacy: 3 }, 'rendered'],
  ['a mode that the user made is none of ours', { mode: '11'.repeat(16), legacy: 2 }, undefined],
  ['a view may have none', { mode: '' }, undefined],
])('%s', (_, given, displayMode) => {
  expect(statesOf(views(view(given))).views[0]!.displayMode).toBe(displayMode)
})

test('one damaged view empties its own list only: the others would stand in the wrong places', () => {
  // Of the view's data 48 bytes are left. The position chunk takes 17 of them, and the attributes
  // chunk behind it still claims 105, so the chunks no longer lead to the end. One state for a
  // count of two empties the list.
  const damaged = chunk(0x2000803b, [view().subarray(12, 60)])
  const states = statesOf(views(view(), damaged), namedViews(view()))
  expect([states.views.length, states.namedViews.length]).toEqual([0, 1])
})

describe.skipIf(!existsSync(practiceModels))('files made in practice', () => {
  test.each([
    ['bar_joints.3dm', 'shaded wireframe wireframe wireframe', 'rendered'],
    ['lamp_surfaces.3dm', 'shaded wireframe wireframe wireframe', ''],
    ['site_blocks.3dm', 'rendered wireframe wireframe wireframe', 'shaded rendered'],
  ])('%s', (name, ...expected) => {
    const states = statesIn(readFileSync(join(practiceModels, name)))
    const modes = [states.views, states.namedViews].map((list) =>
      list.map(({ displayMode }) => displayMode).join(' '),
    )
    expect(modes).toEqual(expected)
  })
})
