import type { DecodedDocument, LoadWarning } from '../base/model/decoded_document.ts'
import type { DecodedObjectRecord } from '../base/model/decoded_objects.ts'
import { brepFaceTools } from './brep/face_tools.ts'
import { clampChunkSize, retainsObjects } from './core/decode_budgets.ts'
import {
  displayModeViewportIds,
  hasTextureContent,
  readDocumentTables,
  readInstanceDefinitions,
} from './document_tables.ts'
import { WORKER_ERRORS } from './messages.ts'
import { extractObjectData, type ObjectReading } from './objects/object_data.ts'
import { releaseTable, withCleanUp } from './reading/core_adapter.ts'
import type { CoreLinetypeTable, ReadingCore } from './reading/core_types.ts'
import { type DocumentSource, type OpenedDocument, readRhinoDocument } from './reading/document_reader.ts'

/** With the finest steps a circle takes 26 KB, however small it is. */
const MANY_OBJECTS = 5000

/** One of the two; see `DecodeMessage`. */
export interface DocumentPayload {
  buffer?: ArrayBuffer | undefined
  blob?: Blob | undefined
}

export interface DecodeOptions {
  displayQuality: string
  warn(warning: LoadWarning): void
  /** Takes the records made since the last chunk; without it they all stay in the document. */
  emitObjectChunk?(objects: DecodedObjectRecord[], processed: number, total: number): void
  /** Source objects per chunk. */
  objectChunkSize?: number
  /** Takes the result; the core's copy of the document is released only afterwards. */
  emitDocument(document: DecodedDocument): void
}

/**
 * Turns a document into plain records. Takes the document out of the payload, so that its bytes can go once the core has
 * them. Whatever the core holds of it is released at the end, also after a failure.
 */
export function decodeObjects(core: ReadingCore, payload: DocumentPayload, options: DecodeOptions): void {
  const byteLength = payload.buffer?.byteLength ?? payload.blob?.size ?? 0
  const opened = readRhinoDocument(core, takeSource(payload))
  withCleanUp(
    () => {
      const linetypes = opened.document.linetypes()
      withCleanUp(
        () => options.emitDocument(decodeDocument(core, opened, linetypes, byteLength, options)),
        () => releaseTable(core, linetypes),
      )
    },
    () => opened.close(),
  )
}

function takeSource(payload: DocumentPayload): DocumentSource {
  const { buffer, blob } = payload
  payload.buffer = undefined
  payload.blob = undefined
  return buffer ? { buffer } : { blob }
}

function decodeDocument(
  core: ReadingCore,
  opened: OpenedDocument,
  linetypes: CoreLinetypeTable,
  byteLength: number,
  { displayQuality, warn, emitObjectChunk, objectChunkSize }: DecodeOptions,
): DecodedDocument {
  const total = opened.objectCount
  const reading: ObjectReading = {
    core,
    document: opened.document,
    linetypes: linetypes.count > 0 ? linetypes : null,
    dashedLayers: new Map(),
    layerColors: new Map(),
    displayQuality,
    curveQuality: total < MANY_OBJECTS ? displayQuality : 'performance',
    faceTools: brepFaceTools,
    viewportIds: displayModeViewportIds(core, opened),
    hasTextures: hasTextureContent(opened),
    pointCloudDecodeStats: {
      sourcePointCloudPoints: 0,
      retainedPointCloudPoints: 0,
      skippedPointCloudPoints: 0,
    },
    warn,
  }
  const definitions = readInstanceDefinitions(core, opened)
  const retained = retainsObjects(displayQuality, total, byteLength)
  const chunkSize = emitObjectChunk ? clampChunkSize(objectChunkSize) : Number.POSITIVE_INFINITY

  let records: DecodedObjectRecord[] = []
  const flush = (processed: number) => {
    if (!emitObjectChunk || records.length === 0) return
    const chunk = records
    records = []
    emitObjectChunk(chunk, processed, total)
  }

  let processed = 0
  for (const object of opened.objects(retained)) {
    const record = extractObjectData(object.geometry, object.attributes, reading)
    if (record) records.push(record)
    processed++
    if (processed % chunkSize === 0) flush(processed)
  }
  const missing = opened.missingObjects()
  if (processed === 0 && missing.isDamaged) {
    const message = '文件已损坏，其中的对象都无法读取，请重新获取文件'
    throw Object.assign(new Error(message), { name: WORKER_ERRORS.documentOpen })
  }
  flush(total)

  return {
    objects: [...records, ...definitions],
    ...readDocumentTables(core, opened, warn),
    decodeStats: {
      sourceObjectCount: total,
      ...missing,
      performanceBudgetApplied: displayQuality === 'performance',
      retainedDocumentObjectsForFastDecode: retained,
      ...reading.pointCloudDecodeStats,
    },
  }
}
