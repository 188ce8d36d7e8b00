import type { BufferGeometry, Object3D } from 'three'
import type { ObjectSearchRecord } from '../base/model/object_search_record.ts'
import { createParseWaitState } from './core/load_task.ts'
import { buildModelPerformanceProfile } from './core/size_tiers.ts'
import type {
  AnnotationLabelRecord,
  IsolationMode,
  LayerTree,
  LoadingProgress,
  LogicalAnnotation,
  ModelLoadTask,
  ModelPerformanceProfile,
  OpenFileInfo,
} from './records.ts'

/**
 * This subsystem's slice of the session state. The objects and layers removed in the session (`deletedObjects`,
 * `deletedLayerIndices`) stand in `session.edit`.
 */
export interface ModelLoadingState {
  // The open model

  /** Root of the shown model. Every walk up from an object stops there. */
  currentModel: Object3D | null
  openFileInfo: OpenFileInfo | null
  /** The load in progress. */
  activeModelLoad: ModelLoadTask | null
  /** The model that comes is not complete yet: nobody may draw it, or ask what it holds. */
  isInstalling: boolean
  modelPerformancePolicy: ModelPerformanceProfile
  loadingProgress: LoadingProgress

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

  // The label level of detail and the point budget

  annotationLabelTimer: ReturnType<typeof setTimeout> | null
  /** Monotonic milliseconds; 0 before the first pass. */
  lastAnnotationLabelUpdate: number
  vertexCountCache: WeakMap<BufferGeometry, number>

  // Layers

  layerTree: LayerTree | null
  /** Layer index → shown in this session. */
  layerVisibilityOverrides: Map<number, boolean>
  /** Layer index → locked in this session. */
  layerLockOverrides: Map<number, boolean>
  /** Ids of the tree nodes whose children the panel hides. */
  collapsedLayerIds: Set<string>
  /** Null while no layer is isolated. */
  isolatedLayerIndices: ReadonlySet<number> | null
  /** Layer index → "#" and six hexadecimal digits. */
  layerSessionColors: Map<number, string>
  /** The layer that takes objects drawn in the session. */
  currentLayerId: string
  currentLayerIndex: number
  /** The layer that the action sheet or its dialog is about; -1 when both are closed. */
  layerActionSheetIndex: number
  layerEditAction: '' | 'rename' | 'create' | 'delete'
  layerDialogReturnFocus: HTMLElement | null

  // Locks, isolation and hiding

  /** Object → locked (true) or unlocked (false) by the user. */
  objectLockOverrides: Map<Object3D, boolean>
  isolationMode: IsolationMode
  /** What "hide" keeps visible. */
  isolatedObjects: Set<Object3D>
  hiddenObjects: Set<Object3D>
  /** Objects that the file hides are shown too. */
  showAllOverride: boolean
}

export function createModelLoadingState(): ModelLoadingState {
  return {
    currentModel: null,
    openFileInfo: null,
    activeModelLoad: null,
    isInstalling: false,
    modelPerformancePolicy: buildModelPerformanceProfile(),
    loadingProgress: {
      startedAt: 0,
      stage: 1,
      progress: 0,
      timer: null,
      parseWait: createParseWaitState(),
    },
    renderableObjects: [],
    objectRecords: [],
    annotationLabelRecords: [],
    logicalAnnotations: [],
    modelHasHiddenObjects: false,
    modelHasOwnDisplayModes: false,
    isBuilding: new WeakMap(),
    annotationLabelTimer: null,
    lastAnnotationLabelUpdate: 0,
    vertexCountCache: new WeakMap(),
    layerTree: null,
    layerVisibilityOverrides: new Map(),
    layerLockOverrides: new Map(),
    collapsedLayerIds: new Set(),
    isolatedLayerIndices: null,
    layerSessionColors: new Map(),
    currentLayerId: '',
    currentLayerIndex: -1,
    layerActionSheetIndex: -1,
    layerEditAction: '',
    layerDialogReturnFocus: null,
    objectLockOverrides: new Map(),
    isolationMode: 'normal',
    isolatedObjects: new Set(),
    hiddenObjects: new Set(),
    showAllOverride: false,
  }
}
