import type { DecodedObjectRecord } from '../base/model/decoded_objects.ts'
import { packList } from '../base/model/packed_records.ts'
import { gatherGeometryBuffers } from './core/transfer.ts'
import { decodeObjects } from './decode_driver.ts'
import {
  type DecodeMessage,
  type LibraryConfig,
  memoryAllocationError,
  WORKER_ERRORS,
  type WorkerErrorDetail,
  type WorkerReply,
  type WorkerRequest,
} from './messages.ts'
import { practise } from './practice.ts'
import type { ReadingCore } from './reading/core_types.ts'

/** What the worker's program runs in. */
export interface WorkerHost {
  startCore(config: LibraryConfig): Promise<ReadingCore>
  /** Whether the core once went without memory that it needed: then nothing that it read is sure to be whole. */
  isMemoryRefused(): boolean
  post(reply: WorkerReply, transfer?: ArrayBuffer[]): void
  /** Ends the worker, which gives the core's memory back. */
  close(): void
}

/** Answers the messages of one decode: `init`, which only starts the core, and `decode`. */
export function createMessageLoop(host: WorkerHost): (message: WorkerRequest) => Promise<void> {
  let libraryConfig: LibraryConfig | undefined
  let libraryPending: Promise<ReadingCore> | undefined
  let decodeRequested = false

  /** Until there is a file to read; its message gets its turn between two steps. */
  async function practiseMeanwhile(core: ReadingCore): Promise<void> {
    const steps = practise(core)
    while (!decodeRequested && !steps.next().done) await new Promise((resolve) => setTimeout(resolve))
  }

  async function decode(message: DecodeMessage): Promise<void> {
    decodeRequested = true
    const { displayQuality, objectChunkSize, otherReaders, share } = message
    const payload = { buffer: message.buffer, blob: message.blob }
    message.buffer = undefined
    message.blob = undefined

    const emitObjectChunk = (objects: DecodedObjectRecord[], processed: number, total: number) => {
      const buffers = buffersOf(objects)
      const data = { objects: packList(objects) }
      host.post({ type: 'decode-chunk', data, progress: { processed, total } }, buffers)
    }

    let core: ReadingCore
    try {
      core = await libraryPending!
    } catch (error) {
      const fallback = { name: WORKER_ERRORS.initialization, message: '解析组件初始化失败' }
      host.post({ type: 'error', error: errorDetail(error, fallback) })
      return
    }
    let answered = false
    const answer = (reply: WorkerReply, buffers?: ArrayBuffer[]) => {
      if (host.isMemoryRefused()) throw memoryAllocationError()
      host.post(reply, buffers)
      answered = true
    }
    try {
      decodeObjects(core, payload, {
        displayQuality,
        objectChunkSize,
        warn: (warning) => host.post({ type: 'warning', data: warning }),
        emitObjectChunk: message.streamObjects === true ? emitObjectChunk : undefined,
        otherReaders,
        giveShare: (buffer, share) => host.post({ type: 'share', buffer, share }, [buffer]),
        endShares: otherReaders ? () => host.post({ type: 'shares-end' }) : undefined,
        share,
        emitDocument: (data) => answer({ type: 'decode', data }, buffersOf(data.objects)),
        emitShare: (data) => answer({ type: 'decode', data }),
      })
    } catch (error) {
      // The document has its one answer; whatever fails while the core cleans up no longer matters.
      if (!answered) return reportRhinoDocumentError(host.isMemoryRefused() ? memoryAllocationError() : error)
    }
    host.close()
  }

  async function reportRhinoDocumentError(error: unknown): Promise<void> {
    const detail = errorDetail(error, { name: WORKER_ERRORS.decode, message: '未知解析错误' })
    if (detail.name === 'RuntimeError' && detail.message.includes('Aborted(')) {
      const digest = await sha256(libraryConfig?.wasmBinary)
      if (digest) detail.rhinoWasmCoreSha256 = digest
    }
    host.post({ type: 'error', error: detail })
  }

  return async (message) => {
    if (message.type === 'init') {
      libraryConfig = message.libraryConfig
      libraryPending = host.startCore({ wasmBinary: libraryConfig.wasmBinary })
      // The decode that follows reports a failed start.
      libraryPending.then(practiseMeanwhile).catch(() => {})
    } else if (message.type === 'decode') {
      await decode(message)
    }
  }
}

const buffersOf = (objects: readonly DecodedObjectRecord[]) =>
  gatherGeometryBuffers(objects.map(({ geometry }) => geometry))

function errorDetail(error: unknown, fallback: { name: string; message: string }): WorkerErrorDetail {
  const { name, code, message, stack } = (error ?? {}) as Partial<WorkerErrorDetail>
  return {
    name: String(name || fallback.name),
    code: String(code ?? ''),
    message: String(message || (error ?? fallback.message)),
    stack: String(stack ?? ''),
  }
}

/** In hexadecimal; nothing where the page has no secure context and therefore no digest service. */
async function sha256(bytes: ArrayBuffer | undefined): Promise<string | undefined> {
  try {
    const digest = await crypto.subtle.digest('SHA-256', bytes!)
    return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('')
  } catch {
    return undefined
  }
}
