import type { ViewportKey } from '../base/view/view_keys.ts'
import type { ViewsState } from './state.ts'

/** The camera of the single view, or of one of the four. */
export const cameraOf = (state: ViewsState, view: ViewportKey) =>
  view === 'single' ? state.activeCamera : state.quadViewCameras[view]

export const controlsOf = (state: ViewsState, view: ViewportKey) =>
  view === 'single' ? state.orbitControls : state.quadViewControls[view]
