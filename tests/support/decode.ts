import type { DecodedDocument, LoadWarning } from '../../src/base/model/decoded_document.ts'
import type { DecodedObjectRecord } from '../../src/base/model/decoded_objects.ts'
import { decodeObjects } from '../../src/parse_worker/decode_driver.ts'
import { readingCore } from './fixtures.ts'

/** A file as a worker of the slice-reading build gets it; Node.js has no synchronous reader of its own. */
export class FileStandIn extends Blob {
  constructor(readonly content: Uint8Array<ArrayBuffer>) {
    super([content])
  }
  override slice(start?: number, end?: number): FileStandIn {
    return new FileStandIn(this.content.slice(start, end))
  }
}

Object.assign(globalThis, {
  FileReaderSync: class {
    readAsArrayBuffer = (file: FileStandIn) => file.content.slice().buffer
  },
})

export interface DecodeResult {
  document: DecodedDocument
  /** All records, those of the chunks first. */
  objects: DecodedObjectRecord[]
  chunks: { objects: DecodedObjectRecord[]; processed: number; total: number }[]
  warnings: LoadWarning[]
}

export interface DecodeRun {
  /** Reads the document in slices from a file. */
  slices?: boolean
  displayQuality?: string
  /** Streams chunks of this many objects. */
  objectChunkSize?: number
}

/** Decodes a document as the parse worker does, in this thread. */
export async function decodeFile(bytes: Uint8Array, run: DecodeRun = {}): Promise<DecodeResult> {
  const core = await readingCore()
  const copy = new Uint8Array(bytes)
  const chunks: DecodeResult['chunks'] = []
  const warnings: LoadWarning[] = []
  let document: DecodedDocument | undefined
  decodeObjects(core, run.slices ? { blob: new FileStandIn(copy) } : { buffer: copy.buffer }, {
    displayQuality: run.displayQuality ?? 'balanced',
    warn: (warning) => warnings.push(warning),
    emitObjectChunk:
      'objectChunkSize' in run
        ? (objects, processed, total) => chunks.push({ objects, processed, total })
        : undefined,
    objectChunkSize: run.objectChunkSize,
    emitDocument: (result) => {
      document = result
    },
  })
  const objects = [...chunks.flatMap((chunk) => chunk.objects), ...document!.objects]
  return { document: document!, objects, chunks, warnings }
}
