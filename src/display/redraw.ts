import type { Matrix4, Object3D } from 'three'
import { VIEW_KEYS } from '../base/view/view_keys.ts'
import type { App } from './app.ts'

/** Where more of them were selected, the next frame looks through the whole model, and each one after it is quick again. */
const mostRestyled = 500

/**
 * Whoever changes something that can be seen says here what it was, and the main loop draws. What this promises:
 *
 * - A picture that no longer holds is drawn again in the next frame, or in the one after it. A view at rest draws nothing.
 * - The objects of the model are looked through only when the model itself changed: not for the camera, not for what is drawn
 *   around the model, and not for objects that a finger drags. Of a selection only what it changed is looked at.
 * - What changes while a view is drawn is put back after it, and does not count.
 * - The revisions only rise. What was made from the model holds for as long as its revision is the same.
 */
export function createRedraw({ session, loading }: App) {
  const state = session.display
  let restyling: Iterable<Object3D> | null = null

  function overlayChanged() {
    if (state.displayModePassDepth > 0) return
    state.pictureIsStale = true
    state.quadMarkupDirty = true
    for (const view of VIEW_KEYS) state.dirtyQuadViews.add(view)
  }

  function modelChanged() {
    if (state.displayModePassDepth > 0) return
    state.renderRevision += 1
    if (!restyling && !state.edgeStepRuns) state.nonEdgeRenderRevision += 1
    for (const object of restyling ?? []) {
      state.restyled.set(object, state.renderRevision)
      if (state.restyled.size > mostRestyled) break
    }
    if (!restyling || state.restyled.size > mostRestyled) {
      state.restyled.clear()
      state.restyledSince = state.renderRevision
    }
    state.draggedObjects = []
    overlayChanged()
  }

  /** While `change` runs, the model changes in nothing but the looks of these objects. */
  function restyle(objects: Iterable<Object3D>, change: () => void) {
    restyling = objects
    try {
      change()
    } finally {
      restyling = null
    }
  }

  function cameraMoved() {
    overlayChanged()
    loading.scheduleAnnotationLodUpdate()
  }

  function objectsDragged(roots: readonly Object3D[], pivot: Matrix4) {
    state.draggedObjects = roots
    state.dragPivot.copy(pivot)
    state.dragStep += 1
    overlayChanged()
  }

  function textsPlaced() {
    state.labelStep += 1
    overlayChanged()
  }

  function requestRedraw() {
    state.quadFrameInitialized = false
    overlayChanged()
  }

  /** For draws that leave the scene as they found it. */
  function drawWithoutTrace<T>(draw: () => T): T {
    state.displayModePassDepth += 1
    try {
      return draw()
    } finally {
      state.displayModePassDepth -= 1
    }
  }

  return {
    drawWithoutTrace,
    modelChanged,
    restyle,
    overlayChanged,
    cameraMoved,
    objectsDragged,
    textsPlaced,
    requestRedraw,
    invalidateIdleFrame: requestRedraw,
    invalidateStaticBatches: modelChanged,
    bumpRenderRevision() {
      modelChanged()
      return state.renderRevision
    },
  }
}

export type Redraw = ReturnType<typeof createRedraw>
