import type { ModelPerformanceProfile } from '../open_model/records.ts'
import type { ModelLoader } from './loader/model_loader.ts'

// The open flow

export interface ModelFileDescriptor {
  name: string
  /** Bytes; 0 while no length is known. */
  size: number
  /** Milliseconds since the epoch; 0 when not given. */
  lastModified: number
  type: string
}

/** What a caller hands to `openModel`: the file's facts and ways to read, keep and drop it. */
export interface ModelOpenSource {
  readonly file: Partial<ModelFileDescriptor>
  /** When the user asked for it, on the page's clock; default: now. */
  readonly askedAt?: number
  readonly loadingTitle?: string
  readonly invalidMessage?: string
  readonly errorPrefix?: string
  readBuffer?(task: ModelLoadTask): Promise<ArrayBuffer | Blob> | ArrayBuffer | Blob
  /** Needed for the retry with less memory. */
  readBlob?(task: ModelLoadTask): Promise<Blob> | Blob
  /** Called once after the model is shown. */
  commit?(): HostAnswer | undefined
  /** Called when the open fails. */
  discard?(): void
}

/** A file that the host app hands over. */
export interface IncomingModelFile {
  /** Local address that serves the file. */
  readonly url: string
  readonly name?: string
  readonly size?: number
  readonly type?: string
  /** The host's id of its recent-file record. */
  readonly recentId?: string
  /** The host keeps its copy only after the page commits it. */
  readonly commitRequired?: boolean
  /** When the user asked for it, on the page's clock; noted by the page. */
  readonly askedAt?: number
}

/** A parsed answer of the host app. */
export interface HostAnswer {
  readonly ok?: boolean
  readonly code?: string
  readonly message?: string
  readonly [field: string]: unknown
}

export interface ModelLoadTask {
  readonly file: ModelFileDescriptor
  /** Null before the parser is chosen and after it was released. */
  parserLoader: ModelLoader | null
  parserDecision: ParserChannelDecision | null
  /** From the file size alone. */
  filePolicy: ModelPerformanceProfile
  parserStarted: boolean
  parserRetryCount: number
  loadingStarted: boolean
  /** The user let the previous model go for this open. */
  releasedCurrentModel: boolean
  readonly cancelled: boolean
  /** Never resolves; rejects when the task is cancelled. */
  readonly cancellationPromise: Promise<never>
  /** Calls the function on cancel; the answer takes it off the list again. */
  registerReadCancellation(cancel: (reason: Error) => void): () => void
  configureParser(decision: ParserChannelDecision): ParserChannelDecision
  releaseParser(): void
  throwIfCancelled(): void
  /** False when the task was cancelled before. */
  cancel(): boolean
}

export type ParserChannel = 'wasm32' | 'wasm64' | 'wasm32-stream' | 'blocked'

export interface ParserChannelDecision {
  readonly channel: ParserChannel
  readonly allowed: boolean
  readonly reason:
    | 'within-wasm32-safety-margin'
    | 'memory64-large-model'
    | 'allocation-retry-stream'
    | 'memory64-unavailable'
    | 'device-memory-unknown'
    | 'device-memory-insufficient'
  readonly memory?: DeviceMemoryFacts
  readonly requiredAvailableBytes?: number
  readonly retryableAfterModelRelease?: boolean
}

export interface DeviceMemoryFacts {
  readonly totalBytes: number
  readonly availableBytes: number
  readonly lowMemory: boolean
  readonly nativeFactsAvailable: boolean
}

/** The long-parse prompt; every change makes a new record. */
export interface ParseWaitState {
  readonly fileName: string
  readonly fileBytes: number
  /** Monotonic milliseconds; 0 before the parse began. */
  readonly parseStartedAt: number
  readonly promptShown: boolean
  readonly cancelled: boolean
}

export interface LoadingProgress {
  /** Monotonic milliseconds; 0 while the loading screen is hidden. */
  startedAt: number
  stage: 1 | 2 | 3 | 4
  /** 0 to 100. */
  progress: number
  timer: ReturnType<typeof setInterval> | null
  parseWait: ParseWaitState
}

/** The open that is running or that failed last, kept in local storage. */
export interface ModelLoadJournalEntry {
  readonly status: 'pending' | 'failed'
  readonly name: string
  readonly stage: string
  readonly message?: string
  readonly memoryLimited?: boolean
}
