import { brepFaceTools } from './brep/face_tools.ts'
import { nakedEdgeBudget } from './brep/naked_edges.ts'
import { compactObjectGeometryBuffers } from './core/transfer.ts'
import {
  displayModeViewportIds,
  hasTextureContent,
  readDocumentTables,
  readInstanceDefinitions,
} from './document_tables.ts'
import { extractObjectData, type ObjectReading } from './objects/object_data.ts'
import { shortEnumName, withCleanUp } from './reading/core_adapter.ts'
import type { CoreAttributes, CoreGeometry, ReadingCore } from './reading/core_types.ts'
import { profileDocument } from './reading/document_profile.ts'
import { type DocumentSource, type OpenedDocument, readRhinoDocument } from './reading/document_reader.ts'
import type { DecodedDocument, DecodedObjectRecord, DecodeStatistics, LoadWarning } from './records.ts'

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
    () => options.emitDocument(decodeDocument(core, opened, byteLength, options)),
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
  byteLength: number,
  { displayQuality, warn, emitObjectChunk, objectChunkSize }: DecodeOptions,
): DecodedDocument {
  const total = opened.objectCount
  const reading: ObjectReading = {
    core,
    document: opened.document,
    layerColors: new Map(),
    displayQuality,
    faceTools: brepFaceTools,
    viewportIds: displayModeViewportIds(core, opened),
    hasTextures: hasTextureContent(opened),
    pointCloudDecodeStats: {
      sourcePointCloudPoints: 0,
      retainedPointCloudPoints: 0,
      skippedPointCloudPoints: 0,
    },
    nakedEdgeDecodeBudget: nakedEdgeBudget(displayQuality),
    curveSegmentDecodeBudget: { remainingRanges: 8192, maxRangesPerCurve: 2048 },
    warn,
  }
  const definitions = readInstanceDefinitions(core, opened)
  profileDocument(opened)
  const retained = retainsObjects(displayQuality, total, byteLength)
  const curveBudget = new DefinitionCurveBudget(displayQuality, total)
  const chunkSize = emitObjectChunk ? clampChunkSize(objectChunkSize) : Number.POSITIVE_INFINITY

  let records: DecodedObjectRecord[] = []
  const flush = (processed: number) => {
    if (!emitObjectChunk || records.length === 0) return
    const chunk = records
    records = []
    emitObjectChunk(chunk, processed, total)
  }

  let processed = 0
  for (const { geometry, attributes } of opened.objects(retained)) {
    if (!curveBudget.skips(geometry, attributes)) {
      const record = extractObjectData(geometry, attributes, reading)
      if (record) records.push(compactObjectGeometryBuffers(record))
    }
    processed++
    if (processed % chunkSize === 0) flush(processed)
  }
  flush(total)

  return {
    objects: [...records, ...definitions],
    ...readDocumentTables(core, opened, warn),
    decodeStats: {
      sourceObjectCount: total,
      ...curveBudget.statistics(),
      performanceBudgetApplied: displayQuality === 'performance',
      retainedDocumentObjectsForFastDecode: retained,
      ...reading.pointCloudDecodeStats,
    },
  }
}

/** A request without a usable size gets chunks of 512 objects. */
function clampChunkSize(requested: number | undefined): number {
  return Math.min(2048, Math.max(64, Math.floor(Number(requested) || 512)))
}

/**
 * Reading objects where they stand is quicker; giving them away one by one keeps the memory lower. Quick wins for
 * documents that are small beside their number of objects.
 */
function retainsObjects(displayQuality: string, objectCount: number, byteLength: number): boolean {
  if (objectCount >= 50000) return displayQuality === 'performance' && byteLength <= 256 * 1048576
  return objectCount >= 5000 && byteLength <= 32 * 1048576
}

/** Curves inside blocks that an extremely large document converts at most; the others are left out evenly. */
const DEFINITION_CURVE_BUDGET = 4096
const EXTREME_OBJECT_COUNT = 100000

class DefinitionCurveBudget {
  private readonly applied: boolean
  private readonly stride: number
  private seen = 0
  private skipped = 0

  constructor(displayQuality: string, objectCount: number) {
    this.applied = displayQuality === 'performance' && objectCount >= EXTREME_OBJECT_COUNT
    this.stride = Math.ceil(objectCount / DEFINITION_CURVE_BUDGET)
  }

  skips(geometry: CoreGeometry, attributes: CoreAttributes): boolean {
    if (!this.applied || shortEnumName(geometry.objectType) !== 'Curve') return false
    if (!attributes.isInstanceDefinitionObject || ++this.seen % this.stride === 0) return false
    this.skipped++
    return true
  }

  statistics(): Pick<
    DecodeStatistics,
    | 'curveObjectsSeen'
    | 'skippedCurves'
    | 'skippedHiddenLayerCurves'
    | 'skippedInstanceDefinitionCurves'
    | 'extremeDefinitionCurveBudgetApplied'
  > {
    return {
      curveObjectsSeen: this.seen,
      skippedCurves: this.skipped,
      skippedHiddenLayerCurves: 0,
      skippedInstanceDefinitionCurves: this.skipped,
      extremeDefinitionCurveBudgetApplied: this.applied,
    }
  }
}
