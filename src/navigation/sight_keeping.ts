import { VIEW_KEYS, type ViewportKey } from '../base/view/view_keys.ts'
import type { App } from './app.ts'
import { isAnythingInSight } from './core/sight.ts'
import type { createSceneBounds } from './scene_bounds.ts'

/**
 * A layer that is shown alone may lie anywhere. A view that would be empty then shows what there is; others stay, also where
 * an open panel hides what is left: layers are switched one after the other, and the view must not jump in between.
 */
export function createSightKeeping(
  { session, navigation }: App,
  { shownThings }: ReturnType<typeof createSceneBounds>,
) {
  const state = session.navigation
  let isScheduled = false

  /** Once the command is over: it may change the visibility in several steps, and the camera too. */
  function keepModelInSight() {
    if (isScheduled) return
    isScheduled = true
    queueMicrotask(() => {
      isScheduled = false
      if (!session.loading.currentModel) return
      if (!state.quadViewActive) {
        if (isEmpty('single')) navigation.frameForDoubleTap()
        return
      }
      for (const view of VIEW_KEYS) if (isEmpty(view)) navigation.frameQuadView(view, { allOnly: true })
    })
  }

  function isEmpty(view: ViewportKey): boolean {
    const camera = view === 'single' ? state.activeCamera : state.quadViewCameras[view]
    camera.updateMatrixWorld()
    return !isAnythingInSight(camera, shownThings())
  }

  return { keepModelInSight }
}
