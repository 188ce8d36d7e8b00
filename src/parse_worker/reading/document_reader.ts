import { readArchiveVersion } from '../../base/model/archive_bytes.ts'
import {
  type ArchiveSlicer,
  createArchiveSlicer,
  hasSoundTables,
  indexArchive,
} from '../core/archive_slicer.ts'
import { memoryAllocationError, WORKER_ERRORS } from '../messages.ts'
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
export interface OpenedDocument {
  document: CoreDocument
  /** What a progress of 100 % stands for. */
  objectCount: number
  /**
   * The objects in their order, each deleted when the next one is asked for. Unless `retained`, a document that was
   * read whole gives its objects away, so that their memory returns as they are converted; it can do so once.
   */
  objects(retained: boolean): Iterable<SourceObject>
  /** Known when all objects were asked for. */
  missingObjects(): MissingObjects
  close(): void
}

/** In memory, or in a file that is read in pieces and never whole. */
export type DocumentSource = { buffer: ArrayBuffer } | { blob: Blob | undefined }

/**
 * Opened whole, a document takes more than three times its size in the core's memory, and getting that much memory takes
 * longer than reading piece by piece.
 */
const CUT_FROM_BYTES = 8 * 1048576

/** The core opens smaller archives unless they are damaged. With a complete one of this size it is for want of memory. */
const MEMORY_MATTERS_FROM_BYTES = 64 * 1048576

export function readRhinoDocument(core: ReadingCore, source: DocumentSource): OpenedDocument {
  const bytes = 'buffer' in source ? bufferSource(source.buffer) : blobSource(source.blob)
  const index = indexArchive(bytes)
  if ('buffer' in source && bytes.size < CUT_FROM_BYTES && !index?.hasLostRecords) {
    return openWhole(core, new Uint8Array(source.buffer))
  }
  const slicer = index && createArchiveSlicer(bytes, index)
  const isLarge = bytes.size >= MEMORY_MATTERS_FROM_BYTES
  // The page then tries again with the file.
  const refusal = !isLarge ? 'damaged' : 'buffer' in source && index ? 'memory short' : 'too large'
  if (slicer) return openSliced(core, slicer, index.hasLostRecords, refusal)
  const whole = new Uint8Array(bytes.size)
  bytes.copy(0, whole)
  return openWhole(core, whole, refusal)
}

/** What it means when the core opens no document: it doesn't say. */
type Refusal = 'damaged' | 'memory short' | 'too large'

const refusalTexts = {
  damaged: '文件已损坏或不完整，请重新获取文件',
  'too large': '当前移动解析核心无法创建该3DM文档；文件可能超过WebAssembly单文档内存上限，继续等待也无法恢复',
}

function openArchive(
  core: ReadingCore,
  archive: Uint8Array,
  refusal: Refusal,
  isKnownSound: boolean,
): CoreDocument {
  let document: CoreDocument | null = null
  try {
    // Else the core would search all bytes for what it misses: for minutes, and in vain.
    if (isKnownSound || hasSoundTables(bytesSource(archive))) document = core.File3dm.fromByteArray(archive)
  } catch (error) {
    if (refusal !== 'memory short') throw error
  }
  if (document) return document
  if (refusal === 'memory short') throw memoryAllocationError()
  // A chat often hands over half a download, or the text of an error page.
  const message = readArchiveVersion(archive)
    ? refusalTexts[refusal]
    : '文件不是有效的3DM模型，请检查文件是否下载完整'
  throw Object.assign(new Error(message), { name: WORKER_ERRORS.documentOpen })
}

/** `recordCount`: of a window, which was cut from sound tables by somebody who counted its objects. */
function openWhole(
  core: ReadingCore,
  archive: Uint8Array,
  refusal: Refusal = 'damaged',
  recordCount?: number,
): OpenedDocument {
  const document = openArchive(core, archive, refusal, recordCount !== undefined)
  const table = document.objects()
  const { count } = table
  const missing = count === recordCount ? noneMissing : findMissingObjects(core, bytesSource(archive), count)
  return {
    document,
    objectCount: count,
    missingObjects: () => missing,
    objects: (retained) => (retained ? tableObjects(table) : givenAwayObjects(table)),
    close() {
      releaseTable(core, table)
      release(document)
    },
  }
}

/** The document of the tables stays open; those of the objects come and go, one at a time. */
function openSliced(
  core: ReadingCore,
  slicer: ArchiveSlicer,
  hasLostRecords: boolean,
  refusal: Refusal,
): OpenedDocument {
  const tables = openWhole(core, slicer.metadata(), refusal)
  let missing = tables.missingObjects()
  if (hasLostRecords) missing = { ...missing, isDamaged: true }
  return {
    ...tables,
    objectCount: slicer.recordCount + tables.objectCount,
    missingObjects: () => missing,
    *objects() {
      for (const { archive, recordCount } of slicer.windows()) {
        const window = openWhole(core, archive, refusal, recordCount)
        missing = addMissingObjects(missing, window.missingObjects())
        try {
          yield* window.objects(true)
        } finally {
          window.close()
        }
      }
      // Lights stand in a table of their own, and the core lists them last.
      yield* tables.objects(true)
    },
  }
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
