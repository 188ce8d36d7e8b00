import type { DecodedDocument, DecodeStatistics, LoadWarning } from '../base/model/decoded_document.ts'
import type { DecodedObjectRecord } from '../base/model/decoded_objects.ts'
import { brepFaceTools } from './brep/face_tools.ts'
import { clampChunkSize, retainsObjects } from './core/decode_budgets.ts'
import {
  displayModeViewportIds,
  hasTextureContent,
  readDocumentTables,
  readInstanceDefinitions,
} from './document_tables.ts'
import type { DecodedShare } from './messages.ts'
import { extractObjectData, type ObjectReading } from './objects/object_data.ts'
import { releaseTable, withCleanUp } from './reading/core_adapter.ts'
import type { CoreLinetypeTable, ReadingCore } from './reading/core_types.ts'
import {
  type DocumentSource,
  type OpenedDocument,
  type ReadTogether,
  readRhinoDocument,
} from './reading/document_reader.ts'

/** With the finest steps a circle takes 26 KB, however small it is. */
const MANY_OBJECTS = 5000

/** One of the two; see `DecodeMessage`. */
export interface DocumentPayload {
  buffer?: ArrayBuffer | undefined
  blob?: Blob | undefined
}

export interface DecodeOptions extends ReadTogether {
  displayQuality: string
  warn(warning: LoadWarning): void
  /** Takes the records made since the last chunk; without it they all stay in the document. */
  emitObjectChunk?(objects: DecodedObjectRecord[], processed: number, total: number): void
  /** Source objects per chunk. */
  objectChunkSize?: number
  /** Takes the result; the core's copy of the document is released only afterwards. */
  emitDocument(document: DecodedDocument): void
  /** Takes the result of a share instead. */
  emitShare?(result: DecodedShare): void
}

/**
 * Turns a document into plain records. Takes the document out of the payload, so that its bytes can go once the core has
 * them. Whatever the core holds of it is released at the end, also after a failure.
 */
export function decodeObjects(core: ReadingCore, payload: DocumentPayload, options: DecodeOptions): void {
  const { share, warn, emitDocument, emitShare } = options
  const byteLength = share?.byteLength ?? payload.buffer?.byteLength ?? payload.blob?.size ?? 0
  const opened = readRhinoDocument(core, takeSource(payload), options)
  withCleanUp(
    () => {
      const linetypes = opened.document.linetypes()
      withCleanUp(
        () => {
          if (share) {
            const { decodeStats } = readObjects(core, opened, linetypes, byteLength, options)
            emitShare!({ decodeStats })
            return
          }
          const definitions = readInstanceDefinitions(core, opened)
          const { records, decodeStats } = readObjects(core, opened, linetypes, byteLength, options)
          const objects = [...records, ...definitions]
          emitDocument({ objects, ...readDocumentTables(core, opened, warn), decodeStats })
        },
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

/** `records`: those that left in no chunk. */
function readObjects(
  core: ReadingCore,
  opened: OpenedDocument,
  linetypes: CoreLinetypeTable,
  byteLength: number,
  { displayQuality, warn, emitObjectChunk, objectChunkSize }: DecodeOptions,
): { records: DecodedObjectRecord[]; decodeStats: DecodeStatistics } {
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
  const retained = retainsObjects(displayQuality, total, byteLength)
  const { isShared } = opened
  const chunkSize = emitObjectChunk && !isShared ? clampChunkSize(objectChunkSize) : Number.POSITIVE_INFINITY

  let records: DecodedObjectRecord[] = []
  let processed = 0
  const flush = (count: number) => {
    if (!emitObjectChunk || (records.length === 0 && !isShared)) return
    const chunk = records
    records = []
    emitObjectChunk(chunk, count, total)
  }

  for (const group of opened.groups(retained)) {
    for (const object of group) {
      const record = extractObjectData(object.geometry, object.attributes, reading)
      if (record) records.push(record)
      processed++
      if (processed % chunkSize === 0) flush(processed)
    }
    // The page puts the groups of several workers in order by their number.
    if (isShared) flush(processed)
  }
  if (!isShared) flush(total)

  return {
    records,
    decodeStats: {
      sourceObjectCount: total,
      readObjectCount: processed,
      ...opened.missingObjects(),
      performanceBudgetApplied: displayQuality === 'performance',
      retainedDocumentObjectsForFastDecode: retained,
      ...reading.pointCloudDecodeStats,
    },
  }
}
