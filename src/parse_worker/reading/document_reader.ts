import { ARCHIVE_HEADER_LENGTH, readArchiveVersion } from '../core/archive_bytes.ts'
import {
  type ArchiveIndex,
  type ArchivePart,
  type ByteSource,
  hasSoundTables,
  indexArchive,
  OBJECT_TABLE,
} from '../core/archive_index.ts'
import { type ArchiveSlicer, createArchiveSlicer } from '../core/archive_slicer.ts'
import { createChecksumTest } from '../core/checksums.ts'
import { CUT_FROM_BYTES } from '../core/decode_budgets.ts'
import { readViewStates, type ViewStates } from '../core/view_display_modes.ts'
import { type DocumentShare, memoryAllocationError, WORKER_ERRORS } from '../messages.ts'
import { blobSource, bufferSource, bytesSource } from './byte_source.ts'
import { release, releaseTable } from './core_adapter.ts'
import type {
  CoreAttributes,
  CoreDocument,
  CoreGeometry,
  CoreObjectTable,
  ReadingCore,
} from './core_types.ts'
import { addMissingObjects, findMissingObjects, type MissingObjects, noneMissing } from './missing_objects.ts'

export interface SourceObject {
  geometry: CoreGeometry
  attributes: CoreAttributes
}

/** An open document. Its tables are complete whichever way it is read. */
export interface OpenedDocument extends OpenedArchive {
  viewStates: ViewStates
}

interface OpenedArchive {
  document: CoreDocument
  /** Other workers read the other groups. */
  isShared: boolean
  /** What a progress of 100 % stands for. */
  objectCount: number
  /**
   * The objects in their order, some at a time, each deleted when the next one is asked for. Unless `retained`, a document that
   * was read whole gives its objects away, so that their memory returns as they are converted; it can do so once.
   */
  groups(retained: boolean): Iterable<Iterable<SourceObject>>
  /** Known when all objects were asked for. */
  missingObjects(): MissingObjects
  close(): void
}

/** Several workers read a document together: the first cuts it into shares for the others. */
export interface ReadTogether {
  /** How many other workers wait for a share of the document. */
  otherReaders?: number | undefined
  giveShare?(buffer: ArrayBuffer, share: DocumentShare): void
  /** All were given. */
  endShares?(): void
  /** The source is such a share. */
  share?: DocumentShare | undefined
}

/** In memory, or in a file that is read in pieces and never whole. */
export type DocumentSource = { buffer: ArrayBuffer } | { blob: Blob | undefined }

/** The core opens smaller archives unless they are damaged. With a complete one of this size it is for want of memory. */
const MEMORY_MATTERS_FROM_BYTES = 64 * 1048576

export function readRhinoDocument(
  core: ReadingCore,
  source: DocumentSource,
  together: ReadTogether = {},
): OpenedDocument {
  const bytes = 'buffer' in source ? bufferSource(source.buffer) : blobSource(source.blob)
  const index = indexArchive(bytes)
  const viewStates = index ? readViewStates(bytes, index) : { views: [], namedViews: [] }
  return { ...openSource(core, source, bytes, index, together), viewStates }
}

function openSource(
  core: ReadingCore,
  source: DocumentSource,
  bytes: ByteSource,
  index: ArchiveIndex | null,
  together: ReadTogether,
): OpenedArchive {
  const slicer = index && createArchiveSlicer(bytes, index)
  const share = slicer && shareOut(slicer, index, bytes.size, together)
  together.endShares?.()
  const mayLackMemory = bytes.size >= MEMORY_MATTERS_FROM_BYTES && index && !index.hasLostRecords
  // With memory short, the page tries again with the file.
  const refusal = !mayLackMemory ? 'damaged' : 'buffer' in source ? 'memory short' : 'too large'
  if (!share) {
    const whole = 'buffer' in source ? new Uint8Array(source.buffer) : new Uint8Array(bytes.size)
    if ('blob' in source) bytes.copy(0, whole)
    return openWhole(core, whole, refusal)
  }
  const tableState = slicer.repairTables(false)
  if (tableState === 'unusable') throw refusalError('damaged')
  const mayOpenWhole =
    !share.isShared && bytes.size < CUT_FROM_BYTES && !index.hasLostRecords && tableState === 'sound'
  if ('buffer' in source && mayOpenWhole) {
    const whole = new Uint8Array(source.buffer)
    const isSound = hasSoundTables(bytes) && createChecksumTest(whole)(ARCHIVE_HEADER_LENGTH, whole.length)
    const opened = isSound ? openArchive(core, whole, refusal) : null
    if (opened && !opened.missingObjects().isDamaged) return opened
    // The core gives up at the first damaged object. In slices only those are lost.
    opened?.close()
  }
  return openSliced(core, slicer, tableState === 'repaired', index.hasLostRecords, refusal, share)
}

/** What this worker reads of a document. */
interface OwnShare {
  groups: readonly (readonly ArchivePart[])[]
  /** Of the whole document. */
  objectCount: number
  isShared: boolean
  isFirst: boolean
}

/** Cuts the shares of the others; each gets every so-many-th group, so that the page can build the objects in their order. */
function shareOut(
  slicer: ArchiveSlicer,
  { tables, records, hasLostRecords }: ArchiveIndex,
  byteLength: number,
  { otherReaders = 0, giveShare, share }: ReadTogether,
): OwnShare {
  if (share) {
    let end = 0
    const groups = share.groupSizes.map((size) => {
      end += size
      return records.slice(end - size, end)
    })
    return { groups, objectCount: share.recordCount, isShared: true, isFirst: false }
  }
  const groups = slicer.groups()
  const objects = tables.find(({ typecode }) => typecode === OBJECT_TABLE)!
  // Each reader needs all tables, which may hold large pictures. What is damaged is left to one.
  const isWorthIt = !hasLostRecords && (objects.end - objects.start) * 2 > byteLength
  const readers = isWorthIt ? Math.min(1 + otherReaders, groups.length) : 1
  const partOf = (reader: number) => groups.filter((_, number) => number % readers === reader)
  for (let reader = 1; reader < readers; reader++) {
    const part = partOf(reader)
    giveShare!(slicer.share(part.flat()), {
      groupSizes: part.map(({ length }) => length),
      recordCount: records.length,
      byteLength,
    })
  }
  return { groups: partOf(0), objectCount: records.length, isShared: readers > 1, isFirst: true }
}

/** What it means when the core opens no document: it doesn't say. */
type Refusal = 'damaged' | 'memory short' | 'too large' | 'no model'

const refusalTexts = {
  // A chat often hands over the text of an error page.
  'no model': '文件不是有效的3DM模型，请检查文件是否下载完整',
  damaged: '文件已损坏或不完整，请重新获取文件',
  'too large': '当前移动解析核心无法创建该3DM文档；文件可能超过WebAssembly单文档内存上限，继续等待也无法恢复',
}

const refusalError = (refusal: Refusal) =>
  refusal === 'memory short'
    ? memoryAllocationError()
    : Object.assign(new Error(refusalTexts[refusal]), { name: WORKER_ERRORS.documentOpen })

function openWhole(core: ReadingCore, archive: Uint8Array, refusal: Refusal): OpenedArchive {
  // Else the core would search all bytes for what it misses: for minutes, and in vain.
  const opened = hasSoundTables(bytesSource(archive)) ? openArchive(core, archive, refusal) : null
  if (opened) return opened
  throw refusalError(readArchiveVersion(archive) ? refusal : 'no model')
}

/** Null when the core can't. `recordCount`: of one that was cut from another by somebody who counted its objects. */
function openArchive(
  core: ReadingCore,
  archive: Uint8Array,
  refusal: Refusal,
  recordCount?: number,
): OpenedArchive | null {
  let document: CoreDocument | null = null
  try {
    document = core.File3dm.fromByteArray(archive)
  } catch (error) {
    if (refusal !== 'memory short') throw error
  }
  if (!document) return null
  const table = document.objects()
  const { count } = table
  const missing = count === recordCount ? noneMissing : findMissingObjects(core, bytesSource(archive), count)
  return {
    document,
    isShared: false,
    objectCount: count,
    missingObjects: () => missing,
    groups: (retained) => [retained ? tableObjects(table) : givenAwayObjects(table)],
    close() {
      releaseTable(core, table)
      release(document)
    },
  }
}

/** The core can't open any number of documents. */
const MOST_HALVES = 200

/** The document of the tables stays open; those of the objects come and go, one at a time. */
function openSliced(
  core: ReadingCore,
  slicer: ArchiveSlicer,
  hasDamagedTables: boolean,
  hasLostRecords: boolean,
  refusal: Refusal,
  { groups, objectCount, isShared, isFirst }: OwnShare,
): OpenedArchive {
  const { tables, isDamaged } = openTables(core, slicer, hasDamagedTables, refusal)
  let missing = addMissingObjects(isFirst ? tables.missingObjects() : noneMissing, {
    ...noneMissing,
    isDamaged,
  })
  const lose = (lostObjects: number) => {
    if (lostObjects > 0)
      missing = addMissingObjects(missing, { isDamaged: true, lostObjects, unknownObjects: 0 })
  }

  // Once something is damaged there may be more.
  let strictly = hasLostRecords
  let halves = 0
  function* readObjects(wanted: readonly ArchivePart[]): Iterable<SourceObject> {
    const { archive, records } = slicer.window(wanted, strictly)
    const window = openArchive(core, archive, refusal, records.length)
    try {
      if (window && !window.missingObjects().isDamaged) {
        lose(wanted.length - records.length)
        missing = addMissingObjects(missing, window.missingObjects())
        for (const objects of window.groups(true)) yield* objects
        return
      }
    } finally {
      window?.close()
    }
    if (!strictly) {
      strictly = true
      yield* readObjects(wanted)
      return
    }
    if (!window && refusal === 'memory short') throw refusalError(refusal)
    lose(wanted.length - records.length)
    // Not all bytes have a checksum. A damaged object takes others along, but not those of another window.
    if (records.length < 2 || halves >= MOST_HALVES) return lose(records.length)
    halves += 2
    const half = Math.ceil(records.length / 2)
    yield* readObjects(records.slice(0, half))
    yield* readObjects(records.slice(half))
  }

  return {
    ...tables,
    isShared,
    objectCount: objectCount + tables.objectCount,
    missingObjects: () => (hasLostRecords ? { ...missing, isDamaged: true, lostObjects: 0 } : missing),
    *groups() {
      for (const records of groups) yield readObjects(records)
      // Lights stand in a table of their own, and the core lists them last.
      if (isFirst) yield* tables.groups(true)
    },
  }
}

function openTables(core: ReadingCore, slicer: ArchiveSlicer, hasDamagedTables: boolean, refusal: Refusal) {
  for (const strictly of [false, true]) {
    if (strictly && slicer.repairTables(true) === 'unusable') throw refusalError('damaged')
    const archive = slicer.metadata()
    // Else the core would search all bytes for what it misses: for minutes, and in vain.
    const tables = hasSoundTables(bytesSource(archive)) ? openArchive(core, archive, refusal) : null
    if (tables) return { tables, isDamaged: strictly || hasDamagedTables }
  }
  throw refusalError(refusal)
}

function* tableObjects(table: CoreObjectTable): Iterable<SourceObject> {
  for (let index = 0; index < table.count; index++) {
    const object = takeObject(table, index)
    try {
      yield object
    } finally {
      releaseObject(object)
    }
  }
}

function* givenAwayObjects(table: CoreObjectTable): Iterable<SourceObject> {
  const objects = Array.from({ length: table.count }, (_, index) => takeObject(table, index))
  try {
    // From the end: removing an entry moves all that stand behind it.
    for (let index = objects.length - 1; index >= 0; index--) table.delete(objects[index]!.attributes.id)
    for (const object of objects) {
      yield object
      releaseObject(object)
    }
  } finally {
    objects.forEach(releaseObject)
  }
}

function takeObject(table: CoreObjectTable, index: number): SourceObject {
  const object = table.get(index)!
  try {
    const geometry = object.geometry()
    if (!geometry) throw new Error(`Source object ${index} has no geometry`)
    return { geometry, attributes: object.attributes() }
  } finally {
    release(object)
  }
}

function releaseObject({ geometry, attributes }: SourceObject): void {
  release(geometry)
  release(attributes)
}
