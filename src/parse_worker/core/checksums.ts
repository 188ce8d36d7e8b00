import { CLASS, CLASS_DATA, CLASS_ID, END_OF_TABLE, SHORT_CHUNK, USER_DATA } from './archive_bytes.ts'
import { END_OF_ARCHIVE, isTable, OBJECT_TABLE } from './archive_index.ts'
import { crc32 } from './crc32.ts'

/**
 * The reading core opens no archive with a wrong checksum, and from damaged counts it may read on for minutes. So what is
 * damaged is found before the core sees it.
 *
 * A chunk with a checksum ends with that of its own data: of all but the chunks that stand in it. Where these stand only
 * the object's class knows. They are found by having right checksums themselves.
 */

const CHECKSUM_FLAG = 0x8000
const HEADER = 12
const CHECKSUM = 4

/**
 * The classes from whose damaged counts the core may read on, by the first bytes of their ids. It soon finds out about damaged
 * meshes, which are most of many files.
 */
const RISKY_CLASSES = new Set([
  0xf06fc243, // solids
  0x60b5dbc5, // solids as the core writes them
  0x36f53175, // extrusions
  0xf09ba4d9, // subdivision surfaces
  0x4ed7d4db, // lines
  0x4ed7d4e6, // polylines
  0x4ed7d4e0, // joined curves
  0x5eaf1119, // free curves
  0xcf33be2a, // arcs
  0x0559733b, // hatches
  0xf9cfb638, // placed blocks
  0x57376349, // texts
  0xe550882b, // dimensions
])

/** Hold the user data of the attributes of an object and of a light. */
const ATTRIBUTES_USER_DATA = new Set([0x02000073, 0x02000062])

/** Where these are damaged, the core may search all bytes for them. */
const USER_DATA_HEADER = 0x0002fff9
const USER_DATA_CONTENT = 0x40008000

/** The user data that holds a part of the numbers of older dimension styles. */
const DIMENSION_STYLE_PART = 0x513fde53

/** The short chunk at the end of each object of a class. */
const CLASS_END = 0x80027fff
const ID_LENGTH = 16

/** Chunks in a class's own data stand in no more others than this. */
const DEEPEST = 12

/** Of an archive of version 50 or later: whether the chunks between `start` and `end` are whole, as far as one can tell. */
export type ChecksumTest = (start: number, end: number) => boolean

/**
 * What is tested: of objects those of the classes above; all that any program writes alike; or also what the core may pass
 * over. Tables other than the objects are for the latter two.
 */
export type TestedShare = 'risky objects' | 'known layouts' | 'everything'

export function createChecksumTest(bytes: Uint8Array, tested: TestedShare = 'risky objects'): ChecksumTest {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)

  /** Where the chunk at `start` ends; -1 when that is not before `limit`. */
  function endOf(start: number, limit: number): number {
    const end = start + HEADER + view.getUint32(start + 4, true)
    return end <= limit && view.getUint32(start + 8, true) === 0 ? end : -1
  }

  function areSound(start: number, end: number, depth = 0): boolean {
    let position = start
    while (position + HEADER <= end) {
      const typecode = view.getUint32(position, true)
      const next = typecode >= SHORT_CHUNK ? position + HEADER : endOf(position, end)
      if (next < 0 || !(typecode >= SHORT_CHUNK || isSound(typecode, position + HEADER, next, depth)))
        return false
      if (typecode === END_OF_ARCHIVE) return true
      position = next
    }
    return position === end
  }

  function isSound(typecode: number, start: number, end: number, depth: number): boolean {
    if (typecode & CHECKSUM_FLAG) return hasChecksum(start, end, depth)
    if (isTable(typecode)) {
      if (typecode !== OBJECT_TABLE) return true
      const endMark = end - HEADER
      return endMark >= start && view.getUint32(endMark, true) === END_OF_TABLE && areSound(start, end, depth)
    }
    const isRisky = tested !== 'risky objects' || RISKY_CLASSES.has(classOf(start))
    if (typecode === CLASS) return isObject(start, end) && (!isRisky || areSound(start, end, depth))
    if (tested === 'risky objects') return true
    if (typecode === USER_DATA) return isUserData(start, end, depth)
    // What other programs put there need not have this layout, and the core passes over it.
    return tested === 'known layouts' || (ATTRIBUTES_USER_DATA.has(typecode) && areSound(start, end, depth))
  }

  /** A version, then a chunk that says whose it is, then what other programs may lay out as they like. */
  function isUserData(start: number, end: number, depth: number): boolean {
    const header = start + 1
    if (tested === 'everything' || classOf(header) === DIMENSION_STYLE_PART)
      return areSound(header, end, depth)
    if (readNumber(header) !== USER_DATA_HEADER) return true
    const content = endOf(header, end)
    if (content < 0 || !areSound(header, content, depth)) return false
    return readNumber(content) !== USER_DATA_CONTENT || endOf(content, end) > 0
  }

  const readNumber = (position: number) => (position + 4 <= bytes.length ? view.getUint32(position, true) : 0)

  /** Its id stands in the first chunk of an object. */
  const classOf = (start: number) => readNumber(start + HEADER)

  /** An id, then data and an end, maybe with user data in between. Of no object there is only an id of zeros. */
  function isObject(start: number, end: number): boolean {
    const idEnd = start + HEADER + ID_LENGTH
    if (readNumber(start) !== CLASS_ID || idEnd + CHECKSUM > end) return false
    if (classOf(start) === 0) return true
    if (crc32(bytes, start + HEADER, idEnd) !== readNumber(idEnd)) return false
    let position = idEnd + CHECKSUM
    if (readNumber(position) !== CLASS_DATA) return false
    while (position > 0 && position + HEADER < end) position = endOf(position, end)
    return position + HEADER === end && readNumber(position) === CLASS_END
  }

  function hasChecksum(start: number, end: number, depth: number): boolean {
    const dataEnd = end - CHECKSUM
    if (dataEnd < start) return false
    const checksum = view.getUint32(dataEnd, true)
    // Nothing but chunks, or none at all; else there are both.
    if (checksum === 0 && areSound(start, dataEnd, depth)) return true
    if (crc32(bytes, start, dataEnd) === checksum) return true
    if (depth === DEEPEST) return false

    let own = 0
    let ownStart = start
    for (let position = start; position + HEADER <= dataEnd; ) {
      // Lengths end with four zeros: here none does, nor at the next three places.
      if (bytes[position + HEADER - 1] !== 0) {
        position += 4
        continue
      }
      const typecode = mayBeChunk(position) ? view.getUint32(position, true) : 0
      const next = typecode > 0 ? endOf(position, dataEnd) : -1
      if (next > 0 && isSound(typecode, position + HEADER, next, depth + 1)) {
        own = crc32(bytes, ownStart, position, own)
        ownStart = next
        position = next
      } else {
        position++
      }
    }
    return crc32(bytes, ownStart, dataEnd, own) === checksum
  }

  /** Classes use chunks with a checksum, whose typecodes begin with 2 or 4, and objects of other classes. */
  function mayBeChunk(position: number): boolean {
    if (bytes[position + 2] !== (bytes[position + 3] === 0 ? 2 : 0)) return false
    const second = bytes[position + 1]!
    if (second < 0x80) return second === 0x7f && bytes[position] === 0xfa && bytes[position + 3] === 0
    return bytes[position + 3] === 0x40 || bytes[position + 3] === 0x20
  }

  return areSound
}
