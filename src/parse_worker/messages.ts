import type { DecodedDocument, LoadWarning } from '../base/model/decoded_document.ts'
import type { DecodedObjectRecord } from '../base/model/decoded_objects.ts'
import type { PackedList } from '../base/model/packed_records.ts'

/**
 * What page and worker say to each other. One worker serves one document: `init`, then one `decode`. All warnings and
 * chunks arrive before the one final `decode` or `error`.
 */

export type DisplayQuality = 'performance' | 'balanced' | 'high' | 'ultra'

/** What the reading core starts with. */
export interface LibraryConfig {
  /** Bytes of the core's module; copied into the worker, so that the page can start further ones from them. */
  wasmBinary: ArrayBuffer
}

/** From the page, by the message's `type`. */
interface Requests {
  /** Never answered: a core that does not start is reported in reply to the `decode` that follows. */
  init: { libraryConfig: LibraryConfig }
  decode: {
    /** The whole document, moved into the worker. */
    buffer?: ArrayBuffer
    /** The document's file, read in slices; only for a worker of the slice-reading build. */
    blob?: Blob
    displayQuality: DisplayQuality
    /** Chunks are sent only when this is true. */
    streamObjects?: boolean
    /** Source objects per chunk, 64 to 2048; 512 when absent. */
    objectChunkSize?: number
    /** How many other workers wait for a share of the document. */
    otherReaders?: number
    /** The buffer is such a share. */
    share?: DocumentShare
  }
}

/** The document's objects came in chunks, and its tables come from another worker. */
export type DecodedShare = Pick<DecodedDocument, 'decodeStats'>

/** A small archive with the tables of a document and some of its objects: every so-many-th group. */
export interface DocumentShare {
  groupSizes: readonly number[]
  /** Of the whole document. */
  recordCount: number
  byteLength: number
}

/** From the worker, by the message's `type`. */
interface Replies {
  /** For the next worker that waits. Where one worker is as quick, none comes. */
  share: { buffer: ArrayBuffer; share: DocumentShare }
  /** No share comes any more. Sent before anything is read: workers that wait practise, which slows the others down. */
  'shares-end': object
  /**
   * Objects in document order; those of all chunks and then those of the final reply are the document's objects. Where several
   * workers read, each sends one chunk for each of its groups, even if none of its objects can be shown.
   */
  'decode-chunk': { data: { objects: PackedList<DecodedObjectRecord> }; progress: DecodeProgress }
  /** The worker ends itself after this reply. */
  decode: { data: DecodedDocument | DecodedShare }
  /** The page ends the worker after this reply. */
  error: { error: WorkerErrorDetail }
  warning: { data: LoadWarning }
}

type MessageOf<Messages, Type extends keyof Messages> = {
  [Each in Type]: { type: Each } & Messages[Each]
}[Type]

export type WorkerRequest<Type extends keyof Requests = keyof Requests> = MessageOf<Requests, Type>
export type WorkerReply<Type extends keyof Replies = keyof Replies> = MessageOf<Replies, Type>
export type DecodeMessage = WorkerRequest<'decode'>

/** The worker as the page holds it: it takes requests and gives replies, and nothing else. */
export interface WorkerThread extends Pick<Worker, 'terminate' | 'onerror' | 'addEventListener'> {
  postMessage(request: WorkerRequest, transfer?: Transferable[]): void
  onmessage: ((event: MessageEvent<WorkerReply>) => void) | null
}

/** The page as the worker sees it. */
export interface WorkerScope {
  onmessage: ((event: MessageEvent<WorkerRequest>) => void) | null
  postMessage(reply: WorkerReply, transfer: Transferable[]): void
  close(): void
}

export interface DecodeProgress {
  /** Source objects handled so far. */
  processed: number
  /** Source objects of the document. */
  total: number
}

export interface WorkerErrorDetail {
  name: string
  code: string
  message: string
  stack: string
  /** Only after an abort of the core: SHA-256 of its module in hexadecimal, which tells its builds apart. */
  rhinoWasmCoreSha256?: string
}

/** Names and codes of the errors that the worker itself raises. */
export const WORKER_ERRORS = {
  decode: 'Rhino3dmDecodeError',
  initialization: 'Rhino3dmInitializationError',
  documentOpen: 'Rhino3dmDocumentOpenError',
  memoryAllocation: 'RhinoWasmMemoryAllocationError',
  memoryAllocationCode: 'R3DM_INPUT_ALLOCATION_FAILED',
} as const

/** The page then tries again with the parser that needs the least memory. */
export function memoryAllocationError(): Error {
  const { memoryAllocation: name, memoryAllocationCode: code } = WORKER_ERRORS
  return Object.assign(new Error('3DM读取缓冲区内存分配失败'), { name, code })
}

/** Begins every warning text but those about a single Brep face. */
export const LOADER_WARNING_PREFIX = '3DM loader: '

/** Stands in the program of a slice-reading worker, by which the page recognises a complete one. */
export const SLICE_WORKER_MARKER = 'TAVIK_INCREMENTAL_BLOB_WORKER_V1'
