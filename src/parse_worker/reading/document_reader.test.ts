/*
 * Checks which error readRhinoDocument gives for archives that don't open. The archives are built
 * byte by byte, and a stub stands in for the core: its fromByteArray returns null or throws, so
 * the text expected depends on the size, soundness and kind of the source.
 */
import { expect, test, vi } from 'vitest'
import { FileStandIn } from '../../../tests/support/decode.ts'
import type { ReadingCore } from './core_types.ts'
import { readRhinoDocument } from './document_reader.ts'

/**
 * Exactly the size from which the reader blames memory instead of damage; one byte less would
 * change the expected texts.
 */
const LARGE = 64 * 1048576

/** An archive without objects, as long as asked for; `end` false leaves its last chunk out. */
function archive({ size = LARGE, end = true, version = '70' } = {}): ArrayBuffer {
  const buffer = new ArrayBuffer(size)
  new Uint8Array(buffer).set(new TextEncoder().encode(`3D Geometry File Format ${version.padStart(8)}`))
  const view = new DataView(buffer)
  let position = 32
  // A header takes 12 bytes: the typecode, then a length of which only the low half is written,
  // the rest staying zero.
  const chunk = (typecode: number, length: number) => {
    view.setUint32(position, typecode, true)
    view.setUint32(position + 4, length, true)
    position += 12 + length
  }
  chunk(0x10000013, 12)
  view.setUint32(position - 12, 0xffffffff, true)
  // Leaves 32 bytes: 12 for this header and 20 for the closing chunk. With 1000 bytes the length
  // is 912 and the closing chunk starts at 980.
  chunk(0x10000016, size - position - 32)
  view.setUint32(position - 12, 0xffffffff, true)
  if (end) chunk(0x00007fff, 8)
  return buffer
}

const coreThatOpens = (fromByteArray: () => null) =>
  ({ File3dm: { fromByteArray } }) as unknown as ReadingCore
const noDocument = () => null
const noMemory = () => {
  throw new Error('null function or function signature mismatch')
}

/** The first half of a download that is filled from both ends. */
function halfFilled(): ArrayBuffer {
  const buffer = archive()
  // Spares the file header and the first table's typecode and length, but wipes that table's end
  // mark at 44 and the second table's header at 56.
  new Uint8Array(buffer).fill(0, 40, LARGE / 2)
  return buffer
}

test.each([
  ['a large complete archive', archive, noDocument, '内存分配失败'],
  ['a large complete archive, by an error of the core', archive, noMemory, '内存分配失败'],
  ['a large archive without its end', () => archive({ end: false }), noDocument, '文件已损坏或不完整'],
  ['a large archive with a hole', halfFilled, noDocument, '文件已损坏或不完整'],
  ['a small complete archive', () => archive({ size: 1000 }), noDocument, '文件已损坏或不完整'],
])('%s that cannot be opened', (_, make, fromByteArray, text) => {
  const buffer = make()
  expect(() => readRhinoDocument(coreThatOpens(fromByteArray), { buffer })).toThrow(text)
})

// Offset 36 holds the first table's length, 12, just enough for its end mark at 44.
test.each<[string, number, number]>([
  ['a table that ends too early', 36, 11],
  ['a table that runs past the end', 36, 5000],
  ['a table without its end mark', 44, 7],
])('%s is refused at once: the core would search all bytes for what follows', (_, at, value) => {
  const buffer = archive({ size: 1000 })
  new DataView(buffer).setUint32(at, value, true)
  const fromByteArray = vi.fn(noDocument)
  expect(() => readRhinoDocument(coreThatOpens(fromByteArray), { buffer })).toThrow('文件已损坏或不完整')
  expect(fromByteArray).not.toHaveBeenCalled()
})

// A file has no further way to be read, so the large one gets the text about the limit, not the
// allocation error that a buffer gets.
test.each([
  [1000, '文件已损坏或不完整'],
  [LARGE, '内存上限'],
])('what a complete archive of %i bytes is told to be when it cannot be opened', (size, text) => {
  const blob = new FileStandIn(new Uint8Array(archive({ size })))
  expect(() => readRhinoDocument(coreThatOpens(noDocument), { blob })).toThrow(text)
})

test('reading from a file takes a file', () => {
  expect(() => readRhinoDocument(coreThatOpens(noDocument), { blob: undefined })).toThrow(
    'Blob and worker FileReaderSync are required',
  )
})
