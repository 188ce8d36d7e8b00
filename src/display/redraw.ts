import type { Camera, Matrix4, Object3D } from 'three'
import { VIEW_KEYS } from '../base/view/view_keys.ts'
import type { App, Module } from './app.ts'
import type { ModelChange } from './records.ts'

/** Between two frames there are fewer. Their objects must not be held for long. */
const mostChanges = 12

/**
 * Whoever changes something that can be seen says here what it was, and the main loop draws. What this promises:
 *
 * - A picture that no longer holds is drawn again in the next frame, or in the one after it. A view at rest draws nothing.
 * - The objects of the model are looked through only when the model itself changed: not for the camera, not for what is drawn
 *   around the model, and not for objects that a finger drags. Where somebody says which objects changed, only these are looked at.
 * - What changes while a view is drawn is put back after it, and does not count.
 * - The revisions only rise. What was made from the model holds for as long as its revision is the same.
 */
export function createRedraw({ session, display }: App) {
  const state = session.display
  let limits: Pick<ModelChange, 'objects' | 'isRestyle'> | null = null

  let isHeld: (camera: Camera, forced?: boolean) => boolean = () => false

  function holdFramesWhile(check: typeof isHeld) {
    isHeld = check
  }

  function overlayChanged() {
    if (state.displayModePassDepth > 0) return
    state.pictureIsStale = true
    state.quadMarkupDirty = true
    for (const view of VIEW_KEYS) state.dirtyQuadViews.add(view)
  }

  function modelChanged() {
    if (state.displayModePassDepth > 0) return
    state.renderRevision += 1
    if (!limits?.isRestyle && !state.edgeStepRuns) state.nonEdgeRenderRevision += 1
    noteChange()
    state.draggedObjects = []
    overlayChanged()
  }

  function noteChange() {
    const { changes, renderRevision: revision } = state
    if (!limits) {
      changes.length = 0
      state.changesSince = revision
      return
    }
    const last = changes.at(-1)
    if (last?.objects === limits.objects && last.isRestyle === limits.isRestyle) last.revision = revision
    else changes.push({ ...limits, revision })
    if (changes.length > mostChanges) state.changesSince = changes.shift()!.revision
  }

  function changeOnly(own: typeof limits, change: () => void) {
    const outer = limits
    limits = own
    try {
      change()
    } finally {
      limits = outer
    }
  }

  const restyle = (objects: readonly Object3D[], change: () => void) =>
    changeOnly({ objects, isRestyle: true }, change)

  function replace(objects: readonly Object3D[], change: () => void) {
    changeOnly({ objects, isRestyle: false }, () => {
      change()
      modelChanged()
    })
  }

  const invalidateStaticBatches = () => changeOnly(null, modelChanged)

  function cameraMoved() {
    overlayChanged()
    display.scheduleAnnotationLodUpdate()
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
    holdFramesWhile,
    isFrameHeld: (camera: Camera, forced?: boolean) => isHeld(camera, forced),
    drawWithoutTrace,
    modelChanged,
    restyle,
    replace,
    overlayChanged,
    cameraMoved,
    objectsDragged,
    textsPlaced,
    requestRedraw,
    invalidateStaticBatches,
  } satisfies Module
}

export type Redraw = ReturnType<typeof createRedraw>
