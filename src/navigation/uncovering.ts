import { type Box3, OrthographicCamera, Vector3 } from 'three'
import { boxDepthRange } from '../base/view/camera_math.ts'
import type { ViewportKey } from '../base/view/view_keys.ts'
import type { App } from './app.ts'
import type { createSceneBounds } from './scene_bounds.ts'

/** What a view showed when something in it was uncovered. */
interface Sight {
  readonly position: Vector3
  /** World length along the shorter side of the picture; it stays the same when the phone is turned. */
  readonly breadth: number
  readonly cut: string
}

/**
 * A parallel view has no eye that could stand inside the model: it shows all that is switched on, and its camera steps back as far
 * as that takes. Only what was focused is seen without what stands before its camera, until the view is moved or something is
 * shown, hidden, cut or uncut.
 */
export function createUncovering(
  { session }: App,
  { currentVisibleBounds }: ReturnType<typeof createSceneBounds>,
) {
  const state = session.navigation
  const uncovered = new Map<ViewportKey, Sight>()

  const cameraOf = (view: ViewportKey) =>
    view === 'single' ? state.activeCamera : state.quadViewCameras[view]

  /** To be called when the camera stands where it shows the box: it was focused unless all of the model is in it. */
  function uncoverFocus(view: ViewportKey, box: Box3) {
    if (!box.containsBox(currentVisibleBounds({ mainOnly: true }))) keepUncovered(view)
  }

  /** Leaves out what stands before the camera now. */
  function keepUncovered(view: ViewportKey) {
    const sight = sightOf(view)
    if (sight) uncovered.set(view, sight)
  }

  function coverFocus() {
    uncovered.clear()
  }

  function isFocusUncovered(view: ViewportKey): boolean {
    const [then, now] = [uncovered.get(view), sightOf(view)]
    if (!then) return false
    const isSame =
      now !== null &&
      now.cut === then.cut &&
      now.position.distanceTo(then.position) <= unseenChange * then.breadth &&
      Math.abs(now.breadth - then.breadth) <= unseenChange * then.breadth
    if (!isSame) uncovered.delete(view)
    return isSame
  }

  function sightOf(view: ViewportKey): Sight | null {
    const camera = cameraOf(view)
    if (!(camera instanceof OrthographicCamera)) return null
    const { left, right, top, bottom, zoom } = camera
    const { sectionPlaneState, sectionCutObjects, sectionClippingPlanes } = session.display
    const planes = sectionClippingPlanes.flatMap(({ normal, constant }) => [...normal, constant])
    return {
      position: camera.position.clone(),
      breadth: Math.min(right - left, top - bottom) / zoom,
      cut: sectionPlaneState.enabled ? [sectionCutObjects.size, ...planes].join() : '',
    }
  }

  /** True when the camera moved, which changes nothing in its picture but what it had left out. */
  function stepOutOfModel(view: ViewportKey, box: Box3): boolean {
    const camera = cameraOf(view)
    if (!(camera instanceof OrthographicCamera) || isFocusUncovered(view)) return false
    camera.updateMatrixWorld()
    const { nearest } = boxDepthRange(box, camera)
    if (nearest > 0) return false
    const room = Math.max(box.min.distanceTo(box.max) / 2, 1e-3)
    camera.position.addScaledVector(camera.getWorldDirection(new Vector3()), nearest - room)
    camera.updateMatrixWorld()
    return true
  }

  return { uncoverFocus, keepUncovered, coverFocus, isFocusUncovered, stepOutOfModel }
}

export type Uncovering = ReturnType<typeof createUncovering>

/** Share of the picture that rounding may move it. */
const unseenChange = 1e-5
