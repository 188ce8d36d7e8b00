import { PerspectiveCamera, type Vector3 } from 'three'
import type { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import { setOrthographicVisibleHeight } from '../../base/view/camera_math.ts'
import type { ViewCamera } from '../../views/records.ts'
import type { CameraFit } from './camera_fit.ts'

/** Puts a camera and what it turns about where a fit says. */
export function moveToFit(
  camera: ViewCamera,
  controls: OrbitControls,
  fit: CameraFit,
  { aspect, up }: { readonly aspect: number; readonly up: Readonly<Vector3> },
) {
  controls.target.copy(fit.target)
  controls.minDistance = Math.max(fit.distance * 1e-6, 1e-6)
  controls.maxDistance = Number.POSITIVE_INFINITY
  if (camera instanceof PerspectiveCamera) {
    camera.aspect = aspect
  } else {
    // The zoom that the fingers left stays; the frustum makes up for it.
    const zoom = camera.zoom > 0 ? camera.zoom : 1
    setOrthographicVisibleHeight(camera, fit.visibleHeight * zoom, aspect)
    camera.zoom = zoom
    controls.minZoom = 1e-6
    controls.maxZoom = Number.POSITIVE_INFINITY
  }
  camera.position.copy(fit.position)
  camera.up.copy(up)
  camera.lookAt(fit.target)
  camera.updateProjectionMatrix()
  camera.updateMatrixWorld()
}
