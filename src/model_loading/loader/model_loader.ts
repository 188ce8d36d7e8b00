import { type Group, Loader, type LoadingManager } from 'three'
import type { DecodeMessage, DecodeProgress, InitMessage } from '../../parse_worker/messages.ts'
import type { LoadWarning } from '../../parse_worker/records.ts'
import { type DisplayQuality, normalizeDisplayQuality } from '../../shell/core/settings_record.ts'
import { makeLoadCancelledError } from '../core/load_errors.ts'
import { pause } from '../core/load_task.ts'
import { tablesOf } from '../core/model_tables.ts'
import { SharedMaterials } from '../core/shared_materials.ts'
import { WorkerPool, type WorkerThread } from '../core/worker_pool.ts'
import { type CoreLibrary, type DocumentReadMode, loadCoreLibrary } from './core_library.ts'
import { LabelMaker } from './label_sprites.ts'
import { SceneBuilder } from './scene_builder.ts'

export interface DecodeOptions {
  /** Send objects while the file is still being read. */
  streamObjects?: boolean
  /** Source objects per message; 512 when not given. */
  objectChunkSize?: number
  onProgress?: (progress: DecodeProgress) => void
}

/** What the loader takes from its surroundings; tests hand in stand-ins. */
export interface LoaderSurroundings {
  loadLibrary: typeof loadCoreLibrary
  startThread: (scriptAddress: string) => WorkerThread
}

const browser: LoaderSurroundings = {
  loadLibrary: loadCoreLibrary,
  startThread: (scriptAddress) => new Worker(scriptAddress),
}

const READ_MODES: readonly DocumentReadMode[] = ['buffer', 'incremental-blob']

/**
 * A file of this size gets no scene objects before the worker has ended and the browser had time to take back its memory.
 */
const LARGE_SOURCE_BYTES = 48 * 1024 * 1024
const MEMORY_RETURN_MS = 180

/**
 * Reads 3DM files: fetches a build of the reading core, decodes on a worker and builds the scene objects. Every open has
 * a loader of its own.
 */
export class ModelLoader extends Loader<Group> {
  /** The folder of the core's build, with its final "/". */
  libraryPath = ''
  documentReadMode: DocumentReadMode = 'buffer'
  displayQuality: DisplayQuality = 'balanced'
  readonly materials = new SharedMaterials()
  readonly labels = new LabelMaker()
  /** Of the worker and of scene building, in the order they came. */
  warnings: LoadWarning[] = []

  /** The core could not be fetched, and with this loader it never will be. */
  coreFailed = false

  private readonly surroundings: LoaderSurroundings
  private readonly workerPool: WorkerPool
  private workerNextTaskID = 1
  /** Moves on with every cancellation; a decode that began before ends as soon as it notices. */
  private workerGeneration = 0
  private libraryPending: Promise<void> | null = null
  private library: CoreLibrary | null = null
  /** Object address of the worker program. */
  private workerSourceURL = ''

  constructor(surroundings: LoaderSurroundings = browser, manager?: LoadingManager) {
    super(manager)
    this.surroundings = surroundings
    this.workerPool = new WorkerPool(
      () => this.startWorker(),
      (warning) => this.warnings.push(warning),
    )
  }

  setLibraryPath(path: string): this {
    this.libraryPath = path
    return this
  }

  /** Fixed from the first decode on. */
  setDocumentReadMode(mode: DocumentReadMode): this {
    if (!READ_MODES.includes(mode)) throw new RangeError('Unsupported 3DM document read mode')
    if (this.libraryPending) {
      throw new Error('3DM document read mode must be set before library initialization')
    }
    this.documentReadMode = mode
    return this
  }

  setDisplayQuality(quality: DisplayQuality): this {
    this.displayQuality = normalizeDisplayQuality(quality)
    return this
  }

  setWorkerLimit(limit: number): this {
    this.workerPool.workerLimit = limit
    return this
  }

  /**
   * Fetches the core and starts a worker while the file is still being read. A failure shows when the decode asks for the
   * same core.
   */
  warmUp(): this {
    const generation = this.workerGeneration
    this.loadCoreLibrary()
      .then(() => {
        if (generation === this.workerGeneration) this.workerPool.warmUp()
      })
      .catch(() => {
        this.coreFailed = true
      })
    return this
  }

  /** Reads a file and builds its scene. A buffer moves into the worker and is empty afterwards. */
  async decodeObjects(source: ArrayBuffer | Blob, options: DecodeOptions = {}): Promise<Group> {
    const content = this.contentOf(source)
    const bytes = source instanceof Blob ? source.size : source.byteLength
    const generation = this.workerGeneration
    await this.loadCoreLibrary()
    this.throwIfCancelledSince(generation)
    const request: DecodeMessage = {
      type: 'decode',
      id: this.workerNextTaskID++,
      ...content,
      displayQuality: this.displayQuality,
      streamObjects: options.streamObjects === true,
      objectChunkSize: Number(options.objectChunkSize) || 512,
    }
    const builder = new SceneBuilder(this.labels, this.warnings)
    const isLarge = bytes >= LARGE_SOURCE_BYTES
    const transfer = content.buffer ? [content.buffer] : []
    const rest = async () => {
      // In the background a timer waits for a second, and nobody looks at the page.
      if (!globalThis.document?.hidden) await pause(0)
      this.throwIfCancelledSince(generation)
    }
    const document = await this.workerPool.decode(request, transfer, (records, progress) => {
      builder.addRecords(records)
      // The build below reports a failure.
      if (!isLarge) builder.convertRecords(rest).catch(() => {})
      options.onProgress?.(progress)
    })
    await pause(isLarge ? MEMORY_RETURN_MS : 0)
    const root = await builder.buildRoot(document, this.materials, rest)
    this.warnings = tablesOf(root).warnings!
    if (this.warnings.length > 0) console.warn('3DM:', this.warnings)
    return root
  }

  /** Ends everything in flight; the answer is the number of workers ended. */
  cancelPendingTasks(reason?: unknown): number {
    const error = reason instanceof Error ? reason : new Error(String(reason || '3DM解析任务已取消'))
    this.workerGeneration++
    return this.workerPool.cancelAll(error)
  }

  /** Ends the workers and frees what they were started from. The next decode fetches it again. */
  dispose() {
    this.cancelPendingTasks(new Error('3DM解析器已释放'))
    if (this.workerSourceURL) URL.revokeObjectURL(this.workerSourceURL)
    this.workerSourceURL = ''
    this.library = null
    this.libraryPending = null
    this.labels.forgetTextures()
  }

  private contentOf(source: ArrayBuffer | Blob): Pick<DecodeMessage, 'blob' | 'buffer'> {
    if (this.documentReadMode === 'buffer') {
      if (source instanceof ArrayBuffer) return { buffer: source }
      throw new TypeError('3DM reading requires an ArrayBuffer')
    }
    if (source instanceof Blob) return { blob: source }
    throw new TypeError('Incremental 3DM reading requires a Blob')
  }

  private loadCoreLibrary(): Promise<void> {
    this.libraryPending ??= this.surroundings
      .loadLibrary(this.libraryPath, this.documentReadMode, this.manager)
      .then((library) => {
        this.library = library
      })
    return this.libraryPending
  }

  private startWorker(): WorkerThread {
    const { wasmBinary, workerScript } = this.library!
    this.workerSourceURL ||= URL.createObjectURL(workerScript)
    const thread = this.surroundings.startThread(this.workerSourceURL)
    thread.postMessage({ type: 'init', libraryConfig: { wasmBinary } } satisfies InitMessage)
    return thread
  }

  private throwIfCancelledSince(generation: number) {
    if (generation !== this.workerGeneration) throw makeLoadCancelledError('3DM解析任务已取消')
  }
}
