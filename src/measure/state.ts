import type { Object3D } from 'three'
import type { AreaTarget } from './core/area_targets.ts'
import type { MeasuringTool } from './records.ts'

/** This folder's slice of the session state. */
export interface MeasureState {
  /** Chosen before a tool starts, and empty once it is left. */
  measurementLabelStyle: '' | 'annotation' | 'text'
  /** The tool that starts once the style dialog is answered. */
  toolWaitingForStyle: '' | MeasuringTool
  /** The open dialog for the areas of a selection. */
  areaBatchSession: { readonly targets: readonly AreaTarget[]; readonly skippedCount: number } | null
  edgeAnalysisActive: boolean
  edgeAnalysisMode: 'naked' | 'all' | 'non-manifold'
  /** The analysed objects. */
  edgeAnalysisTargets: Set<Object3D>
}

export function createMeasureState(): MeasureState {
  return {
    measurementLabelStyle: '',
    toolWaitingForStyle: '',
    areaBatchSession: null,
    edgeAnalysisActive: false,
    edgeAnalysisMode: 'naked',
    edgeAnalysisTargets: new Set(),
  }
}
