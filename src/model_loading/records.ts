import type { Box3, Object3D, Sprite, Vector3 } from 'three'
import type { ModelLayer } from '../base/model/model_tables.ts'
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

/** The file whose model is shown. */
export interface OpenFileInfo {
  readonly name: string
  readonly size: number
  readonly lastModified: number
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

// Size tiers

export type ModelSizeTier = 'normal' | 'large' | 'extreme'

/** Budgets that the display, label, point-cloud and search code reads instead of measuring the model itself. */
export interface ModelPerformanceProfile {
  readonly tier: ModelSizeTier
  readonly maxVisibleLabels: number
  readonly minimumLabelPixels: number
  /** Points that all point clouds together draw. */
  readonly pointBudget: number
  readonly deferSearchIndex: boolean
  readonly annotationsUseLod: boolean
}

/** Judges whether the anchors of a file's dimensions lie away from the model. */
export interface DimensionAnchorReport {
  readonly active: false
  readonly detected: boolean
  readonly reason: '' | 'detached-batch' | 'far-origin-batch'
  readonly dimensionCount: number
  readonly detachedAnchorCount: number
  readonly detachedRatio: number
  readonly farOriginRatio: number
  /** Dimensions whose anchor was repaired while reading the file. */
  readonly individuallyRepaired: number
  readonly quarantinedLineObjects: number
}

// The index of what is shown

export interface AnnotationLabelRecord {
  readonly object: Sprite
  readonly text: string
  readonly lower: string
  /** World position at index time. */
  readonly position: Vector3
}

/** One text, dot, leader or dimension with everything that draws it. */
export interface LogicalAnnotation {
  readonly root: Object3D
  readonly members: readonly Object3D[]
  readonly anchor: Vector3
  /** World box of the lines; may be empty. */
  readonly bounds: Box3
  /** World length that decides how large the label looks. */
  readonly worldSpan: number
  readonly hasScreenSpaceLabel: boolean
  projectedSpanPixels: number
  baseVisible: boolean
  viewportVisible: boolean
  lodVisible: boolean
}

// Layers

export interface LayerTreeNode {
  /** Position in the layer list. */
  readonly index: number
  readonly id: string
  readonly layer: ModelLayer
  parentIndex: number | null
  readonly children: LayerTreeNode[]
  /** 0 for roots. */
  depth: number
}

export interface LayerTree {
  /** The list that the tree was built from, not a copy. */
  readonly layers: ModelLayer[]
  /** One node per layer, at the layer's index. */
  readonly nodes: LayerTreeNode[]
  readonly roots: LayerTreeNode[]
  /** Lower-case layer id → index of the first layer that carries it. */
  readonly indexById: ReadonlyMap<string, number>
}

/** Flags by layer index; an entry wins over the layer's own flag. */
export type LayerOverrides = ReadonlyMap<number, boolean>

/** The live values that decide whether a layer can take new objects. */
export interface LayerTreeState {
  readonly tree: LayerTree | null
  readonly visibility: LayerOverrides
  readonly locked: LayerOverrides
  readonly deletedIndices: ReadonlySet<number>
  readonly isolatedIndices: ReadonlySet<number> | null
}

export interface LayerUsability {
  /** -1 when there is no such layer. */
  readonly index: number
  readonly id: string
  readonly visible: boolean
  readonly locked: boolean
  readonly usable: boolean
  readonly reason:
    | ''
    | 'invalid-layer'
    | 'deleted-layer'
    | 'layer-isolated'
    | 'layer-hidden-and-locked'
    | 'layer-locked'
    | 'layer-hidden'
    | 'no-usable-layer'
    | 'no-layers'
}

export interface CurrentLayer extends LayerUsability {
  readonly source: 'session' | 'fallback' | 'none'
}

export interface RequestedLayer extends LayerUsability {
  readonly source: 'requested'
  readonly ok: boolean
}

/** An item of a layer with the objects that led to it. */
export type LayerSubtreeItem<Item extends object> = Item & {
  readonly key: unknown
  readonly root: Object3D
  readonly sources: Object3D[]
  visible: boolean
  locked: boolean
}

/** The objects of a layer and its sublayers, grouped into what a tap would select. */
export interface LayerSubtreeItems<Item extends object> {
  readonly subtree: ReadonlySet<number>
  readonly items: LayerSubtreeItem<Item>[]
  /** Visible and not locked. */
  readonly selectableItems: LayerSubtreeItem<Item>[]
  readonly stats: {
    readonly matchedSources: number
    readonly total: number
    readonly selected: number
    readonly skippedHidden: number
    readonly skippedLocked: number
    readonly duplicates: number
  }
}

// Isolation and locks

export type IsolationMode = 'normal' | 'ghost' | 'hide'

// Label sprites

export interface LayerState {
  readonly index: number
  readonly id: string
  /** The layer's full path. */
  readonly name: string
  readonly visible: boolean
  readonly locked: boolean
  readonly collapsed: boolean
  /** Empty: the file's own colour. */
  readonly color: string
  /** Among the layers that are shown alone, which may be none; absent while no layers are. */
  readonly isolated?: boolean
}
