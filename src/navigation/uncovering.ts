import { type Box3, OrthographicCamera, Vector3 } from 'three'
import { boxDepthRange } from '../base/view/camera_math.ts'
import type { ViewportKey } from '../base/view/view_keys.ts'
import type { App } from './app.ts'
import { isSameSight, type Sight, sightOf } from './core/view_sight.ts'
import type { createSceneBounds } from './scene_bounds.ts'

/** What a view showed when something in it was uncovered. */
interface UncoveredSight extends Sight {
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
  const uncovered = new Map<ViewportKey, UncoveredSight>()

  const cameraOf = (view: ViewportKey) =>
    view === 'single' ? state.activeCamera : state.quadViewCameras[view]

  /** To be called when the camera stands where it shows the box: it was focused unless all of the model is in it. */
  function uncoverFocus(view: ViewportKey, box: Box3) {
    if (!box.containsBox(currentVisibleBounds({ mainOnly: true }))) keepUncovered(view)
  }

  /** Leaves out what stands before the camera now. */
  function keepUncovered(view: ViewportKey) {
    const sight = sightIn(view)
    if (sight) uncovered.set(view, sight)
  }

  function coverFocus(...views: ViewportKey[]) {
    if (views.length === 0) uncovered.clear()
    for (const view of views) uncovered.delete(view)
  }

  function isFocusUncovered(view: ViewportKey): boolean {
    const [then, now] = [uncovered.get(view), sightIn(view)]
    const isSame = then !== undefined && now !== null && now.cut === then.cut && isSameSight(then, now)
    if (!isSame) uncovered.delete(view)
    return isSame
  }

  function sightIn(view: ViewportKey): UncoveredSight | null {
    const camera = cameraOf(view)
    if (!(camera instanceof OrthographicCamera)) return null
    const { sectionPlaneState, sectionCutObjects, sectionClippingPlanes } = session.display
    const planes = sectionClippingPlanes.flatMap(({ normal, constant }) => [...normal, constant])
    const cut = sectionPlaneState.enabled ? [sectionCutObjects.size, ...planes].join() : ''
    return { ...sightOf(camera), cut }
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
