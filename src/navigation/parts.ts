import type { Object3D } from 'three'
import type { ViewKey } from '../base/view/view_keys.ts'
import type { ViewCamera } from '../views/records.ts'
import type { NavigationServices } from './services.ts'

/** The services, and what the modules of this folder call of each other besides. */
export interface NavigationParts extends NavigationServices {
  /** Applies a preset and the current tool's finger and mouse mapping; without a preset only the mapping. */
  applyViewPreset(preset?: ViewKey, options?: { recoverOrbitInput?: boolean }): void

  /** Parallel views show all that is switched on again. */
  coverFocus(): void

  /**
   * After something was hidden or shown: a view in which nothing is left shows what is visible, and one that has only a speck of it
   * and nothing of what was `shown`.
   */
  keepModelInSight(shown?: readonly Object3D[]): void

  updateAxisGizmoVisibility(): void

  /** Applies length, line width and corner of the settings. */
  applyAxisGizmoSettings(): void

  configureQuadViewControls(view: ViewKey): void

  /** No gizmo drag, quad view or dialog stands against navigating in the single view. */
  canEnableMainOrbitControls(): boolean

  /** Draws the axis gizmos of the quad views that changed. */
  drawQuadViewAxisGizmos(force?: boolean): void

  /** Gives the single view its own display mode back, if it still wears that of one of the four. */
  leaveEnlargedView(): void

  /** The view's camera, sized for a cell of that many pixels. */
  resizeQuadViewCamera(view: ViewKey, width: number, height: number): ViewCamera

  /** Back to four views that were never fitted. */
  resetQuadViews(): void
}
