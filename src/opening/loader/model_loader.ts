import type { Group, Mesh, Texture } from 'three'
import type { LoadWarning } from '../../base/model/decoded_document.ts'
import { tablesOf } from '../../base/model/model_tables.ts'
import { type DisplayQuality, normalizeDisplayQuality } from '../../base/view/settings_record.ts'
import { LabelMaker } from '../../open_model/labels/label_sprites.ts'
import { CUT_FROM_BYTES } from '../../parse_worker/core/decode_budgets.ts'
import type { DecodeMessage, DecodeProgress, WorkerThread } from '../../parse_worker/messages.ts'
import { DecodeWorker } from '../core/decode_worker.ts'
import { makeLoadCancelledError } from '../core/load_errors.ts'
import { letPageWork, pause } from '../core/load_task.ts'
import { SharedMaterials } from '../core/shared_materials.ts'
import { type CoreLibrary, type DocumentReadMode, loadCoreLibrary } from './core_library.ts'
import { type DeviceStrength, decodeTogether, mostReaders } from './decode_together.ts'
import { SceneBuilder } from './scene_builder.ts'

export interface DecodeOptions {
  /** Send objects while the file is still being read. */
  streamObjects?: boolean
  /** Source objects per message; 512 when not given. */
  objectChunkSize?: number
  onProgress?: (progress: DecodeProgress) => void
  /** The workers have ended; the scene is not yet complete. */
  onRead?: () => void
  /** Gives a texture to the graphics card before the scene is complete. */
  sendTexture?: (texture: Texture) => void
  /** Gets each mesh while the file is still being read. */
  lookAhead?: (mesh: Mesh) => void
}

/** What the loader takes from its surroundings; tests hand in stand-ins. */
export interface LoaderSurroundings {
  loadLibrary: typeof loadCoreLibrary
  startThread: (scriptAddress: string) => WorkerThread
  device: DeviceStrength
}

const browser: LoaderSurroundings = {
  loadLibrary: loadCoreLibrary,
  startThread: (scriptAddress) => new Worker(scriptAddress),
  device: globalThis.navigator ?? {},
}

const READ_MODES: readonly DocumentReadMode[] = ['buffer', 'incremental-blob']

/**
 * A file of this size gets no scene objects before the worker has ended and the browser had time to take back its memory.
 */
const LARGE_SOURCE_BYTES = 48 * 1024 * 1024
const MEMORY_RETURN_MS = 180

/**
 * Reads one 3DM file: fetches a build of the reading core, decodes on a worker and builds the scene objects. Every open has
 * a loader of its own.
 */
export class ModelLoader {
  /** The folder of the core's build, with its final "/". */
  libraryPath = ''
  documentReadMode: DocumentReadMode = 'buffer'
  displayQuality: DisplayQuality = 'balanced'
  /** Of the worker and of scene building, in the order they came. */
  warnings: LoadWarning[] = []
  /** The core could not be fetched, and with this loader it never will be. */
  coreFailed = false

  private readonly surroundings: LoaderSurroundings
  private library: Promise<CoreLibrary> | null = null
  private workers: DecodeWorker[] = []
  private isCancelled = false
  /** Object address of the worker program. */
  private workerSourceURL = ''

  constructor(surroundings: LoaderSurroundings = browser) {
    this.surroundings = surroundings
  }

  setLibraryPath(path: string): this {
    this.libraryPath = path
    return this
  }

  /** Fixed from the first decode on. */
  setDocumentReadMode(mode: DocumentReadMode): this {
    if (!READ_MODES.includes(mode)) throw new RangeError('Unsupported 3DM document read mode')
    if (this.library) {
      throw new Error('3DM document read mode must be set before library initialization')
    }
    this.documentReadMode = mode
    return this
  }

  setDisplayQuality(quality: DisplayQuality): this {
    this.displayQuality = normalizeDisplayQuality(quality)
    return this
  }

  /**
   * Fetches the core and starts the workers while the file is still being read, as many as one of `bytes` needs. A failure shows
   * when the decode asks for the same core.
   */
  warmUp(bytes?: number): this {
    this.loadCoreLibrary()
      .then((library) => {
        if (!this.isCancelled) this.startWorkers(library, this.countReaders(bytes))
      })
      .catch(() => {
        this.coreFailed = true
      })
    return this
  }

  /** Reads the file and builds its scene. A buffer moves into the worker and is empty afterwards. */
  async decodeObjects(source: ArrayBuffer | Blob, options: DecodeOptions = {}): Promise<Group> {
    const content = this.contentOf(source)
    const bytes = source instanceof Blob ? source.size : source.byteLength
    const library = await this.loadCoreLibrary()
    this.throwIfCancelled()
    // One that was started ahead may have crashed while the file was read.
    this.workers = this.workers.filter(({ hasEnded }) => !hasEnded)
    this.startWorkers(library, this.countReaders(bytes))
    const request: DecodeMessage = {
      type: 'decode',
      ...content,
      displayQuality: this.displayQuality,
      streamObjects: options.streamObjects === true,
      objectChunkSize: Number(options.objectChunkSize) || 512,
    }
    const labels = new LabelMaker(undefined, options.sendTexture)
    const builder = new SceneBuilder(labels, this.warnings, options.lookAhead)
    const isLarge = bytes >= LARGE_SOURCE_BYTES
    const rest = async () => {
      await letPageWork()
      this.throwIfCancelled()
    }
    const document = await decodeTogether(this.workers, request, (records, progress) => {
      builder.addRecords(records)
      // The build below reports a failure.
      if (!isLarge) builder.convertRecords(rest).catch(() => {})
      options.onProgress?.(progress)
    })
    this.throwIfCancelled()
    options.onRead?.()
    await (isLarge ? pause(MEMORY_RETURN_MS) : letPageWork())
    const root = await builder.buildRoot(document, new SharedMaterials(), rest)
    this.warnings = tablesOf(root).warnings!
    if (this.warnings.length > 0) console.warn('3DM:', this.warnings)
    return root
  }

  /** Ends everything in flight, for good. */
  cancelPendingTasks(reason: Error) {
    this.isCancelled = true
    for (const worker of this.workers) worker.end(reason)
  }

  /** Ends the worker and frees what it was started from. */
  dispose() {
    this.cancelPendingTasks(new Error('3DM解析器已释放'))
    URL.revokeObjectURL(this.workerSourceURL)
  }

  private contentOf(source: ArrayBuffer | Blob): Pick<DecodeMessage, 'blob' | 'buffer'> {
    if (this.documentReadMode === 'buffer') {
      if (source instanceof ArrayBuffer) return { buffer: source }
      throw new TypeError('3DM reading requires an ArrayBuffer')
    }
    if (source instanceof Blob) return { blob: source }
    throw new TypeError('Incremental 3DM reading requires a Blob')
  }

  private loadCoreLibrary(): Promise<CoreLibrary> {
    this.library ??= this.surroundings.loadLibrary(this.libraryPath, this.documentReadMode)
    return this.library
  }

  private countReaders(bytes = CUT_FROM_BYTES): number {
    // In slices a file is read for want of memory.
    const isWorthIt = bytes >= CUT_FROM_BYTES && bytes < LARGE_SOURCE_BYTES
    return isWorthIt && this.documentReadMode === 'buffer' ? mostReaders(this.surroundings.device) : 1
  }

  /** Starts the missing ones, and ends those too many. */
  private startWorkers(library: CoreLibrary, count: number) {
    for (const worker of this.workers.splice(count)) worker.end(null)
    while (this.workers.length < count) this.workers.push(this.startWorker(library))
  }

  private startWorker({ wasmBinary, workerScript }: CoreLibrary): DecodeWorker {
    this.workerSourceURL ||= URL.createObjectURL(workerScript)
    const thread = this.surroundings.startThread(this.workerSourceURL)
    thread.postMessage({ type: 'init', libraryConfig: { wasmBinary } })
    return new DecodeWorker(thread, (warning) => this.warnings.push(warning))
  }

  private throwIfCancelled() {
    if (this.isCancelled) throw makeLoadCancelledError('3DM解析任务已取消')
  }
}
