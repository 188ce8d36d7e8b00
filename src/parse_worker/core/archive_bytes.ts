/**
 * The layout that all parts of a 3DM archive share. An archive is a row of chunks, each of which may hold a row of
 * chunks again:
 *
 *     typecode (4 bytes) | value (8 bytes, 4 in archives below version 50) | data (as many bytes as the value says)
 *
 * A chunk whose typecode has the top bit set is "short": the value is all it holds. Numbers are little-endian.
 */

/** Length of the text with the version, after which the first chunk stands. */
export const ARCHIVE_HEADER_LENGTH = 32

/** Typecode of the short chunk that ends a table or list. */
export const END_OF_TABLE = 0xffffffff

/** Typecodes from here on are those of short chunks. */
export const SHORT_CHUNK = 0x80000000

/** Typecode of the chunk that holds an object of any class. Those below stand in it. */
export const CLASS = 0x00027ffa
export const CLASS_ID = 0x0002fffb
export const CLASS_DATA = 0x0002fffc
/** What other programs keep with the object. */
export const USER_DATA = 0x00027ffd

export type ChunkValueSize = 4 | 8

export interface ArchiveChunk {
  typecode: number
  /** The chunk's header. */
  start: number
  short: boolean
  /** Length of the data; for a short chunk the value it holds. */
  value: number
  dataStart: number
  /** Behind the data, where the next chunk stands. */
  end: number
}

/**
 * The chunk at `position`, or null when it is damaged: its header or data would pass `limit`, or its value is no exact
 * number. Null also where bytes never came: a file that is filled in pieces has zeros there, or ones, and millions of them would
 * look like short chunks. Only the header has to be in `view`, whose first byte stands at `viewStart` of the archive.
 */
export function readChunk(
  view: DataView,
  position: number,
  limit: number,
  valueSize: ChunkValueSize = 8,
  viewStart = 0,
): ArchiveChunk | null {
  const dataStart = position + 4 + valueSize
  const offset = position - viewStart
  if (offset < 0 || dataStart > limit || offset + 4 + valueSize > view.byteLength) return null
  const typecode = view.getUint32(offset, true)
  const value =
    valueSize === 4
      ? view.getInt32(offset + 4, true)
      : view.getInt32(offset + 8, true) * 2 ** 32 + view.getUint32(offset + 4, true)
  const isBlank = typecode === 0 || (typecode === END_OF_TABLE && value === -1)
  if (isBlank || !Number.isSafeInteger(value)) return null
  if (typecode >= SHORT_CHUNK)
    return { typecode, start: position, short: true, value, dataStart, end: dataStart }
  const end = dataStart + value
  if (value < 0 || end > limit) return null
  return { typecode, start: position, short: false, value, dataStart, end }
}

/** The version that the archive's first 32 bytes name, or null when they don't belong to a readable 3DM archive. */
export function readArchiveVersion(header: Uint8Array): number | null {
  const text = String.fromCharCode(...header.subarray(0, ARCHIVE_HEADER_LENGTH)).replaceAll('\0', '')
  const version = Number(/^3D Geometry File Format\s+(\d+)\s*$/.exec(text)?.[1] ?? Number.NaN)
  const known = (version >= 2 && version <= 4) || (version >= 50 && version % 10 === 0)
  return header.length >= ARCHIVE_HEADER_LENGTH && known ? version : null
}

export function chunkValueSize(archiveVersion: number): ChunkValueSize {
  return archiveVersion < 50 ? 4 : 8
}
