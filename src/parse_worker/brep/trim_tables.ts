/*
 * Reads the 2D curves, trims and loops of a Brep out of its encoded bytes. `findTables` walks the
 * chunks to the class data and its tables, and three readers turn those into curve positions, trim
 * records and loops grouped by face. Loops refer to trims by index, so the trims have to be read
 * before them. Curves stay encoded until the returned `curve` is called with the index that a trim
 * holds.
 */
import { type ArchiveChunk, readChunk } from '../core/archive_bytes.ts'
import { base64ToBytes, bytesToBase64 } from '../core/base64.ts'
import { release } from '../reading/core_adapter.ts'
import type { CoreBrep, CoreCurve, EncodedObject, ReadingCore } from '../reading/core_types.ts'
import type { BrepTrimTables, TrimLoopRecord, TrimRecord } from './face_tools.ts'

/**
 * The core has no member for a trim's 2D curve, but an encoded Brep holds them all. Its archive is one root chunk; the
 * class data inside is a version byte and eight tables, each a chunk of its own:
 *
 *     version | item count | items | CRC-32
 *
 * The tables needed here are the 2D curves, the trims and the loops.
 */

const CLASS_DATA = 0x0002fffc
const CLASS_DATA_VERSION = 0x33
const TABLE = 0x40008000
const TABLE_COUNT = 8
const CRC_SIZE = 4
const TRIM_SIZE = 132

export function readBrepRenderTrims(brep: CoreBrep, core: ReadingCore): BrepTrimTables {
  const encoded = brep.encode()
  if (encoded.archive3dm !== 60) throw new Error('Unsupported Brep archive')
  const bytes = base64ToBytes(encoded.data)
  if (!bytes) throw new Error('Invalid Brep chunk')
  // The view spans the whole buffer. Positions found through it fit `bytes` only if `bytes` begins
  // at the buffer's first byte.
  const archive = new DataView(bytes.buffer)

  const [curveTable, , , , , trimTable, loopTable] = findTables(archive)
  const curves = readCurves(archive, curveTable!)
  const trims = readTrims(archive, trimTable!)
  const faces = readLoops(archive, loopTable!, trims)
  // Each call decodes a new curve, which the caller has to release, as `sampleLoop` does with
  // `using`. An index out of range and an entry without a curve fail alike.
  const curve = (index: number) => {
    const chunk = curves[index]
    if (!chunk) throw new Error('Missing trim curve')
    return decodeCurve(core, encoded, bytes.subarray(chunk.start, chunk.end))
  }
  return { faces, curve }
}

function chunkAt(archive: DataView, position: number, limit = archive.byteLength): ArchiveChunk {
  const chunk = readChunk(archive, position, limit)
  // The value of a short chunk is no length, so nothing could be read behind its header.
  if (!chunk || chunk.short) throw new Error('Invalid Brep chunk')
  return chunk
}

function findTables(archive: DataView): ArchiveChunk[] {
  const root = chunkAt(archive, 0)
  let data = chunkAt(archive, root.dataStart)
  // Stops at the end of the root chunk; the check below then rejects the last chunk visited if it
  // isn't the class data.
  while (data.typecode !== CLASS_DATA && data.end < root.end) data = chunkAt(archive, data.end)
  if (data.typecode !== CLASS_DATA || versionOf(archive, data) !== CLASS_DATA_VERSION)
    throw new Error('Unsupported Brep layout')

  const tables: ArchiveChunk[] = []
  let position = data.dataStart + 1
  while (tables.length < TABLE_COUNT) {
    const table = chunkAt(archive, position)
    // Only the upper four bits of the version count: 0x10 to 0x1f pass, 0x20 gives 2 and fails. An
    // empty table gives 0 and fails too.
    if (table.typecode !== TABLE || versionOf(archive, table) >> 4 !== 1)
      throw new Error('Invalid Brep table')
    tables.push(table)
    position = table.end
  }
  return tables
}

/** 0, which is no version, when the chunk is empty. */
function versionOf(archive: DataView, { dataStart, end }: ArchiveChunk): number {
  return dataStart < end ? archive.getUint8(dataStart) : 0
}

function itemsOf(archive: DataView, { dataStart, value: length, end }: ArchiveChunk) {
  // Version byte and count take 5 bytes. An item takes at least 4, so a length of 40 admits no
  // count above 10, and a damaged count can't ask for a huge array. This bound is coarse; the
  // readers still compare their items with `end`, which leaves out the CRC.
  const count = length < 5 ? -1 : archive.getInt32(dataStart + 1, true)
  if (count < 0 || count > length / 4) throw new Error('Invalid Brep count')
  return { count, start: dataStart + 5, end: end - CRC_SIZE }
}

/** Where each 2D curve stands in the archive; null for an entry without one. */
function readCurves(archive: DataView, table: ArchiveChunk): (ArchiveChunk | null)[] {
  const { count, start, end } = itemsOf(archive, table)
  const curves: (ArchiveChunk | null)[] = []
  let position = start
  for (let index = 0; index < count; index++) {
    const presence = position + 4 <= end ? archive.getInt32(position, true) : -1
    if (presence !== 0 && presence !== 1) throw new Error('Invalid trim curve')
    const curve = presence === 1 ? chunkAt(archive, position + 4) : null
    // Null is kept as an entry, because trims refer to curves by their place in this list.
    curves.push(curve)
    position = curve?.end ?? position + 4
  }
  return curves
}

function readTrims(archive: DataView, table: ArchiveChunk): TrimRecord[] {
  const { count, start, end } = itemsOf(archive, table)
  return Array.from({ length: count }, (_, index) => {
    const at = start + index * TRIM_SIZE
    // Records have a fixed size, so number 2 begins 264 bytes behind the first. Each repeats its
    // own index, which reveals a record that isn't where it is expected.
    if (at + TRIM_SIZE > end || archive.getInt32(at, true) !== index) throw new Error('Invalid trim record')
    return {
      curve: archive.getInt32(at + 4, true),
      from: archive.getFloat64(at + 8, true),
      to: archive.getFloat64(at + 16, true),
      reversed: archive.getUint8(at + 84) === 1,
    }
  })
}

/** A loop: number | trim count | trims | type | face. */
function readLoops(
  archive: DataView,
  table: ArchiveChunk,
  trims: TrimRecord[],
): Map<number, TrimLoopRecord[]> {
  const { count, start, end } = itemsOf(archive, table)
  const faces = new Map<number, TrimLoopRecord[]>()
  let at = start
  for (let index = 0; index < count; index++) {
    const trimCount = at + 8 <= end ? archive.getInt32(at + 4, true) : -1
    // Four numbers beside the trims make 16 bytes. With 4 trims a loop takes 32: the trims begin
    // at 8, the type stands at 24 and the face at 28. The length is checked before the trims are
    // read.
    const next = at + 16 + trimCount * 4
    if (trimCount < 0 || next > end) throw new Error('Invalid loop')
    const indices = Array.from({ length: trimCount }, (_, trim) => archive.getInt32(at + 8 + trim * 4, true))
    // An index without a trim leaves undefined in the list; `sampleLoop` throws when it comes to
    // it.
    const loop = { type: archive.getInt32(next - 8, true), trims: indices.map((trim) => trims[trim]) }
    const face = archive.getInt32(next - 4, true)
    const loops = faces.get(face)
    if (loops) loops.push(loop)
    else faces.set(face, [loop])
    at = next
  }
  return faces
}

function decodeCurve(core: ReadingCore, encodedBrep: EncodedObject, archive: Uint8Array): CoreCurve {
  // The curve's chunk takes the place of the Brep's data, while the other members, such as the
  // archive version, stay as they were encoded.
  const curve = core.CommonObject.decode({ ...encodedBrep, data: bytesToBase64(archive) }) as CoreCurve | null
  if (curve?.dimension === 2) return curve
  // Nobody else gets hold of a rejected curve, so it is released before the error.
  release(curve)
  throw new Error('Invalid UV curve')
}
