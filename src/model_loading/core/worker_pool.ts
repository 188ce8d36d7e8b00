import type {
  DecodeMessage,
  DecodeProgress,
  WorkerErrorDetail,
  WorkerReply,
} from '../../parse_worker/messages.ts'
import type { DecodedDocument, DecodedObjectRecord, LoadWarning } from '../../parse_worker/records.ts'

/** What the pool needs of a worker thread. */
export type WorkerThread = Pick<
  Worker,
  'postMessage' | 'terminate' | 'onmessage' | 'onerror' | 'onmessageerror'
>

/** Records that arrive ahead of the document, in order. */
type ChunkListener = (records: DecodedObjectRecord[], progress: DecodeProgress) => void

interface DecodeTask {
  request: DecodeMessage
  transfer: Transferable[]
  onChunk: ChunkListener
  resolve: (document: DecodedDocument) => void
  reject: (error: unknown) => void
}

interface PoolWorker {
  thread: WorkerThread
  task: DecodeTask | null
}

const CRASH_TEXT = '3DM解析线程异常退出，可能是模型过大或手机可用内存不足'
const UNDELIVERABLE_TEXT = '3DM解析结果过大，无法从解析线程传回；请使用大文件性能模式'

/**
 * The parse workers of one loader. A parse worker reads one file and then ends, so a worker never gets a second task: a
 * decode that finds as many workers busy as are allowed waits until one has left.
 */
export class WorkerPool {
  workerLimit = 4
  private readonly workers: PoolWorker[] = []
  private readonly waiting: DecodeTask[] = []
  private readonly startThread: () => WorkerThread
  private readonly onWarning: (warning: LoadWarning) => void

  constructor(startThread: () => WorkerThread, onWarning: (warning: LoadWarning) => void) {
    this.startThread = startThread
    this.onWarning = onWarning
  }

  /** Answers the document with the objects that did not come in chunks. */
  decode(request: DecodeMessage, transfer: Transferable[], onChunk: ChunkListener): Promise<DecodedDocument> {
    return new Promise((resolve, reject) => {
      this.waiting.push({ request, transfer, onChunk, resolve, reject })
      this.startWaitingTasks()
    })
  }

  /** Starts a worker ahead of its task, so that the reading core is up when the file's bytes arrive. */
  warmUp() {
    if (this.workers.length === 0) this.addWorker()
  }

  /** Ends every worker and every waiting task with the error; the answer is the number of workers ended. */
  cancelAll(error: unknown): number {
    const workers = [...this.workers]
    for (const task of this.waiting.splice(0)) task.reject(error)
    for (const worker of workers) this.discardWorker(worker, error)
    return workers.length
  }

  private startWaitingTasks() {
    while (this.waiting.length > 0) {
      const idle = this.workers.find((worker) => !worker.task)
      if (!idle && this.workers.length >= this.workerLimit) return
      const task = this.waiting.shift()!
      try {
        const worker = idle ?? this.addWorker()
        worker.thread.postMessage(task.request, task.transfer)
        worker.task = task
      } catch (error) {
        task.reject(error)
      }
    }
  }

  private addWorker(): PoolWorker {
    const worker: PoolWorker = { thread: this.startThread(), task: null }
    worker.thread.onmessage = ({ data }) => this.handleReply(worker, data)
    worker.thread.onerror = (event) => {
      // Otherwise the page's own error handler reports the crash a second time.
      event.preventDefault()
      this.discardWorker(worker, new Error(event.message || CRASH_TEXT))
    }
    worker.thread.onmessageerror = () => this.discardWorker(worker, new Error(UNDELIVERABLE_TEXT))
    this.workers.push(worker)
    return worker
  }

  private handleReply(worker: PoolWorker, reply: WorkerReply) {
    if (reply.type === 'warning') return this.onWarning(reply.data)
    if (reply.type === 'error') return this.discardWorker(worker, workerError(reply.error))
    const { task } = worker
    if (!task || task.request.id !== reply.id) return
    if (reply.type === 'decode-chunk') {
      try {
        task.onChunk(reply.data.objects, reply.progress)
      } catch (error) {
        this.discardWorker(worker, error)
      }
    } else if (reply.type === 'decode') {
      this.removeWorker(worker)
      task.resolve(reply.data)
    }
  }

  private discardWorker(worker: PoolWorker, error: unknown) {
    if (this.removeWorker(worker)) worker.task?.reject(error)
  }

  /** False when the worker had left already: whatever it still reports counts no more. */
  private removeWorker(worker: PoolWorker): boolean {
    const index = this.workers.indexOf(worker)
    if (index < 0) return false
    this.workers.splice(index, 1)
    worker.thread.terminate()
    this.startWaitingTasks()
    return true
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
