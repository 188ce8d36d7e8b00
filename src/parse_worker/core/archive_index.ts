import {
  ARCHIVE_HEADER_LENGTH,
  type ArchiveChunk,
  type ChunkValueSize,
  chunkValueSize,
  END_OF_TABLE,
  readArchiveVersion,
  readChunk,
} from './archive_bytes.ts'

/** The bytes of a document. */
export interface ByteSource {
  readonly size: number
  /** Fills `target` with the bytes from `position` on. */
  copy(position: number, target: Uint8Array): void
}

/** A table of an archive, or a record of a table. */
export type ArchivePart = Pick<ArchiveChunk, 'typecode' | 'start' | 'dataStart' | 'end'>

export interface ArchiveIndex {
  version: number
  /** The top-level chunks, nearly all of them tables, without the end mark. */
  tables: ArchivePart[]
  /** Those of the objects. */
  records: ArchivePart[]
  /** There were others, and nobody can tell how many. */
  hasLostRecords: boolean
  /** Lights stand in a table of their own. */
  lightCount: number
}

export const LIGHT_TABLE = 0x10000012
export const OBJECT_TABLE = 0x10000013
export const SETTINGS_TABLE = 0x10000015
export const HISTORY_TABLE = 0x10000026
export const END_OF_ARCHIVE = 0x00007fff
const OBJECT_RECORD = 0x20008070

export const isTable = (typecode: number) => typecode >= 0x10000010 && typecode < 0x10000030
const isRecord = (typecode: number) => (typecode & 0x7fff0000) === 0x20000000

/** Finds the tables and the objects of an archive; null when there are none, when it is cut off among them, or is no 3DM archive. */
export function indexArchive(source: ByteSource): ArchiveIndex | null {
  const header = new Uint8Array(ARCHIVE_HEADER_LENGTH)
  if (source.size < header.length) return null
  source.copy(0, header)
  const version = readArchiveVersion(header)
  if (version === null) return null

  const valueSize = chunkValueSize(version)
  const { parts: tables, isWhole } = findTables(source, valueSize)
  const objectTable = tables.find(({ typecode }) => typecode === OBJECT_TABLE)
  // Of half a download nobody wants half a façade: it has to be fetched again.
  const isCutOff = !isWhole && tables.at(-1) === objectTable
  if (!objectTable || isCutOff) return null
  const objects = findRecords(source, objectTable, valueSize, OBJECT_RECORD)
  const hasLostRecords = !isWhole || !objects.isWhole
  if (hasLostRecords && objects.parts.length === 0) return null
  const lightTable = tables.find(({ typecode }) => typecode === LIGHT_TABLE)
  const lightCount = lightTable ? findRecords(source, lightTable, valueSize).parts.length : 0
  return { version, tables, records: objects.parts, hasLostRecords, lightCount }
}

/** Chunks behind each other. */
interface Row {
  parts: ArchivePart[]
  /** One leads to the next up to the end mark. */
  isWhole: boolean
}

function findTables(source: ByteSource, valueSize: ChunkValueSize): Row {
  const start = ARCHIVE_HEADER_LENGTH
  const row = walkRow(source, start, source.size, valueSize, END_OF_ARCHIVE)
  if (row.isWhole) return row
  /** Any four bytes may look like a typecode by chance, eight hardly. */
  const isTableAt = (position: number) => {
    if (!isTable(readTypecode(source, position))) return false
    const first = readTypecode(source, position + 4 + valueSize)
    return first === END_OF_TABLE || isRecord(first)
  }
  const isPart = (position: number) => position === start || isTableAt(position)
  return { parts: searchRow(source, start, source.size, valueSize, END_OF_ARCHIVE, isPart), isWhole: false }
}

/** Where one doesn't lead to the next, others are searched for, of this `type` when it is given. */
export function findRecords(
  source: ByteSource,
  { dataStart, end }: ArchivePart,
  valueSize: ChunkValueSize,
  type?: number,
): Row {
  const row = walkRow(source, dataStart, end, valueSize, END_OF_TABLE)
  // A damaged length leads to any bytes, and by chance from there to the end.
  if (row.isWhole && (type === undefined || row.parts.every(({ typecode }) => typecode === type))) return row
  const isPart = (position: number) => {
    const typecode = readTypecode(source, position)
    return type === undefined ? isRecord(typecode) : typecode === type
  }
  return { parts: searchRow(source, dataStart, end, valueSize, END_OF_TABLE, isPart), isWhole: false }
}

function walkRow(
  source: ByteSource,
  start: number,
  limit: number,
  valueSize: ChunkValueSize,
  endMark: number,
): Row {
  const parts: ArchivePart[] = []
  const isWhole = walkChunks(source, start, limit, valueSize, endMark, (chunk) => parts.push(chunk))
  if (isWhole) parts.pop()
  return { parts, isWhole }
}

/** Where a length is wrong or bytes are missing, a part goes on up to the next one that can be found. */
function searchRow(
  source: ByteSource,
  start: number,
  limit: number,
  valueSize: ChunkValueSize,
  endMark: number,
  isPart: (position: number) => boolean,
): ArchivePart[] {
  const parts: ArchivePart[] = []
  const header = new Uint8Array(4 + valueSize)
  const view = new DataView(header.buffer)
  for (let position = start; position + header.length <= limit; ) {
    source.copy(position, header)
    const typecode = view.getUint32(0, true)
    const chunk = readChunk(view, position, limit, valueSize, position)
    if (chunk?.typecode === endMark) break
    const end = chunk?.end ?? limit
    const leadsOn = isPart(end) || readTypecode(source, end) === endMark
    const next = leadsOn ? end : search(source, position + 4, limit, isPart)
    if (isPart(position)) {
      // The length of a table can be written anew, that of a record hardly; what follows it may be a hole of any size.
      const partEnd = isTable(typecode) ? next : Math.min(end, next)
      parts.push({ typecode, start: position, dataStart: position + header.length, end: partEnd })
    }
    position = next
  }
  return parts
}

function readTypecode(source: ByteSource, position: number): number {
  if (position + 4 > source.size) return 0
  const bytes = new Uint8Array(4)
  source.copy(position, bytes)
  return new DataView(bytes.buffer).getUint32(0, true)
}

const SEARCHED_BYTES = 65536

/** The first such place from `start` on, or `limit`. */
function search(
  source: ByteSource,
  start: number,
  limit: number,
  isPart: (position: number) => boolean,
): number {
  const memory = new Uint8Array(SEARCHED_BYTES)
  for (let from = start; from + 4 <= limit; from += SEARCHED_BYTES - 3) {
    const bytes = memory.subarray(0, Math.min(SEARCHED_BYTES, limit - from))
    source.copy(from, bytes)
    for (let at = 3; at < bytes.length; at++) {
      // The typecodes of tables begin with 0x1000, those of records with 0x2000.
      const first = bytes[at]
      if ((first === 0x10 || first === 0x20) && bytes[at - 1] === 0 && isPart(from + at - 3))
        return from + at - 3
    }
  }
  return limit
}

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
    (chunk) => isTable(chunk.typecode) && tables.push(chunk),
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
