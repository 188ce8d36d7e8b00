import { Vector3 } from 'three'
import type { DisplayMode } from '../base/view/display_modes.ts'
import type { ViewKey } from '../base/view/view_keys.ts'
import type { QuadViewState } from './records.ts'

/** This folder's slice of the session state. */
export interface NavigationState {
  /** From the target to the camera, of the preset last shown; zero before. */
  readonly fixedViewDirection: Vector3
  /** A plan that was saved turned, to another north, stays turned. */
  readonly fixedViewUp: Vector3

  /** The axis gizmo of the single view may show. */
  axisGizmoActive: boolean
  /** Empty forces the next frame to draw the axis gizmo again. */
  lastAxisGizmoSignature: string
  /** Degrees per second. */
  autoOrbitSpeed: number
  autoOrbitDirection: 'clockwise' | 'counterclockwise'

  /** While one of the four views is shown enlarged: the display mode that it brought along, and that of the single view. */
  enlargedView: { readonly mode: DisplayMode; readonly singleViewMode: DisplayMode } | null
  readonly quadViewStates: Readonly<Record<ViewKey, QuadViewState>>
  /** Cameras are being moved by the program: the controls' change listeners look away. */
  quadViewSyncGuard: boolean
  /** Frame time of the last quad frame, in milliseconds. */
  lastQuadRenderTime: number
  quadInteractionWasActive: boolean
  /** Boxes stood in for the model in the previous quad frame. */
  dynamicBoundsWasActive: boolean
  quadOverlayLayoutKey: string
  /** The first of two clicks on the title of a view, which enlarge it. */
  lastQuadTitleClick: { readonly view: ViewKey; readonly at: number } | null
}

export function createNavigationState(): NavigationState {
  return {
    fixedViewDirection: new Vector3(),
    fixedViewUp: new Vector3(0, 0, 1),

    axisGizmoActive: false,
    lastAxisGizmoSignature: '',
    autoOrbitSpeed: 25,
    autoOrbitDirection: 'clockwise',

    enlargedView: null,
    quadViewStates: {
      top: { initialized: false, width: 0, height: 0 },
      iso: { initialized: false, width: 0, height: 0 },
      front: { initialized: false, width: 0, height: 0 },
      right: { initialized: false, width: 0, height: 0 },
    },
    quadViewSyncGuard: false,
    lastQuadRenderTime: 0,
    quadInteractionWasActive: false,
    dynamicBoundsWasActive: false,
    quadOverlayLayoutKey: '',
    lastQuadTitleClick: null,
  }
}
