import {
  ARCHIVE_HEADER_LENGTH,
  type ArchiveChunk,
  type ChunkValueSize,
  chunkValueSize,
  END_OF_TABLE,
  readArchiveVersion,
  readChunk,
} from '../../base/model/archive_bytes.ts'

/**
 * Cuts a 3DM archive into small archives that the reading core can open one after another, so that a large file needs
 * the memory of a small one:
 *
 *     archive:  header | tables | objects …………………………… | tables | end
 *     metadata: header | tables | (none)                  | tables | end
 *     window:   header | tables | some of the objects     | tables | end
 *
 * Windows keep the tables because objects refer to layers, materials and styles by position.
 */

/** The bytes of a document. */
export interface ByteSource {
  readonly size: number
  /** Fills `target` with the bytes from `position` on. */
  copy(position: number, target: Uint8Array): void
}

const LIGHT_TABLE = 0x10000012
const OBJECT_TABLE = 0x10000013
const OBJECT_RECORD = 0x20008070
const END_OF_ARCHIVE = 0x00007fff

/** Of no use to objects, and possibly large. The core takes an archive without these tables for a damaged one. */
const EMPTY_IN_WINDOWS = new Set([
  LIGHT_TABLE, // which the metadata document already has
  0x10000016, // bitmaps
  0x10000026, // history
])
const USER_TABLE = 0x10000017

/** Below this version lengths are 4 bytes wide and records are laid out differently. */
const FIRST_SLICEABLE_VERSION = 50

const MEBIBYTE = 1048576
const WINDOW_BYTES = 8 * MEBIBYTE
/** The fewer objects the core has at once, the nearer its memory is to the processor. */
const WINDOW_RECORDS = 1024
/** After some 1,700 documents the core gives up. */
const MOST_WINDOWS = 1000

export interface ArchiveIndex {
  version: number
  /** The top-level chunks from the first table to the end mark. */
  chunks: ArchiveChunk[]
  /** Where each object record starts, and behind them where the last one ends. */
  recordBounds: number[]
  /** Behind the last bound there are others that nobody can find. */
  hasLostRecords: boolean
  /** Lights stand in a table of their own. */
  lightCount: number
}

/** Finds the tables and the objects of an archive; null when its tables are damaged, cut off or not those of a 3DM archive. */
export function indexArchive(source: ByteSource): ArchiveIndex | null {
  const header = new Uint8Array(ARCHIVE_HEADER_LENGTH)
  if (source.size < header.length) return null
  source.copy(0, header)
  const version = readArchiveVersion(header)
  if (version === null) return null

  const valueSize = chunkValueSize(version)
  const chunks: ArchiveChunk[] = []
  const complete = walkChunks(
    source,
    ARCHIVE_HEADER_LENGTH,
    source.size,
    valueSize,
    END_OF_ARCHIVE,
    (chunk) => chunks.push(chunk),
  )
  /** The records of a table and behind them its end mark, as far as one leads to the next. */
  const recordsOf = (table: number) => {
    const records: ArchiveChunk[] = []
    const isWhole = chunks.some(
      ({ typecode, dataStart, end }) =>
        typecode === table &&
        walkChunks(source, dataStart, end, valueSize, END_OF_TABLE, (record) => records.push(record)),
    )
    return { records, isWhole }
  }
  const { records, isWhole } = recordsOf(OBJECT_TABLE)
  // A damaged record leads to no other, but to any bytes.
  const stray = isWhole ? -1 : records.findIndex(({ typecode }) => typecode !== OBJECT_RECORD)
  const recordBounds = records.slice(0, stray < 0 ? records.length : stray).map(({ start }) => start)
  if (!complete || recordBounds.length === 0) return null
  const lights = recordsOf(LIGHT_TABLE)
  const lightCount = lights.isWhole ? lights.records.length - 1 : 0
  return { version, chunks, recordBounds, hasLostRecords: !isWhole, lightCount }
}

const isTable = ({ typecode }: ArchiveChunk) => typecode >>> 8 === 0x100000

/** Whether one table leads to the next up to the end, and one record to the next in each. The oldest archives have no tables. */
export function hasSoundTables(source: ByteSource): boolean {
  const header = new Uint8Array(Math.min(source.size, ARCHIVE_HEADER_LENGTH))
  source.copy(0, header)
  const version = readArchiveVersion(header)
  if (version === null || version < 2) return true
  const valueSize = chunkValueSize(version)
  const tables: ArchiveChunk[] = []
  const leadsToEnd = walkChunks(
    source,
    ARCHIVE_HEADER_LENGTH,
    source.size,
    valueSize,
    END_OF_ARCHIVE,
    (chunk) => isTable(chunk) && tables.push(chunk),
  )
  return (
    leadsToEnd &&
    tables.every(({ dataStart, end }) =>
      walkChunks(source, dataStart, end, valueSize, END_OF_TABLE, () => {}),
    )
  )
}

/** Visits the chunks from `start` up to and with the one that ends them; false when that one can't be reached. */
export function walkChunks(
  source: ByteSource,
  start: number,
  limit: number,
  valueSize: ChunkValueSize,
  lastTypecode: number,
  visit: (chunk: ArchiveChunk) => unknown,
): boolean {
  const header = new Uint8Array(4 + valueSize)
  const view = new DataView(header.buffer)
  for (let position = start; position + header.length <= limit; ) {
    source.copy(position, header)
    const chunk = readChunk(view, position, limit, valueSize, position)
    if (!chunk) return false
    visit(chunk)
    if (chunk.typecode === lastTypecode) return true
    position = chunk.end
  }
  return false
}

export interface ArchiveSlicer {
  recordCount: number
  /** The document without its objects. */
  metadata(): Uint8Array
  /** The objects in their order, some at a time. Each window is gone when the next one is asked for. */
  windows(): Iterable<ArchiveWindow>
}

interface ArchiveWindow {
  archive: Uint8Array
  recordCount: number
}

/** Null for archives too old to be cut. */
export function createArchiveSlicer(source: ByteSource, index: ArchiveIndex): ArchiveSlicer | null {
  const { version, chunks, recordBounds } = index
  if (version < FIRST_SLICEABLE_VERSION) return null
  const recordCount = recordBounds.length - 1

  return {
    recordCount,
    metadata: () => cutArchive(source, chunks, 0, 0),
    *windows() {
      const tables = chunks
        .filter((chunk) => chunk.typecode !== USER_TABLE)
        .map((chunk) => (EMPTY_IN_WINDOWS.has(chunk.typecode) ? { ...chunk, end: chunk.start } : chunk))
      // New memory for every window would take longer than filling it. Most windows differ by a few bytes.
      let memory = new Uint8Array(0)
      const reserve = (size: number) => {
        if (memory.length < size) memory = new Uint8Array(size + MEBIBYTE)
        return memory.subarray(0, size)
      }
      const recordsPerWindow = Math.max(WINDOW_RECORDS, Math.ceil(recordCount / MOST_WINDOWS))
      for (let first = 0; first < recordCount; ) {
        let next = first + 1
        while (
          next < recordCount &&
          next - first < recordsPerWindow &&
          recordBounds[next + 1]! - recordBounds[first]! <= WINDOW_BYTES
        ) {
          next++
        }
        const archive = cutArchive(source, tables, recordBounds[first]!, recordBounds[next]!, reserve)
        yield { archive, recordCount: next - first }
        first = next
      }
    },
  }
}

const CHUNK_HEADER = 12

/** An archive of these chunks, with the object records between `from` and `to`. A chunk of no length becomes empty. */
function cutArchive(
  source: ByteSource,
  chunks: ArchiveChunk[],
  from: number,
  to: number,
  reserve = (size: number): Uint8Array => new Uint8Array(size),
): Uint8Array {
  const emptyTable = 2 * CHUNK_HEADER
  const lengthOf = (chunk: ArchiveChunk) => {
    if (chunk.typecode === OBJECT_TABLE) return emptyTable + to - from
    return chunk.end - chunk.start || emptyTable
  }
  const size = chunks.reduce((total, chunk) => total + lengthOf(chunk), ARCHIVE_HEADER_LENGTH)
  const archive = reserve(size)
  const view = new DataView(archive.buffer)
  source.copy(0, archive.subarray(0, ARCHIVE_HEADER_LENGTH))

  let position = ARCHIVE_HEADER_LENGTH
  for (const chunk of chunks) {
    const end = position + lengthOf(chunk)
    if (chunk.typecode === OBJECT_TABLE || chunk.end === chunk.start) {
      view.setUint32(position, chunk.typecode, true)
      writeLength(view, position + 4, end - position - CHUNK_HEADER)
      source.copy(from, archive.subarray(position + CHUNK_HEADER, end - CHUNK_HEADER))
      view.setUint32(end - CHUNK_HEADER, END_OF_TABLE, true)
      writeLength(view, end - CHUNK_HEADER + 4, 0)
    } else {
      source.copy(chunk.start, archive.subarray(position, end))
    }
    position = end
  }
  // The end mark holds the size of the file.
  writeLength(view, size - 8, size)
  return archive
}

function writeLength(view: DataView, position: number, length: number): void {
  view.setUint32(position, length % 2 ** 32, true)
  view.setUint32(position + 4, Math.floor(length / 2 ** 32), true)
}
