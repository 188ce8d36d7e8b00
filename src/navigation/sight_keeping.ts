import { Box3, type Object3D } from 'three'
import { VIEW_KEYS, type ViewportKey } from '../base/view/view_keys.ts'
import { diagonalOf, speck } from '../display/scene_bounds.ts'
import { cameraOf } from '../views/view_cameras.ts'
import type { App, Module } from './app.ts'
import { isAnythingInSight, isWholeInSight } from './core/sight.ts'

/**
 * A layer that is shown alone may lie anywhere. A view that would be empty then shows what there is, and so does one that
 * holds no more than a speck of it, and nothing of what is switched on. Others stay, also where an open panel hides what is left: layers
 * are switched one after the other, and the view must not jump in between.
 */
export function createSightKeeping({ session, navigation, display }: App) {
  const state = session.views
  let isScheduled = false
  let appeared: readonly Object3D[] = []

  /** Once the command is over: it may change the visibility in several steps, and the camera too. */
  function keepModelInSight(shown: readonly Object3D[] = []) {
    appeared = appeared.length > 0 ? [...appeared, ...shown] : shown
    if (isScheduled) return
    isScheduled = true
    queueMicrotask(() => {
      isScheduled = false
      if (session.opened.currentModel) showWhatIsMissed()
      appeared = []
    })
  }

  function showWhatIsMissed() {
    if (!state.quadViewActive) {
      if ((isEmpty('single') || missesNews('single')) && navigation.frameForDoubleTap())
        navigation.awaitRoom()
      return
    }
    for (const view of VIEW_KEYS)
      if (isEmpty(view) || missesNews(view)) navigation.frameQuadView(view, { allOnly: true })
  }

  function cameraNow(view: ViewportKey) {
    const camera = cameraOf(state, view)
    camera.updateMatrixWorld()
    return camera
  }

  const isEmpty = (view: ViewportKey) => !isAnythingInSight(cameraNow(view), display.shownThings())

  /** Who has selected something looks at that. */
  function missesNews(view: ViewportKey): boolean {
    if (appeared.length === 0 || session.opened.selectedMembers.size > 0) return false
    const fresh = new Set(appeared)
    const everything = display.currentVisibleBounds()
    const former = new Box3()
    const news = []
    for (const thing of display.shownThings()) {
      if (!thing.object) continue
      if (!fresh.has(thing.object)) former.union(thing.box)
      else if (thing.box.intersectsBox(everything)) news.push(thing)
    }
    const camera = cameraNow(view)
    return (
      news.length > 0 &&
      !former.isEmpty() &&
      diagonalOf(former) < speck * diagonalOf(everything) &&
      isWholeInSight(camera, former) &&
      !isAnythingInSight(camera, news)
    )
  }

  return { keepModelInSight } satisfies Module
}
