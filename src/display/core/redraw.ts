import type { Object3D } from 'three'
import { VIEW_KEYS } from '../../navigation/core/view_keys.ts'
import type { RedrawOptions } from '../services.ts'
import type { DisplayState } from '../state.ts'
import type { EdgeTaskTracker } from './edge_tasks.ts'

/**
 * The counters that say whether the picture on the canvas still holds. Everybody asks for a frame here, nobody draws one;
 * the main loop does.
 */

export function requestRedraw(
  state: DisplayState,
  {
    views = VIEW_KEYS,
    markup = false,
    fullFrame = false,
    cameraOnly = false,
    sameModel = false,
  }: RedrawOptions = {},
) {
  if (sameModel) markIdleFrameStale(state)
  else if (!cameraOnly) invalidateIdleFrame(state)

  const dirty = markup || fullFrame ? VIEW_KEYS : [views].flat()
  for (const view of dirty) if (VIEW_KEYS.includes(view)) state.dirtyQuadViews.add(view)
  if (markup) state.quadMarkupDirty = true
  if (fullFrame) state.quadFrameInitialized = false
}

/** For each step of a finger that drags objects: nothing else in the model needs to be looked at. */
export function moveObjects(state: DisplayState, roots: readonly Object3D[]) {
  state.movingObjects = roots
  state.moveStep += 1
  requestRedraw(state, { markup: true, sameModel: true })
}

/** A step of the running edge batch moves the model's revision, but does not count as a change from outside. */
export function bumpRenderRevision(
  state: DisplayState,
  tracker: EdgeTaskTracker,
  model: Object3D | null,
  fromEdgeStep = false,
): number {
  state.renderRevision += 1
  const ownStep = fromEdgeStep && tracker.isCurrent(state.edgeStepSnapshot, model)
  if (!ownStep) state.nonEdgeRenderRevision += 1
  return state.renderRevision
}

export function invalidateIdleFrame(state: DisplayState) {
  state.sceneRevision += 1
  state.lastPresentedFrame = null
}

export function markIdleFrameStale(state: DisplayState) {
  state.lastPresentedFrame = null
}
