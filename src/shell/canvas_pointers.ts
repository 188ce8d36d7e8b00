import {
  isSinglePointerTap,
  reduceViewportPointerState,
  type TrackedPointerEvent,
} from '../navigation/core/pointer_tracking.ts'
import type { RectangleGesture } from '../selection/records.ts'
import type { App } from './app.ts'
import { canvasTapTolerancePx, captureRecoveryMs, pointerDistance } from './core/pointer_samples.ts'
import type { CanvasPress } from './state.ts'
import type { TapRouting } from './tap_routing.ts'

/**
 * The pointers of the single view's canvas. A press becomes a tap, a navigation drag, a rectangle, a long press or a drag
 * of the transform gizmo; only a clean tap reaches the tools.
 *
 * Web views sometimes take the pointer capture away in the middle of a gesture. Such a pointer is followed through the
 * window, its end is handed back to the canvas, and one that stays silent is dropped, so that the orbit controls never
 * keep a finger that has long been lifted.
 */
export function createCanvasPointers(
  { ui, session, shell, loading, navigation, selection, edit }: App,
  taps: TapRouting,
) {
  const state = session.shell

  /** The canvas tracker goes without positions: this module tells drags from taps itself. */
  function track({ type, pointerId }: TrackedPointerEvent) {
    state.canvasPointerTracker = reduceViewportPointerState(state.canvasPointerTracker, { type, pointerId })
  }

  function markAsNavigation(pointerId: number) {
    const tracker = state.canvasPointerTracker
    if (tracker.navigationPointerIds.includes(pointerId)) return
    state.canvasPointerTracker = {
      ...tracker,
      navigationPointerIds: [...tracker.navigationPointerIds, pointerId],
    }
  }

  const runningRectangle = (): RectangleGesture | null =>
    session.selection.windowSelectionRect ?? session.selection.zoomWindowGesture

  /** Another pointer drags a rectangle, or made the press of the gesture in progress. */
  function belongsToAnotherPointer(pointerId: number): boolean {
    const owner = runningRectangle() ?? state.canvasPointerDown
    return owner !== null && owner.pointerId !== pointerId
  }

  const hasMovedFrom = (press: CanvasPress, event: PointerEvent) =>
    pointerDistance(press, event) > canvasTapTolerancePx(event.pointerType)

  function dropDoubleTap() {
    session.navigation.doubleTapState = null
  }

  /** The gesture in progress ends without a tap. */
  function forgetPress() {
    selection.clearLongPressTimer()
    state.canvasPointerDown = null
    session.selection.longPressFired = false
  }

  function handleCanvasPointerDown(event: PointerEvent) {
    track(event)
    const several = state.canvasPointerTracker.hadMultiplePointers
    if (several) selection.clearLongPressTimer()
    if (state.toolMode === 'unlock-object') loading.recordUnlockPress(event, { multiple: several })
    if (!event.isPrimary) return
    if (session.edit.transformGizmoEnabled && edit.isGizmoHandleActive()) {
      selection.clearLongPressTimer()
      state.canvasPointerDown = null
      dropDoubleTap()
      return
    }
    if (runningRectangle()) return

    shell.closeFloatingMenus()
    if (state.toolMode === 'zoom-window') {
      selection.startZoomWindow(event)
      return
    }
    taps.cancelDeferredSelectionClear()
    const sidePanelOpen = shell.isSidePanelOpen()
    state.canvasPointerDown = {
      x: event.clientX,
      y: event.clientY,
      pointerId: event.pointerId,
      sidePanelOpen,
    }
    if (!sidePanelOpen) selection.startSelectionLongPress(event)
  }

  function handleCanvasPointerMove(event: PointerEvent) {
    const press = state.canvasPointerDown
    if (press?.pointerId === event.pointerId) {
      if (hasMovedFrom(press, event)) startNavigating(event.pointerId)
      if (session.display.workplanePickMode === 'three-point') selection.onSnapPointerMove(event)
    }
    const rectangle = runningRectangle()
    if (rectangle?.pointerId !== event.pointerId) return
    moveRectangleTo(rectangle, event)
    selection.updateRectangleGestureBox()
  }

  function startNavigating(pointerId: number) {
    if (!session.selection.longPressFired) selection.clearLongPressTimer()
    dropDoubleTap()
    markAsNavigation(pointerId)
  }

  function handleCanvasPointerUp(event: PointerEvent) {
    const isCleanTap = !event.button && isSinglePointerTap(state.canvasPointerTracker, event.pointerId)
    track(event)
    if (belongsToAnotherPointer(event.pointerId)) return
    selection.clearLongPressTimer()

    const { windowSelectionRect, zoomWindowGesture, longPressFired } = session.selection
    if (windowSelectionRect) {
      moveRectangleTo(windowSelectionRect, event)
      forgetPress()
      selection.finishWindowSelection()
      return
    }
    if (zoomWindowGesture) {
      moveRectangleTo(zoomWindowGesture, event)
      selection.finishZoomWindow()
      return
    }
    const press = state.canvasPointerDown
    forgetPress()
    if (longPressFired) {
      taps.releaseLongPress(event)
      return
    }
    if (!isCleanTap || !press || hasMovedFrom(press, event)) {
      dropDoubleTap()
      return
    }
    taps.routeCanvasTap(event, press.sidePanelOpen)
  }

  function handleCanvasPointerCancel(event: PointerEvent) {
    track(event)
    if (belongsToAnotherPointer(event.pointerId)) return
    if (state.toolMode === 'unlock-object') loading.exitUnlockPickMode({ announce: false })
    forgetPress()
    selection.endRectangleGesture()
  }

  // Pointers whose capture was taken away

  function handleCanvasLostCapture({ pointerId }: PointerEvent) {
    if (session.navigation.quadViewActive) return
    // Every finger loses its implicit capture after a normal release; only one that is still down matters.
    if (!state.canvasPointerTracker.activePointerIds.includes(pointerId)) return
    selection.clearLongPressTimer()
    if (!state.captureRecoveryRecords.has(pointerId)) {
      const press = state.canvasPointerDown
      state.captureRecoveryRecords.set(pointerId, {
        down: press?.pointerId === pointerId ? press : null,
        timer: 0,
      })
    }
    restartCanvasCaptureTimer(pointerId)
  }

  function restartCanvasCaptureTimer(pointerId: number) {
    const record = state.captureRecoveryRecords.get(pointerId)
    if (!record) return
    window.clearTimeout(record.timer)
    record.timer = window.setTimeout(() => {
      // The system uses pointer ids again: a late timer must not drop the finger that has the id now.
      if (state.captureRecoveryRecords.get(pointerId) === record) dropCanvasPointer(pointerId)
    }, captureRecoveryMs)
  }

  function takeCanvasCaptureRecord(pointerId: number) {
    const record = state.captureRecoveryRecords.get(pointerId)
    if (!record) return null
    window.clearTimeout(record.timer)
    state.captureRecoveryRecords.delete(pointerId)
    return record
  }

  function trackLostCanvasPointerMove(event: PointerEvent) {
    const record = state.captureRecoveryRecords.get(event.pointerId)
    if (!record) return
    if (session.navigation.quadViewActive) {
      dropCanvasPointer(event.pointerId)
      return
    }
    if (record.down && hasMovedFrom(record.down, event)) startNavigating(event.pointerId)
    restartCanvasCaptureTimer(event.pointerId)
  }

  function forwardCanvasPointerEnd(event: PointerEvent) {
    if (!state.captureRecoveryRecords.has(event.pointerId)) return
    if (session.navigation.quadViewActive) {
      dropCanvasPointer(event.pointerId)
      return
    }
    takeCanvasCaptureRecord(event.pointerId)
    const wasCancelled = event.type === 'pointercancel'
    if (wasCancelled) dropDoubleTap()
    if (event.composedPath().includes(ui.canvas)) return
    if (wasCancelled) handleCanvasPointerCancel(event)
    else handleCanvasPointerUp(event)
  }

  function handleWindowPointerDown(event: PointerEvent) {
    dropCanvasPointer(event.pointerId)
    if (state.captureRecoveryRecords.size === 0 || event.isPrimary) return
    state.canvasPointerTracker = { ...state.canvasPointerTracker, hadMultiplePointers: true }
    selection.clearLongPressTimer()
    dropDoubleTap()
  }

  function dropCanvasPointer(pointerId: number) {
    const record = takeCanvasCaptureRecord(pointerId)
    if (!record) return
    const isPress = record.down !== null && record.down === state.canvasPointerDown
    const ownsRectangle = runningRectangle()?.pointerId === pointerId
    if (!isPress && !ownsRectangle && !state.canvasPointerTracker.activePointerIds.includes(pointerId)) return
    track({ type: 'pointercancel', pointerId })
    if (isPress) forgetPress()
    if (ownsRectangle) selection.endRectangleGesture()
    dropDoubleTap()
    if (state.canvasPointerTracker.activePointerIds.length === 0) {
      navigation.resetOrbitPointerState(session.navigation.orbitControls, { element: ui.canvas })
    }
  }

  function dropAllCanvasCaptureRecords() {
    for (const pointerId of [...state.captureRecoveryRecords.keys()]) dropCanvasPointer(pointerId)
    dropDoubleTap()
  }

  function installCanvasPointers() {
    ui.canvas.addEventListener('pointerdown', handleCanvasPointerDown)
    ui.canvas.addEventListener('pointermove', handleCanvasPointerMove)
    ui.canvas.addEventListener('pointerup', handleCanvasPointerUp)
    ui.canvas.addEventListener('pointercancel', handleCanvasPointerCancel)
    ui.canvas.addEventListener('lostpointercapture', handleCanvasLostCapture)
    window.addEventListener('pointerdown', handleWindowPointerDown, true)
    window.addEventListener('pointermove', trackLostCanvasPointerMove, true)
    window.addEventListener('pointerup', forwardCanvasPointerEnd, true)
    window.addEventListener('pointercancel', forwardCanvasPointerEnd, true)
    window.addEventListener('blur', dropAllCanvasCaptureRecords)
  }

  return { installCanvasPointers }
}

/** Puts the dragged corner of a rectangle under the pointer; its positions count from the view's own corner. */
export function moveRectangleTo(rectangle: RectangleGesture, event: PointerEvent) {
  const { left, top } = rectangle.interactionContext.rect
  rectangle.currentX = event.clientX - left
  rectangle.currentY = event.clientY - top
}
