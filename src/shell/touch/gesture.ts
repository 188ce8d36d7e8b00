import { doubleTapMs, type PointerLike } from '../../base/interaction/pointer_samples.ts'
import type { FirstTap } from '../../navigation/records.ts'
import type { App } from '../app.ts'
import { guardAgainstClickOf } from '../core/side_panel_presses.ts'

/** The second tap of a double tap must still find the selection. */
const emptyTapClearDelayMs = doubleTapMs + 20

/** Hears the pointers of one surface, or those of one kind of gesture. */
export interface GestureRecogniser {
  install(): void
  /** Lets go of every finger, as if none were down. */
  reset(): void
}

/**
 * The gesture in progress: a press that may become a long one, the first tap of a possible double tap, and what a tap leaves
 * to be done a little later. The recognisers follow the fingers; whoever ends a gesture, from within or from outside, does it
 * here.
 */
export function createGesture(
  { session, display, selection, edit }: App,
  recognisers: readonly GestureRecogniser[],
) {
  const state = session.shell

  function endPress(): boolean {
    for (const finger of state.fingers.values()) finger.mayTap = false
    return selection.endLongPress()
  }

  function endDoubleTap() {
    state.doubleTapState = null
  }

  function keepFirstTap(tap: FirstTap | null) {
    state.doubleTapState = tap
  }

  function endGestures() {
    edit.resetGizmoPointers()
    for (const recogniser of recognisers) recogniser.reset()
    display.navigationActivity.clear()
    state.ghostClickGuard = null
    endPress()
    endDoubleTap()
    if (session.selection.rectangleGesture) selection.endRectangleGesture()
  }

  function guardAgainstOwnClick(tap: PointerLike) {
    state.ghostClickGuard = guardAgainstClickOf(tap)
  }

  function clearSelectionLater() {
    cancelDeferredSelectionClear()
    state.clearSelectionTimer = window.setTimeout(() => {
      state.clearSelectionTimer = 0
      selection.clearSelection()
    }, emptyTapClearDelayMs)
  }

  function cancelDeferredSelectionClear() {
    window.clearTimeout(state.clearSelectionTimer)
    state.clearSelectionTimer = 0
  }

  return {
    endPress,
    endDoubleTap,
    endGestures,
    keepFirstTap,
    guardAgainstOwnClick,
    clearSelectionLater,
    cancelDeferredSelectionClear,
  }
}
