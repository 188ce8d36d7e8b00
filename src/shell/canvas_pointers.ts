import { canvasTapTolerancePx } from '../base/interaction/pointer_samples.ts'
import type { App } from './app.ts'
import {
  isNavigationPointer,
  isSinglePointerTap,
  reduceViewportPointerState,
  type TrackedPointerEvent,
} from './core/pointer_tracking.ts'
import type { GestureRecogniser } from './gesture.ts'
import { createLostPointers } from './lost_pointers.ts'
import type { TapRouting } from './tap_routing.ts'

/**
 * The pointers of the single view's canvas. A press becomes a tap, a navigation drag, a rectangle, a long press or a drag
 * of the transform gizmo; only a clean tap reaches the tools.
 */
export function createCanvasPointers(
  { ui, session, shell, loading, navigation, selection, edit }: App,
  taps: TapRouting,
): GestureRecogniser {
  const state = session.shell
  const lost = createLostPointers(dropPointer)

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
    const owner = session.selection.rectangleGesture ?? state.canvasPointerDown
    return owner !== null && owner.pointerId !== pointerId
  }

  function handlePointerDown(event: PointerEvent) {
    track(event)
    const several = state.canvasPointerTracker.hadMultiplePointers
    if (several) selection.clearLongPressTimer()
    loading.recordUnlockPress(event, { multiple: several })
    if (!event.isPrimary) return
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

  function handlePointerCancel(event: PointerEvent) {
    track(event)
    if (belongsToAnotherPointer(event.pointerId)) return
    loading.exitUnlockPickMode({ announce: false })
    shell.endPress()
    selection.endRectangleGesture()
  }

  // A pointer whose capture was taken away is followed through the window: the canvas hears it only while it is above.

  function handleLostCapture({ pointerId }: PointerEvent) {
    // Every finger loses its implicit capture after a normal release; only one that is still down matters.
    if (!state.canvasPointerTracker.activePointerIds.includes(pointerId)) return
    selection.clearLongPressTimer()
    lost.waitFor(pointerId)
  }

  function followLostPointer(event: PointerEvent) {
    if (!lost.has(event.pointerId)) return
    const isMove = event.type === 'pointermove'
    if (isMove) lost.waitFor(event.pointerId)
    else lost.forget(event.pointerId)
    const wasCancelled = event.type === 'pointercancel'
    if (wasCancelled) shell.endDoubleTap()
    if (event.composedPath().includes(ui.canvas)) return
    if (isMove) handlePointerMove(event)
    else if (wasCancelled) handlePointerCancel(event)
    else handlePointerUp(event)
  }

  function handleWindowPointerDown({ pointerId, isPrimary }: PointerEvent) {
    // The system uses pointer ids again: the finger that has the id now is another one.
    lost.dropNow(pointerId)
    if (isPrimary || !lost.areThereAny()) return
    state.canvasPointerTracker = { ...state.canvasPointerTracker, hadMultiplePointers: true }
    selection.clearLongPressTimer()
    shell.endDoubleTap()
  }

  function dropPointer(pointerId: number) {
    track({ type: 'pointercancel', pointerId })
    if (state.canvasPointerDown?.pointerId === pointerId) shell.endPress()
    if (session.selection.rectangleGesture?.pointerId === pointerId) selection.endRectangleGesture()
    shell.endDoubleTap()
    if (state.canvasPointerTracker.activePointerIds.length === 0) resetControls()
  }

  function resetControls() {
    navigation.resetOrbitPointerState(session.navigation.orbitControls)
  }

  function install() {
    ui.canvas.addEventListener('pointerdown', handlePointerDown)
    ui.canvas.addEventListener('pointermove', handlePointerMove)
    ui.canvas.addEventListener('pointerup', handlePointerUp)
    ui.canvas.addEventListener('pointercancel', handlePointerCancel)
    ui.canvas.addEventListener('lostpointercapture', handleLostCapture)
    window.addEventListener('pointerdown', handleWindowPointerDown, true)
    for (const type of ['pointermove', 'pointerup', 'pointercancel'] as const)
      window.addEventListener(type, followLostPointer, true)
  }

  function reset() {
    lost.forgetAll()
    track({ type: 'reset' })
    resetControls()
  }

  return { install, reset }
}
