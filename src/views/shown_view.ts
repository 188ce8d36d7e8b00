/*
 * Changes which views are shown by writing to the shared state in `session.views`; nothing is
 * drawn here. Two methods also answer whether anything changed, so that callers can skip follow-up
 * work.
 */
import type { DisplayMode } from '../base/view/display_modes.ts'
import type { ViewKey } from '../base/view/view_keys.ts'
import type { App, Module } from './app.ts'
import { resetOrbitPointerState, stopOrbitMotion } from './orbit_internals.ts'
import type { ViewCamera } from './records.ts'

/** Which views are shown, and how. */
export function createShownView({ session }: App) {
  const state = session.views

  function showWith(camera: ViewCamera) {
    state.activeCamera = camera
    // The controls must get the same camera as the state, or drags would move one that is not
    // drawn.
    state.orbitControls.object = camera
    camera.updateProjectionMatrix()
    camera.updateMatrixWorld()
  }

  function showPreset(preset: ViewKey): boolean {
    if (preset === state.singleViewPreset) return false
    state.singleViewPreset = preset
    // Motion still under way and held pointers belong to the old preset and would otherwise turn
    // the new view.
    stopOrbitMotion(state.orbitControls)
    resetOrbitPointerState(state.orbitControls)
    return true
  }

  function showFourViews(on: boolean) {
    state.quadViewActive = on
  }

  function workInQuadView(view: ViewKey): boolean {
    // Compared before the write below, after which the two would always be equal.
    const isOther = view !== state.activeQuadView
    state.activeQuadView = view
    return isOther
  }

  function showQuadViewsIn(mode: DisplayMode, quadViews: readonly ViewKey[]) {
    for (const view of quadViews) state.quadViewDisplayModes[view] = mode
  }

  function setTurning(on: boolean) {
    state.autoOrbitRunning = on
  }

  return { showWith, showPreset, showFourViews, workInQuadView, showQuadViewsIn, setTurning } satisfies Module
}
