import type { Object3D } from 'three'
import type { EdgeLines } from '../base/geometry/feature_edges.ts'
import type { AreaTarget } from './core/area_targets.ts'
import type { SizedMark } from './core/size_batch.ts'
import type { MeasuringTool } from './records.ts'

/** This subsystem's slice of the session state. The marks themselves stand in `session.field.markupRecords`. */
export interface MeasureState {
  /** Chosen before a tool starts, and empty once it is left. */
  measurementLabelStyle: '' | 'annotation' | 'text'
  /** The tool that starts once the style dialog is answered. */
  toolWaitingForStyle: '' | MeasuringTool
  /** The open dialog for the areas of a selection. */
  areaBatchSession: { readonly targets: readonly AreaTarget[]; readonly skippedCount: number } | null
  /** The open batch font-size dialog. */
  batchMeasurementSizeSession: {
    readonly entries: readonly SizedMark[]
    readonly returnFocus: HTMLElement | null
  } | null
  edgeAnalysisActive: boolean
  edgeAnalysisMode: 'naked' | 'all' | 'non-manifold'
  /** The analysed objects. */
  edgeAnalysisTargets: Set<Object3D>
  /** The edges that it found, which are drawn over everything. */
  edgeAnalysisLines: ReadonlyMap<Object3D, EdgeLines>
}

export function createMeasureState(): MeasureState {
  return {
    measurementLabelStyle: '',
    toolWaitingForStyle: '',
    areaBatchSession: null,
    batchMeasurementSizeSession: null,
    edgeAnalysisActive: false,
    edgeAnalysisMode: 'naked',
    edgeAnalysisTargets: new Set(),
    edgeAnalysisLines: new Map(),
  }
}
