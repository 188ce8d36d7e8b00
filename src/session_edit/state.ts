import type { BufferGeometry, Object3D } from 'three'
import { createEditHistory } from './core/edit_history.ts'
import type { SizedMark } from './core/size_batch.ts'
import type { EditHistory, TransformSnapshot } from './records.ts'

/** This folder's slice of the session state. */
export interface SessionEditState {
  /** The open batch font-size dialog. */
  batchMeasurementSizeSession: {
    readonly entries: readonly SizedMark[]
    readonly returnFocus: HTMLElement | null
  } | null

  /** Undo and redo. */
  readonly sessionHistory: EditHistory

  /** What the delete command removed: all objects, and the roots that were selected. */
  readonly deleteCommandTargets: Set<Object3D>
  readonly deletedRoots: Set<Object3D>

  transformGizmoEnabled: boolean
  /** The user closed the gizmo's panel and goes on with the gizmo. */
  transformPanelClosed: boolean
  gizmoSpace: 'world' | 'local'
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
    batchMeasurementSizeSession: null,
    sessionHistory: createEditHistory(),
    deleteCommandTargets: new Set(),
    deletedRoots: new Set(),
    transformGizmoEnabled: false,
    transformPanelClosed: false,
    gizmoSpace: 'world',
    gizmoIgnoredPointers: new Set(),
    sessionTransformOrigins: new Map(),
    geometryParameterCommand: '',
    directionAnalysisOverlay: null,
    drawnCurveObjects: new Set(),
    duplicatedEdgeObjects: new Set(),
    reversedGeometries: new Set(),
  }
}
