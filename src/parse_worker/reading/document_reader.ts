import { readArchiveVersion } from '../core/archive_bytes.ts'
import {
  type ArchiveIndex,
  type ArchiveSlicer,
  createArchiveSlicer,
  indexArchive,
} from '../core/archive_slicer.ts'
import { WORKER_ERRORS } from '../messages.ts'
import { blobSource, bufferSource } from './byte_source.ts'
import { release, releaseTable } from './core_adapter.ts'
import type {
  CoreAttributes,
  CoreDocument,
  CoreGeometry,
  CoreObjectTable,
  ReadingCore,
} from './core_types.ts'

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
  /**
   * How many objects of the archive the core has passed over: it stops at a damaged one and doesn't say so. Known when all
   * objects were asked for.
   */
  lostObjects(): number
  close(): void
}

/** In memory, or in a file that is read in pieces and never whole. */
export type DocumentSource = { buffer: ArrayBuffer } | { blob: Blob | undefined }

/**
 * Opened whole, a document takes more than three times its size in the core's memory, and getting that much memory takes
 * longer than reading piece by piece.
 */
const CUT_FROM_BYTES = 8 * 1048576

/** The core doesn't say why it can't open an archive. With a complete one of this size it is for want of memory. */
const MEMORY_MATTERS_FROM_BYTES = 64 * 1048576

export function readRhinoDocument(core: ReadingCore, source: DocumentSource): OpenedDocument {
  if ('buffer' in source && source.buffer.byteLength < CUT_FROM_BYTES) {
    const document = openArchive(core, new Uint8Array(source.buffer))
    return wholeDocument(core, document, indexArchive(bufferSource(source.buffer)))
  }
  const bytes = 'buffer' in source ? bufferSource(source.buffer) : blobSource(source.blob)
  const index = indexArchive(bytes)
  // The page then tries again with the file.
  const memoryMatters = 'buffer' in source && index !== null && bytes.size >= MEMORY_MATTERS_FROM_BYTES
  const open = (archive: Uint8Array) => openArchive(core, archive, memoryMatters)
  const slicer = index && createArchiveSlicer(bytes, index)
  if (slicer) return slicedDocument(core, open, slicer)
  const whole = new Uint8Array(bytes.size)
  bytes.copy(0, whole)
  return wholeDocument(core, open(whole), index)
}

function openArchive(core: ReadingCore, archive: Uint8Array, memoryIsShort = false): CoreDocument {
  let document: CoreDocument | null = null
  try {
    document = core.File3dm.fromByteArray(archive)
  } catch (error) {
    if (!memoryIsShort) throw error
  }
  if (document) return document
  if (memoryIsShort) {
    const { memoryAllocation: name, memoryAllocationCode: code } = WORKER_ERRORS
    throw Object.assign(new Error('3DM读取缓冲区内存分配失败'), { name, code })
  }
  // A chat often hands over half a download, or the text of an error page.
  const message = readArchiveVersion(archive)
    ? '当前移动解析核心无法创建该3DM文档；文件可能超过WebAssembly单文档内存上限，继续等待也无法恢复'
    : '文件不是有效的3DM模型，请检查文件是否下载完整'
  throw Object.assign(new Error(message), { name: WORKER_ERRORS.documentOpen })
}

function wholeDocument(
  core: ReadingCore,
  document: CoreDocument,
  index: ArchiveIndex | null = null,
): OpenedDocument {
  const table = document.objects()
  const { count } = table
  return {
    document,
    objectCount: count,
    lostObjects: () => (index ? Math.max(0, index.recordBounds.length - 1 + index.lightCount - count) : 0),
    objects: (retained) => (retained ? tableObjects(table) : givenAwayObjects(table)),
    close() {
      releaseTable(core, table)
      release(document)
    },
  }
}

/** The document of the tables stays open; those of the objects come and go, one at a time. */
function slicedDocument(
  core: ReadingCore,
  open: (archive: Uint8Array) => CoreDocument,
  slicer: ArchiveSlicer,
): OpenedDocument {
  const tables = wholeDocument(core, open(slicer.metadata()))
  let lost = slicer.recordCount
  return {
    ...tables,
    objectCount: slicer.recordCount + tables.objectCount,
    lostObjects: () => Math.max(0, lost),
    *objects() {
      for (const archive of slicer.windows()) {
        const window = wholeDocument(core, open(archive))
        lost -= window.objectCount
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
