import { ARCHIVE_HEADER_LENGTH, CLASS, chunkValueSize, END_OF_TABLE } from './archive_bytes.ts'
import {
  type ArchiveIndex,
  type ArchivePart,
  type ByteSource,
  END_OF_ARCHIVE,
  findRecords,
  HISTORY_TABLE,
  isTable,
  LIGHT_TABLE,
  OBJECT_TABLE,
  SETTINGS_TABLE,
} from './archive_index.ts'
import { createChecksumTest, type TestedShare } from './checksums.ts'

/**
 * Cuts a 3DM archive into small archives that the reading core can open one after another, so that a large file needs
 * the memory of a small one:
 *
 *     archive:  header | tables | objects …………………………… | tables | end
 *     metadata: header | tables | (none)                  | tables | end
 *     window:   header | tables | some of the objects     | tables | end
 *
 * Windows keep the tables because objects refer to layers, materials and styles by position. Damaged records are left out:
 * for one of them the core would refuse them all. For several readers at once the archive is first cut into shares, which are
 * archives as the whole one, with a part of the objects.
 */

const BITMAP_TABLE = 0x10000016
const USER_TABLE = 0x10000017
const DIMENSION_STYLE_TABLE = 0x10000020
const BLOCK_DEFINITION_TABLE = 0x10000021
const COMMENT = 0x00000001
const UNITS_RECORD = 0x20008031

/**
 * What the records of each table are, which hold an object of a class; those of the settings differ. The core reads a table
 * no further than to a record of another type.
 */
const RECORD_TYPES = new Map([
  [0x10000010, 0x20008040], // materials
  [0x10000011, 0x20008050], // layers
  [LIGHT_TABLE, 0x20008060],
  [BITMAP_TABLE, 0x20008090],
  [0x10000018, 0x20008073], // groups
  [0x10000019, 0x20008074], // fonts
  [DIMENSION_STYLE_TABLE, 0x20008075],
  [BLOCK_DEFINITION_TABLE, 0x20008076],
  [0x10000022, 0x20008077], // hatch patterns
  [0x10000023, 0x20008078], // linetypes
  [HISTORY_TABLE, 0x2000807b],
])

/** The records of other tables are found by their position. */
const FOUND_BY_ID = new Set([LIGHT_TABLE, BLOCK_DEFINITION_TABLE, BITMAP_TABLE])

/** Of no use to objects, and possibly large. The core takes an archive without these tables for a damaged one. */
const EMPTY_IN_WINDOWS = new Set([
  LIGHT_TABLE, // which the metadata document already has
  BITMAP_TABLE,
  HISTORY_TABLE,
])

/** Below this version lengths are 4 bytes wide and records are laid out differently. */
const FIRST_SLICEABLE_VERSION = 50

const MEBIBYTE = 1048576
const WINDOW_BYTES = 8 * MEBIBYTE
/** The fewer objects the core has at once, the nearer its memory is to the processor. */
const WINDOW_RECORDS = 1024
/** The page has nothing to do until the first ones come. */
const FIRST_WINDOW_RECORDS = 256
/** After some 1,700 documents the core gives up. */
const MOST_WINDOWS = 1000

export interface ArchiveSlicer {
  /** The document without its objects. */
  metadata(): Uint8Array
  /**
   * Leaves out what is damaged of the tables, also of those in windows; `strictly`, also what may be. They are unusable when
   * numbers would be wrong without it.
   */
  repairTables(strictly: boolean): 'sound' | 'repaired' | 'unusable'
  /** The objects in their order, some at a time. */
  groups(): (readonly ArchivePart[])[]
  share(records: readonly ArchivePart[]): ArrayBuffer
  /** Those of these objects that are sound. It is gone when the next window is asked for. */
  window(
    records: readonly ArchivePart[],
    strictly: boolean,
  ): { archive: Uint8Array; records: readonly ArchivePart[] }
}

/** Null for archives too old to be cut. */
export function createArchiveSlicer(source: ByteSource, index: ArchiveIndex): ArchiveSlicer | null {
  const { version, records } = index
  if (version < FIRST_SLICEABLE_VERSION) return null
  const valueSize = chunkValueSize(version)
  let { tables } = index
  /** What is left of the damaged tables. */
  const remains = new Map<ArchivePart, readonly ArchivePart[]>()
  // It stands behind the objects, where many archives are cut off, and the core insists on it.
  if (index.hasLostRecords && !tables.some(({ typecode }) => typecode === HISTORY_TABLE)) {
    const history = { typecode: HISTORY_TABLE, start: 0, dataStart: 0, end: 0 }
    tables = [...tables, history]
    remains.set(history, [])
  }

  // New memory for every window would take longer than filling it. Most windows differ by a few bytes.
  let memory = new Uint8Array(0)
  const reserve = (size: number) => {
    if (memory.length < size) memory = new Uint8Array(size + MEBIBYTE)
    return memory.subarray(0, size)
  }

  /** The records of a table that can be used; null when numbers would be wrong without the others. */
  function findUsable(
    table: ArchivePart,
    tested: TestedShare,
  ): { rest: readonly ArchivePart[]; isSound: boolean } | null {
    const { typecode, start, end } = table
    const bytes = new Uint8Array(end - start)
    source.copy(start, bytes)
    const test = createChecksumTest(bytes, tested)
    const recordType = RECORD_TYPES.get(typecode)
    const view = new DataView(bytes.buffer)
    const isRecordSound = (record: ArchivePart) =>
      test(record.start - start, record.end - start) &&
      (record.typecode !== recordType || view.getUint32(record.dataStart - start, true) === CLASS)
    const { parts, isWhole } = findRecords(source, table, valueSize, recordType)
    const rest = parts.filter(isRecordSound)
    // Damage in several places would hardly leave all lengths right: it is a layout that nobody here knows. The core has the last word.
    const isInDoubt = tested !== 'everything' && parts.length - rest.length > 1
    if (isWhole && (isInDoubt || rest.length === parts.length)) return { rest: parts, isSound: true }
    if (typecode === SETTINGS_TABLE && !rest.some((record) => record.typecode === UNITS_RECORD)) return null
    if (typecode === SETTINGS_TABLE || FOUND_BY_ID.has(typecode)) return { rest, isSound: false }
    // Objects would get the layers and colours of others.
    return typecode === DIMENSION_STYLE_TABLE ? null : { rest: [], isSound: false }
  }

  return {
    metadata: () =>
      cutArchive(source, tables, (table) => (table.typecode === OBJECT_TABLE ? [] : remains.get(table)))
        .archive,
    repairTables(strictly) {
      // Nobody can test what other programs put there.
      if (strictly) tables = tables.filter(({ typecode }) => typecode !== USER_TABLE)
      // A damaged mark hides a table.
      const hidesStyles = (part: ArchivePart) =>
        !isTable(part.typecode) &&
        part.typecode !== COMMENT &&
        findRecords(source, part, valueSize, RECORD_TYPES.get(DIMENSION_STYLE_TABLE)).parts.length > 0
      const hasStyles = tables.some(({ typecode }) => typecode === DIMENSION_STYLE_TABLE)
      if (!hasStyles && (index.hasLostRecords || tables.some(hidesStyles))) return 'unusable'
      for (const table of tables) {
        const { typecode } = table
        if (!isTable(typecode) || typecode === OBJECT_TABLE || typecode === USER_TABLE || table.end === 0)
          continue
        const usable = findUsable(table, strictly ? 'everything' : 'known layouts')
        if (!usable) return 'unusable'
        if (!usable.isSound) remains.set(table, usable.rest)
      }
      return remains.size > 0 ? 'repaired' : 'sound'
    },
    groups() {
      const groups: ArchivePart[][] = []
      const recordsPerWindow = Math.max(WINDOW_RECORDS, Math.ceil(records.length / MOST_WINDOWS))
      for (let first = 0; first < records.length; ) {
        let next = first + 1
        while (
          next < records.length &&
          next - first < Math.min(recordsPerWindow, FIRST_WINDOW_RECORDS * 2 ** groups.length) &&
          records[next]!.end - records[first]!.start <= WINDOW_BYTES
        ) {
          next++
        }
        groups.push(records.slice(first, next))
        first = next
      }
      return groups
    },
    share: (wanted) =>
      cutArchive(source, tables, ({ typecode }) => (typecode === OBJECT_TABLE ? wanted : undefined)).archive
        .buffer,
    window(wanted, strictly) {
      const needed = tables.filter(({ typecode }) => typecode !== USER_TABLE)
      const cut = (some: readonly ArchivePart[]) =>
        cutArchive(
          source,
          needed,
          (table) => {
            if (table.typecode === OBJECT_TABLE) return some
            return EMPTY_IN_WINDOWS.has(table.typecode) ? [] : remains.get(table)
          },
          reserve,
        )
      const { archive, starts } = cut(wanted)
      const isSound = createChecksumTest(archive, strictly ? 'everything' : 'risky objects')
      let position = starts[needed.findIndex(({ typecode }) => typecode === OBJECT_TABLE)]! + CHUNK_HEADER
      const sound = wanted.filter(({ start, end }) => {
        position += end - start
        return isSound(position - end + start, position)
      })
      // Where most seem damaged, it may be their layout that nobody here knows. The core has the last word.
      const isInDoubt = !strictly && sound.length * 2 < wanted.length
      return isInDoubt || sound.length === wanted.length
        ? { archive, records: wanted }
        : { archive: cut(sound).archive, records: sound }
    },
  }
}

const CHUNK_HEADER = 12
const END_MARK = 20

/**
 * An archive of these tables, each with the records that `take` says, or with all. `starts` says where each table begins,
 * and behind them where the end mark does.
 */
function cutArchive(
  source: ByteSource,
  tables: readonly ArchivePart[],
  take: (table: ArchivePart) => readonly ArchivePart[] | undefined,
  reserve = (size: number) => new Uint8Array(size),
): { archive: Uint8Array<ArrayBuffer>; starts: number[] } {
  const runs = tables.map((table) => joinNeighbours(take(table)))
  const starts = [ARCHIVE_HEADER_LENGTH]
  tables.forEach((table, at) => {
    const length = runs[at]
      ? runs[at].reduce((total, { start, end }) => total + end - start, 2 * CHUNK_HEADER)
      : table.end - table.start
    starts.push(starts[at]! + length)
  })
  const size = starts.at(-1)! + END_MARK
  const archive = reserve(size)
  const view = new DataView(archive.buffer)
  const writeHeader = (position: number, typecode: number, value: number) => {
    view.setUint32(position, typecode, true)
    view.setBigUint64(position + 4, BigInt(value), true)
  }

  source.copy(0, archive.subarray(0, ARCHIVE_HEADER_LENGTH))
  for (const [at, table] of tables.entries()) {
    let position = starts[at]!
    const end = starts[at + 1]!
    if (!runs[at]) {
      source.copy(table.start, archive.subarray(position, end))
      writeHeader(position, table.typecode, end - position - CHUNK_HEADER)
      continue
    }
    writeHeader(position, table.typecode, end - position - CHUNK_HEADER)
    position += CHUNK_HEADER
    for (const run of runs[at]) {
      source.copy(run.start, archive.subarray(position, position + run.end - run.start))
      position += run.end - run.start
    }
    writeHeader(position, END_OF_TABLE, 0)
  }
  // The end mark holds the size of the file.
  writeHeader(size - END_MARK, END_OF_ARCHIVE, 8)
  view.setBigUint64(size - 8, BigInt(size), true)
  return { archive, starts }
}

/** Records that stand behind each other are copied at once. */
function joinNeighbours(
  records: readonly ArchivePart[] | undefined,
): { start: number; end: number }[] | undefined {
  if (!records) return undefined
  const runs: { start: number; end: number }[] = []
  for (const { start, end } of records) {
    const last = runs.at(-1)
    if (last?.end === start) last.end = end
    else runs.push({ start, end })
  }
  return runs
}
