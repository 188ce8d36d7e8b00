import type { DecodedDocument, LoadWarning } from '../../base/model/decoded_document.ts'
import type { DecodedObjectRecord } from '../../base/model/decoded_objects.ts'
import { unpackList } from '../../base/model/packed_records.ts'
import type {
  DecodedShare,
  DecodeMessage,
  DecodeProgress,
  WorkerErrorDetail,
  WorkerReply,
  WorkerThread,
} from '../../parse_worker/messages.ts'

interface DecodeListener {
  /** Takes records that arrive ahead of the document, in order. */
  onChunk: (records: readonly DecodedObjectRecord[], progress: DecodeProgress) => void
  /** Takes what another worker is to read. */
  onShare: (share: WorkerReply<'share'>) => void
  onSharesEnd: () => void
}

interface DecodeTask extends DecodeListener {
  resolve: (result: DecodedDocument | DecodedShare) => void
  reject: (error: unknown) => void
}

const CRASH_TEXT = '3DM解析线程异常退出，可能是模型过大或手机可用内存不足'
const UNDELIVERABLE_TEXT = '3DM解析结果过大，无法从解析线程传回；请使用大文件性能模式'

/** The page's side of a parse worker. It reads one document, and ends with it or with the first failure. */
export class DecodeWorker {
  hasEnded = false
  private endReason: unknown
  private readonly thread: WorkerThread
  private readonly onWarning: (warning: LoadWarning) => void
  private task: DecodeTask | null = null

  constructor(thread: WorkerThread, onWarning: (warning: LoadWarning) => void) {
    this.thread = thread
    this.onWarning = onWarning
    thread.onmessage = ({ data }) => this.handleReply(data)
    thread.onerror = (event) => {
      // Otherwise the page's own error handler reports the crash a second time.
      event.preventDefault()
      this.end(new Error(event.message || CRASH_TEXT))
    }
    // Browsers know no `onmessageerror` of a worker.
    thread.addEventListener('messageerror', () => this.end(new Error(UNDELIVERABLE_TEXT)))
  }

  /** Answers the document with the objects that did not come in chunks. */
  decode(
    request: DecodeMessage,
    transfer: Transferable[],
    listener: DecodeListener,
  ): Promise<DecodedDocument | DecodedShare> {
    return new Promise((resolve, reject) => {
      // It may crash while it waits for its share, and would never answer.
      if (this.hasEnded) return reject(this.endReason)
      this.task = { ...listener, resolve, reject }
      this.thread.postMessage(request, transfer)
    })
  }

  /** Gives the worker's memory back. A decode that still runs fails with the reason. */
  end(reason: unknown) {
    if (!this.hasEnded) this.endReason = reason
    this.hasEnded = true
    this.thread.terminate()
    this.task?.reject(reason)
  }

  private handleReply(reply: WorkerReply) {
    if (reply.type === 'warning') {
      this.onWarning(reply.data)
    } else if (reply.type === 'error') {
      this.end(workerError(reply.error))
    } else if (reply.type === 'share') {
      this.task!.onShare(reply)
    } else if (reply.type === 'shares-end') {
      this.task!.onSharesEnd()
    } else if (reply.type === 'decode-chunk') {
      try {
        this.task!.onChunk(unpackList(reply.data.objects), reply.progress)
      } catch (error) {
        this.end(error)
      }
    } else if (reply.type === 'decode') {
      this.task!.resolve(reply.data)
      this.end(null)
    }
  }
}

function workerError(detail: WorkerErrorDetail): Error {
  const error = new Error(detail.message || '3DM解析线程返回未知错误')
  error.name = detail.name || 'Rhino3dmDecodeError'
  for (const key of ['code', 'stack', 'rhinoWasmCoreSha256'] as const) {
    if (detail[key]) Object.assign(error, { [key]: detail[key] })
  }
  return error
}
