import type { Object3D } from 'three'
import type { RenderPassCache, SharedAnswers } from '../base/model/ancestor_cache.ts'
import type { FieldComponentRecord } from '../base/model/component_record.ts'
import type { ObjectSearchRecord } from '../base/model/object_search_record.ts'
import type { SelectionItem } from '../base/model/selection_item.ts'
import { buildModelPerformanceProfile } from './core/size_tiers.ts'
import type {
  AnnotationLabelRecord,
  IsolationMode,
  LayerTree,
  LogicalAnnotation,
  ModelPerformanceProfile,
  OpenFileInfo,
} from './records.ts'

/** Answers shared by all objects of one select-all. */
export interface SelectAllCache {
  readonly model: Object3D
  readonly values: SharedAnswers<Object3D, readonly Object3D[]>
  /** Selection items by block instance or group. */
  readonly items: SharedAnswers<object, unknown>
}

/** This folder's slice of the session state. */
export interface OpenModelState {
  // The open model

  /** Root of the shown model. Every walk up from an object stops there. */
  currentModel: Object3D | null
  openFileInfo: OpenFileInfo | null
  /** The model that comes is not complete yet: nobody may draw it, or ask what it holds. */
  isInstalling: boolean
  modelPerformancePolicy: ModelPerformanceProfile

  // The index of the open model

  /** Every mesh, line, point cloud and sprite, parents before their children. */
  renderableObjects: Object3D[]
  /** One record per renderable that is no annotation. */
  objectRecords: ObjectSearchRecord[]
  annotationLabelRecords: AnnotationLabelRecord[]
  logicalAnnotations: LogicalAnnotation[]
  /** The file itself hides at least one object. */
  modelHasHiddenObjects: boolean
  /** The file has display modes for single objects. */
  modelHasOwnDisplayModes: boolean
  /** Placed blocks → whether a whole building was drawn in them, as far as somebody asked. */
  isBuilding: WeakMap<Object3D, boolean>

  // Layers

  layerTree: LayerTree | null
  /** Layer index → shown in this session. */
  layerVisibilityOverrides: Map<number, boolean>
  /** Layer index → locked in this session. */
  layerLockOverrides: Map<number, boolean>
  /** Ids of the tree nodes whose children the panel hides. */
  collapsedLayerIds: Set<string>
  /** The layers that are shown alone, which may be none; null while no layers are. */
  isolatedLayerIndices: ReadonlySet<number> | null
  /** Layer index → "#" and six hexadecimal digits. */
  layerSessionColors: Map<number, string>
  /** The layer that takes objects drawn in the session. */
  currentLayerId: string
  currentLayerIndex: number

  // What is hidden, isolated, locked and deleted

  /** The words that an object must have to be shown. */
  filterTerms: readonly string[]
  /** Object → locked (true) or unlocked (false) by the user. */
  objectLockOverrides: Map<Object3D, boolean>
  isolationMode: IsolationMode
  /** What "hide" keeps visible. */
  isolatedObjects: Set<Object3D>
  hiddenObjects: Set<Object3D>
  /** Objects that the file hides are shown too. */
  showAllOverride: boolean
  /** What the user deleted, or an edit replaced or took back. All of it may return. */
  deletedObjects: Set<Object3D>
  /** They are gone with all that is on them. */
  deletedLayerIndices: Set<number>

  // The selection

  /** In the order in which they were selected. */
  selectionItems: readonly SelectionItem[]
  /** Root of the first item. */
  primarySelectedObject: Object3D | null
  /** Every highlighted object: the members of all items. */
  selectedMembers: Set<Object3D>
  /** The roots of several items or of a group; empty for a single plain object. */
  selectionRoots: readonly Object3D[]
  /** How the selection was made; empty for a single plain object. */
  selectionKind: string
  selectionDisplayName: string
  /** The panel-number component record of a single item. */
  selectedComponentRecord: FieldComponentRecord | null

  // The components that were found in the model

  /** Decides whether a tap selects a whole group of the file. */
  fieldRecordByObject: WeakMap<Object3D, FieldComponentRecord>
  /** The annotations of the model that give a component its number. */
  componentByLabel: WeakMap<Object3D, FieldComponentRecord>

  // While a pass over many objects runs

  renderPassCache: RenderPassCache | null
  selectAllCache: SelectAllCache | null
}

export function createOpenModelState(): OpenModelState {
  return {
    currentModel: null,
    openFileInfo: null,
    isInstalling: false,
    modelPerformancePolicy: buildModelPerformanceProfile(),
    renderableObjects: [],
    objectRecords: [],
    annotationLabelRecords: [],
    logicalAnnotations: [],
    modelHasHiddenObjects: false,
    modelHasOwnDisplayModes: false,
    isBuilding: new WeakMap(),
    layerTree: null,
    layerVisibilityOverrides: new Map(),
    layerLockOverrides: new Map(),
    collapsedLayerIds: new Set(),
    isolatedLayerIndices: null,
    layerSessionColors: new Map(),
    currentLayerId: '',
    currentLayerIndex: -1,
    filterTerms: [],
    objectLockOverrides: new Map(),
    isolationMode: 'normal',
    isolatedObjects: new Set(),
    hiddenObjects: new Set(),
    showAllOverride: false,
    deletedObjects: new Set(),
    deletedLayerIndices: new Set(),
    selectionItems: [],
    primarySelectedObject: null,
    selectedMembers: new Set(),
    selectionRoots: [],
    selectionKind: '',
    selectionDisplayName: '',
    selectedComponentRecord: null,
    fieldRecordByObject: new WeakMap(),
    componentByLabel: new WeakMap(),
    renderPassCache: null,
    selectAllCache: null,
  }
}
