import { Box3, OrthographicCamera, PerspectiveCamera, Vector3 } from 'three'
import { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import { standardFov } from '../base/view/camera_math.ts'
import { type DisplayMode, defaultQuadViewDisplayModes } from '../base/view/display_modes.ts'
import type { NamedViewRecord } from '../base/view/named_view_record.ts'
import type { ViewKey } from '../base/view/view_keys.ts'
import type { QuadViewState, ViewCamera } from './records.ts'

/** This subsystem's slice of the session state. */
export interface NavigationState {
  readonly perspectiveCamera: PerspectiveCamera
  readonly orthographicCamera: OrthographicCamera
  /** The one of the two that draws the single view. */
  activeCamera: ViewCamera
  /** Of the single view; their `target` is what the view looks at. */
  readonly orbitControls: OrbitControls
  singleViewPreset: ViewKey
  /** From the target to the camera, of the preset last shown; zero before. */
  readonly fixedViewDirection: Vector3
  /** A plan that was saved turned, to another north, stays turned. */
  readonly fixedViewUp: Vector3

  // World boxes, each one object for the whole session, changed in place. Any may be empty.

  readonly modelBounds: Box3
  /** What is being looked at; its diagonal is the scale of tolerances and helper sizes. */
  readonly workingBounds: Box3
  /** Everything visible, however far away. */
  readonly drawnBounds: Box3
  /** What every view frames: the same without a few small things that strayed far away. */
  readonly visibleBounds: Box3
  /** The visible boxes are out of date; read them through `currentVisibleBounds`. */
  visibleBoundsStale: boolean

  /** The axis gizmo of the single view may show. */
  axisGizmoActive: boolean
  /** Empty forces the next frame to draw the axis gizmo again. */
  lastAxisGizmoSignature: string

  autoOrbitRunning: boolean
  /** Degrees per second. */
  autoOrbitSpeed: number
  autoOrbitDirection: 'clockwise' | 'counterclockwise'

  /** Views saved by the user for the open model. */
  namedViews: NamedViewRecord[]

  /** While one of the four views is shown enlarged: the display mode that it brought along, and that of the single view. */
  enlargedView: { readonly mode: DisplayMode; readonly singleViewMode: DisplayMode } | null
  quadViewActive: boolean
  activeQuadView: ViewKey
  readonly quadViewDisplayModes: Record<ViewKey, DisplayMode>
  readonly quadViewCameras: Readonly<Record<ViewKey, ViewCamera>>
  readonly quadViewControls: Readonly<Record<ViewKey, OrbitControls>>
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
  lastQuadTitleClick: { readonly view: ViewKey; readonly at: number; readonly timer: number } | null
  /** The view whose quick settings are open; empty when closed. */
  modePickerView: ViewKey | ''
  modePickerContext: 'quad' | 'single' | ''
}

export function createNavigationState(): NavigationState {
  const perspectiveCamera = placed(new PerspectiveCamera(standardFov, 1, 0.01, 1000))
  const quadViewCameras = {
    top: parallelCamera(),
    iso: placed(new PerspectiveCamera(standardFov, 1, 0.01, 1000)),
    front: parallelCamera(),
    right: parallelCamera(),
  }
  return {
    perspectiveCamera,
    orthographicCamera: parallelCamera(),
    activeCamera: perspectiveCamera,
    orbitControls: new OrbitControls(perspectiveCamera),
    singleViewPreset: 'iso',
    fixedViewDirection: new Vector3(),
    fixedViewUp: new Vector3(0, 0, 1),

    modelBounds: new Box3(),
    workingBounds: new Box3(),
    drawnBounds: new Box3(),
    visibleBounds: new Box3(),
    visibleBoundsStale: true,

    axisGizmoActive: false,
    lastAxisGizmoSignature: '',

    autoOrbitRunning: false,
    autoOrbitSpeed: 25,
    autoOrbitDirection: 'clockwise',

    namedViews: [],

    enlargedView: null,
    quadViewActive: false,
    activeQuadView: 'iso',
    quadViewDisplayModes: { ...defaultQuadViewDisplayModes },
    quadViewCameras,
    quadViewControls: {
      top: new OrbitControls(quadViewCameras.top),
      iso: new OrbitControls(quadViewCameras.iso),
      front: new OrbitControls(quadViewCameras.front),
      right: new OrbitControls(quadViewCameras.right),
    },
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
    modePickerView: '',
    modePickerContext: '',
  }
}

function parallelCamera(): OrthographicCamera {
  return placed(new OrthographicCamera(-1, 1, 1, -1, 0.01, 1000))
}

/** Where the cameras stand until a model is framed; the world's Z points up. */
function placed<Camera extends ViewCamera>(camera: Camera): Camera {
  camera.up.set(0, 0, 1)
  camera.position.set(12, -12, 10)
  return camera
}
