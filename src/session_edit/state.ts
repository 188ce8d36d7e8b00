import type { BufferGeometry, Object3D } from 'three'
import { createEditHistory } from './core/edit_history.ts'
import { createGroupRegistry, type GroupRegistry } from './core/group_registry.ts'
import type { EditHistory, ExplosionManager, SurfaceExplosionManager, TransformSnapshot } from './records.ts'

/** This subsystem's slice of the session state. */
export interface SessionEditState {
  /** Objects deleted in the session: by the delete command, with a layer, or replaced by a trim or split. */
  deletedObjects: Set<Object3D>
  /** What the delete command removed: all objects, and the roots that were selected. */
  deleteCommandTargets: Set<Object3D>
  deletedRoots: Set<Object3D>
  deletedLayerIndices: Set<number>

  /** Undo and redo. */
  readonly sessionHistory: EditHistory
  readonly sessionGroupRegistry: GroupRegistry
  surfaceExplosions: SurfaceExplosionManager | null
  curveExplosions: ExplosionManager | null
  /** Id of a temporary group → the family it was joined as. */
  sessionJoinKinds: Map<string, string>

  transformGizmoEnabled: boolean
  /** The user closed the gizmo's panel and goes on with the gizmo. */
  transformPanelClosed: boolean
  gizmoSpace: 'world' | 'local'
  /** Sits at the selection's centre; never a movable root itself. */
  gizmoPivot: Object3D | null
  /** What the gizmos show in the scene. Of the four views only the active one draws it. */
  readonly gizmoHandles: Object3D[]
  /** The pointer that drags a handle; the views don't navigate meanwhile. */
  gizmoPointer: { readonly pointerId: number } | null
  /** Pointers that came down during a drag, or whose drag was given up; all their events are swallowed. */
  gizmoIgnoredPointers: Set<number>
  /** Where an object was before its first transform of the session. */
  sessionTransformOrigins: Map<Object3D, TransformSnapshot>

  /** The command of the open parameter dialog. */
  geometryParameterCommand: '' | 'offset-curve' | 'offset-surface' | 'rebuild'

  /** The direction arrows; null when hidden. */
  directionAnalysisOverlay: Object3D | null
  /** Points, curves and surfaces made in the session, in the scene or not. */
  drawnCurveObjects: Set<Object3D>
  duplicatedEdgeObjects: Set<Object3D>
  /** Geometries made by reversing; ours to dispose. */
  reversedGeometries: Set<BufferGeometry>
}

export function createSessionEditState(): SessionEditState {
  return {
    deletedObjects: new Set(),
    deleteCommandTargets: new Set(),
    deletedRoots: new Set(),
    deletedLayerIndices: new Set(),
    sessionHistory: createEditHistory(),
    sessionGroupRegistry: createGroupRegistry(),
    surfaceExplosions: null,
    curveExplosions: null,
    sessionJoinKinds: new Map(),
    transformGizmoEnabled: false,
    transformPanelClosed: false,
    gizmoSpace: 'world',
    gizmoPivot: null,
    gizmoHandles: [],
    gizmoPointer: null,
    gizmoIgnoredPointers: new Set(),
    sessionTransformOrigins: new Map(),
    geometryParameterCommand: '',
    directionAnalysisOverlay: null,
    drawnCurveObjects: new Set(),
    duplicatedEdgeObjects: new Set(),
    reversedGeometries: new Set(),
  }
}
