import { OrthographicCamera, PerspectiveCamera } from 'three'
import { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import { standardFov } from '../base/view/camera_math.ts'
import { type DisplayMode, defaultQuadViewDisplayModes } from '../base/view/display_modes.ts'
import type { ViewKey } from '../base/view/view_keys.ts'
import type { ViewCamera } from './records.ts'

function parallelCamera(): OrthographicCamera {
  return placed(new OrthographicCamera(-1, 1, 1, -1, 0.01, 1000))
}

/** Where the cameras stand until a model is framed; the world's Z points up. */
function placed<Camera extends ViewCamera>(camera: Camera): Camera {
  camera.up.set(0, 0, 1)
  camera.position.set(12, -12, 10)
  return camera
}

/** This folder's slice of the session state. */
export interface ViewsState {
  readonly perspectiveCamera: PerspectiveCamera
  readonly orthographicCamera: OrthographicCamera
  /** The one of the two that draws the single view. */
  activeCamera: ViewCamera
  /** Of the single view; their `target` is what the view looks at. */
  readonly orbitControls: OrbitControls
  singleViewPreset: ViewKey

  autoOrbitRunning: boolean
  quadViewActive: boolean
  activeQuadView: ViewKey
  readonly quadViewDisplayModes: Record<ViewKey, DisplayMode>
  readonly quadViewCameras: Readonly<Record<ViewKey, ViewCamera>>
  readonly quadViewControls: Readonly<Record<ViewKey, OrbitControls>>
}

export function createViewsState(): ViewsState {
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

    autoOrbitRunning: false,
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
  }
}
