/*
 * Each pointer event first goes through a reducer whose result replaces the shared
 * canvasPointerTracker, and the handlers then read that tracker to decide what the gesture is. A
 * press leaves its record in canvasPointerDown, and a release routes a tap only if it finds that
 * record. Rectangles live in the selection state instead and take precedence over the press. The
 * install call joins the handlers to the canvas, and reset brings the tracker and the orbit
 * controls back to rest.
 */
import { canvasTapTolerancePx } from '../base/interaction/pointer_samples.ts'
import type { App } from './app.ts'
import {
  isNavigationPointer,
  isSinglePointerTap,
  reduceViewportPointerState,
  type TrackedPointerEvent,
} from './core/pointer_tracking.ts'
import type { GestureRecogniser } from './gesture.ts'
import type { TapRouting } from './tap_routing.ts'
import type { ViewTouches } from './view_touches.ts'

/**
 * The pointers of the single view's canvas. A press becomes a tap, a navigation drag, a rectangle, a long press or a drag
 * of the transform gizmo; only a clean tap reaches the tools.
 */
export function createCanvasPointers(
  { ui, session, shell, navigation, selection, edit }: App,
  touches: ViewTouches,
  taps: TapRouting,
): GestureRecogniser {
  const state = session.shell

  // The type can be given apart from the event, so a release can be counted as a move first.
  // Cancel and reset bring no pointerType and fall back to touch.
  function track(event: TrackedPointerEvent & { readonly pointerType?: string }, type = event.type) {
    const { pointerId, clientX, clientY, pointerType = 'touch' } = event
    state.canvasPointerTracker = reduceViewportPointerState(
      state.canvasPointerTracker,
      { type, pointerId, clientX, clientY },
      { dragThresholdPx: canvasTapTolerancePx(pointerType) },
    )
  }

  /** Another pointer draws a rectangle, or made the press of the gesture in progress. */
  function belongsToAnotherPointer(pointerId: number): boolean {
    // With neither a rectangle nor a press there is no owner, and the answer is false: such a
    // release still runs through its handler.
    const owner = session.selection.rectangleGesture ?? state.canvasPointerDown
    return owner !== null && owner.pointerId !== pointerId
  }

  function handlePointerDown(event: PointerEvent) {
    track(event)
    // This stands before the primary check because a second finger is not primary, yet it must
    // stop the long press of the first.
    if (state.canvasPointerTracker.hadMultiplePointers) selection.clearLongPressTimer()
    if (!event.isPrimary) return
    // A press on a gizmo handle returns before canvasPointerDown is set, so it leaves no new
    // record for a tap.
    if (session.edit.transformGizmoEnabled && edit.isGizmoHandleActive()) {
      shell.endPress()
      shell.endDoubleTap()
      return
    }
    if (session.selection.rectangleGesture) return

    shell.closeFloatingMenus()
    if (state.toolMode === 'zoom-window') {
      selection.startZoomWindow(event)
      return
    }
    shell.cancelDeferredSelectionClear()
    // The panel's state is kept with the press, so the release is judged by what was open when the
    // finger came down.
    const sidePanelOpen = shell.isSidePanelOpen()
    state.canvasPointerDown = { pointerId: event.pointerId, sidePanelOpen }
    if (!sidePanelOpen) selection.startSelectionLongPress(event)
  }

  function handlePointerMove(event: PointerEvent) {
    track(event)
    if (state.canvasPointerDown?.pointerId === event.pointerId) {
      if (isNavigationPointer(state.canvasPointerTracker, event.pointerId)) {
        selection.clearLongPressTimer()
        shell.endDoubleTap()
      }
      if (session.display.workplanePickMode === 'three-point') selection.onSnapPointerMove(event)
    }
    if (session.selection.rectangleGesture?.pointerId === event.pointerId)
      selection.updateRectangleGestureBox(event)
  }

  function handlePointerUp(event: PointerEvent) {
    // The release counts as a last move, so that a drag quicker than the move events is still a drag.
    track(event, 'pointermove')
    // Asked after the last move is counted but before the release is reduced. A button other than
    // 0, such as the right one, makes no tap.
    const isCleanTap = !event.button && isSinglePointerTap(state.canvasPointerTracker, event.pointerId)
    track(event)
    if (belongsToAnotherPointer(event.pointerId)) return

    const press = state.canvasPointerDown
    const wasLongPress = shell.endPress()
    const rectangle = session.selection.rectangleGesture
    if (rectangle) {
      selection.updateRectangleGestureBox(event)
      if (rectangle.purpose === 'select') selection.finishWindowSelection()
      else selection.finishZoomWindow()
    } else if (wasLongPress) {
      taps.releaseLongPress(event)
    } else if (press && isCleanTap) {
      taps.routeCanvasTap(event, press.sidePanelOpen)
    } else {
      shell.endDoubleTap()
    }
  }

  function handlePointerCancel(pointerId: number) {
    track({ type: 'pointercancel', pointerId })
    // Comes before the owner check, since the last pointer to leave need not be the one that owns
    // the gesture.
    if (state.canvasPointerTracker.activePointerIds.length === 0) resetControls()
    if (belongsToAnotherPointer(pointerId)) return
    shell.endPress()
    shell.endDoubleTap()
    selection.endRectangleGesture()
  }

  /** The second finger of a gesture whose first one lost its capture may land on anything. */
  function noticeSecondFinger({ isPrimary }: PointerEvent) {
    const isPressed = state.canvasPointerTracker.activePointerIds.length > 0
    if (isPrimary || !isPressed || !touches.isAnyLost()) return
    // Set by hand, because this finger may land outside the canvas, where handlePointerDown does
    // not hear it.
    state.canvasPointerTracker = { ...state.canvasPointerTracker, hadMultiplePointers: true }
    selection.clearLongPressTimer()
    shell.endDoubleTap()
  }

  function resetControls() {
    navigation.resetOrbitPointerState(session.navigation.orbitControls)
  }

  function install() {
    touches.hearTouches(
      {
        press: handlePointerDown,
        move: handlePointerMove,
        release: handlePointerUp,
        cancel: handlePointerCancel,
      },
      ui.canvas,
    )
    // Capturing on the window hears the finger before the element below it can stop the event.
    window.addEventListener('pointerdown', noticeSecondFinger, true)
  }

  function reset() {
    track({ type: 'reset' })
    resetControls()
  }

  return { install, reset }
}
