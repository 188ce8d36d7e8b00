import type { Box3, Object3D, Sprite, Vector3 } from 'three'
import type { ModelLayer } from '../base/model/model_tables.ts'
import type { SessionGroup } from '../base/model/selection_item.ts'

/** The file whose model is shown. */
export interface OpenFileInfo {
  readonly name: string
  readonly size: number
  readonly lastModified: number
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
}

// Layers

export interface LayerTreeNode {
  /** Position in the layer list. */
  readonly index: number
  readonly id: string
  readonly layer: ModelLayer
  readonly parentIndex: number | null
  readonly children: readonly LayerTreeNode[]
  /** 0 for roots. */
  readonly depth: number
}

export interface LayerTree {
  /** The list that the tree was built from, not a copy. */
  readonly layers: readonly ModelLayer[]
  /** One node per layer, at the layer's index. */
  readonly nodes: readonly LayerTreeNode[]
  readonly roots: readonly LayerTreeNode[]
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

/** A grouping of the file: a block instance, a file group. */
export interface ImportedGrouping {
  readonly owner: object
  readonly kind?: string
  /** Identity of the grouping; the owner when absent. */
  readonly key?: unknown
  readonly roots?: readonly Object3D[] | null
  readonly members?: readonly Object3D[] | null
}

export interface GroupingOptions {
  /** The file's grouping that an object belongs to. */
  importedGroupingOf?: (object: Object3D) => ImportedGrouping | null
  /** The root of an object that belongs to no grouping. */
  leafRootOf?: (object: Object3D) => Object3D | null
  membersOf?: (object: Object3D) => readonly Object3D[]
  keyOf?: (object: Object3D) => unknown
  canTransform?: (object: Object3D) => boolean
  /** Upward walks end here; not tested itself. */
  stopAt?: Object3D | null
}

/** What a picked object stands for. */
export interface GroupingResolution {
  /** "temporary-group", "object", or the kind of the file's grouping. */
  readonly kind: string
  readonly key: unknown
  readonly roots: readonly Object3D[]
  readonly members: readonly Object3D[]
  readonly group?: SessionGroup
  readonly owner?: object
}
