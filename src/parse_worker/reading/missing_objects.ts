import { guidFromBytes } from '../../base/model/guid.ts'
import {
  ARCHIVE_HEADER_LENGTH,
  type ArchiveChunk,
  CLASS,
  CLASS_ID,
  chunkValueSize,
  readArchiveVersion,
} from '../core/archive_bytes.ts'
import {
  type ArchiveIndex,
  type ArchivePart,
  type ByteSource,
  indexArchive,
  walkChunks,
} from '../core/archive_index.ts'
import { crc32 } from '../core/crc32.ts'
import { bufferSource } from './byte_source.ts'
import { releaseTable, using } from './core_adapter.ts'
import type { ReadingCore } from './core_types.ts'

/** Objects that an archive lists and the core doesn't give, without saying so. */
export interface MissingObjects {
  isDamaged: boolean
  /** The core stops at a damaged object: it and those behind it. 0 when the archive is too damaged to count them. */
  lostObjects: number
  /** Of classes that the core doesn't know, such as those of other programs' extensions. It goes on behind them. */
  unknownObjects: number
}

export const noneMissing: MissingObjects = { isDamaged: false, lostObjects: 0, unknownObjects: 0 }

/** `objectCount`: how many the core gives. */
export function findMissingObjects(
  core: ReadingCore,
  archive: ByteSource,
  objectCount: number,
): MissingObjects {
  const index = indexArchive(archive)
  if (!index || index.hasLostRecords)
    return { isDamaged: isArchive(archive), lostObjects: 0, unknownObjects: 0 }
  const missing = Math.max(0, index.records.length + index.lightCount - objectCount)
  const unknownObjects = missing > 0 ? Math.min(missing, countUnknownObjects(core, archive, index)) : 0
  const lostObjects = missing - unknownObjects
  return { isDamaged: lostObjects > 0, lostObjects, unknownObjects }
}

export function addMissingObjects(one: MissingObjects, other: MissingObjects): MissingObjects {
  return {
    isDamaged: one.isDamaged || other.isDamaged,
    lostObjects: one.lostObjects + other.lostObjects,
    unknownObjects: one.unknownObjects + other.unknownObjects,
  }
}

function isArchive(source: ByteSource): boolean {
  const header = new Uint8Array(Math.min(source.size, ARCHIVE_HEADER_LENGTH))
  source.copy(0, header)
  return readArchiveVersion(header) !== null
}

const GUID_SIZE = 16

/** Where the id of a record's class stands; null in a damaged record. */
function findClassId(archive: ByteSource, { version }: ArchiveIndex, { start, end }: ArchivePart) {
  const valueSize = chunkValueSize(version)
  let found: ArchiveChunk | null = null
  const visit = (chunk: ArchiveChunk) => {
    found = chunk
  }
  const within = (from: number, limit: number, typecode: number): ArchiveChunk | null =>
    walkChunks(archive, from, limit, valueSize, typecode, visit) ? found : null
  const object = within(start + 4 + valueSize, end, CLASS)
  const id = object && within(object.dataStart, object.end, CLASS_ID)
  return id && id.value >= GUID_SIZE ? id.dataStart : null
}

/** Every test opens a document, and the core can't open any number of them. */
const MOST_CLASSES = 64

function countUnknownObjects(core: ReadingCore, archive: ByteSource, index: ArchiveIndex): number {
  const knownClasses = new Map<string, boolean>()
  const id = new Uint8Array(GUID_SIZE)
  let unknown = 0
  for (const record of index.records) {
    const idStart = findClassId(archive, index, record)
    if (idStart === null) continue
    archive.copy(idStart, id)
    const name = guidFromBytes(id)
    let known = knownClasses.get(name)
    if (known === undefined) {
      known = knownClasses.size >= MOST_CLASSES || isKnownClass(core, id)
      knownClasses.set(name, known)
    }
    if (!known) unknown++
  }
  return unknown
}

/**
 * The core doesn't tell which classes it knows. But a point that is said to be of an unknown one is passed over, and the next
 * point is read; as anything else it is damaged, and the core stops there.
 */
function isKnownClass(core: ReadingCore, classId: Uint8Array): boolean {
  const bytes = writeTwoPoints(core)
  const archive = bufferSource(bytes.buffer)
  const index = indexArchive(archive)!
  const idStart = findClassId(archive, index, index.records[0]!)!
  bytes.set(classId, idStart)
  const checksum = crc32(bytes.subarray(idStart, idStart + GUID_SIZE))
  new DataView(bytes.buffer).setUint32(idStart + GUID_SIZE, checksum, true)
  return using(core.File3dm.fromByteArray(bytes), (document) => {
    if (!document) return true
    const objects = document.objects()
    const { count } = objects
    releaseTable(core, objects)
    return count !== 1
  })
}

function writeTwoPoints(core: ReadingCore): Uint8Array<ArrayBuffer> {
  return using(new core.File3dm(), (document) => {
    const objects = document.objects()
    objects.addPoint([0, 0, 0], null)
    objects.addPoint([0, 0, 0], null)
    releaseTable(core, objects)
    return new Uint8Array(document.toByteArray())
  })
}
