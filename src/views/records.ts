import type { Camera, OrthographicCamera, PerspectiveCamera } from 'three'
import type { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import type { ViewKey } from '../base/view/view_keys.ts'

export type ViewCamera = PerspectiveCamera | OrthographicCamera

/** The view that a pointer is in. Made for every event, never kept. */
export interface InteractionContext {
  readonly view: ViewKey
  readonly camera: Camera
  readonly controls: OrbitControls
  /** The rectangle of the element that takes the view's pointer input. */
  readonly rect: DOMRect
  readonly quad: boolean
}
