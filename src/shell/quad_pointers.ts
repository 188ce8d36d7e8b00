import { tapDragThresholdPx } from '../measure/core/tool_ids.ts'
import { resolveQuadViewPointerOwner } from '../navigation/core/quad_plan.ts'
import { VIEW_KEYS, type ViewKey } from '../navigation/core/view_keys.ts'
import type { App } from './app.ts'
import { moveRectangleTo } from './canvas_pointers.ts'
import { captureRecoveryMs, pointerDistance, swallow, toPointerSample } from './core/pointer_samples.ts'
import type { OutsidePresses } from './outside_presses.ts'
import type { QuadPointerGesture } from './state.ts'
import type { TapRouting } from './tap_routing.ts'

/**
 * The pointers of the four views. Each view has an input element of its own; the gesture belongs to the view whose
 * element was pressed first, wherever the finger goes.
 */
export function createQuadPointers(
  { ui, session, loading, display, navigation, selection, field, edit }: App,
  taps: TapRouting,
  outside: OutsidePresses,
) {
  const state = session.shell
  const gestures = state.quadPointerGestures

  const gesturesOf = (view: ViewKey) => [...gestures.values()].filter((gesture) => gesture.view === view)

  /** A view with a finger on it stretches its hit area over all four, so that the finger stays with it. */
  function markQuadGestureOwner(view: ViewKey) {
    const input = navigation.quadViewInputElement(view)
    const owns = gesturesOf(view).length > 0
    for (const element of [input, input?.closest('[data-quad-view]')]) {
      element?.classList.toggle('quad-gesture-owner', owns)
    }
  }

  function releaseQuadPointer(pointerId: number): QuadPointerGesture | null {
    const gesture = gestures.get(pointerId)
    if (!gesture) return null
    window.clearTimeout(gesture.captureRecoveryTimer)
    gestures.delete(pointerId)
    markQuadGestureOwner(gesture.view)
    return gesture
  }

  function forgetPress() {
    selection.clearLongPressTimer()
    state.canvasPointerDown = null
  }

  function resetControlsOf(view: ViewKey) {
    navigation.resetOrbitPointerState(session.navigation.quadViewControls[view], {
      element: navigation.quadViewInputElement(view),
    })
  }

  const rectangleOf = (pointerId: number) =>
    [session.selection.windowSelectionRect, session.selection.zoomWindowGesture].find(
      (rectangle) => rectangle?.pointerId === pointerId,
    )

  function handleQuadPointerDown(event: PointerEvent, view: ViewKey) {
    if (outside.dismissMenusOnCanvasPress(event)) return
    const decision = resolveQuadViewPointerOwner({
      quadViewActive: session.navigation.quadViewActive,
      activeView: session.navigation.activeQuadView,
      candidateView: view,
      activePointerViews: [...gestures.values()].map((gesture) => gesture.view),
    })
    if (!decision.accepted) {
      swallow(event)
      return
    }
    navigation.cancelQuadTitleClick()
    if (decision.activate) navigation.activateQuadView(view, { announce: false })
    taps.cancelDeferredSelectionClear()

    const others = gesturesOf(view)
    const hadMultiple = others.length > 0
    if (state.toolMode === 'unlock-object') loading.recordUnlockPress(event, { multiple: hadMultiple, view })
    for (const other of others) other.hadMultiple = true
    const gesture: QuadPointerGesture = {
      view,
      startX: event.clientX,
      startY: event.clientY,
      moved: false,
      hadMultiple,
      command: '',
      captureLost: false,
      captureRecoveryTimer: 0,
    }
    gestures.set(event.pointerId, gesture)
    markQuadGestureOwner(view)
    capturePointer(event.pointerId, view)
    startGesture(event, gesture)
  }

  function capturePointer(pointerId: number, view: ViewKey): boolean {
    try {
      navigation.quadViewInputElement(view)?.setPointerCapture(pointerId)
      return true
    } catch {
      // The pointer was lifted in the meantime; the gesture goes on without capture.
      return false
    }
  }

  function startGesture(event: PointerEvent, gesture: QuadPointerGesture) {
    const { view } = gesture
    const sample = toPointerSample(event, view)
    if (session.edit.transformGizmoEnabled && edit.isGizmoHandleActive()) {
      gesture.command = 'transform'
      forgetPress()
    } else if (gesture.hadMultiple) {
      field.cancelMarkupStroke()
      forgetPress()
    } else if (state.toolMode === 'zoom-window') {
      gesture.command = 'zoom-window'
      selection.startZoomWindow(sample)
      swallow(event)
    } else if (state.runningTool?.drag === 'stroke') {
      gesture.command = 'screen-markup'
      field.startMarkupStroke(sample, view)
    } else if (state.toolMode === 'select' && event.isPrimary) {
      const { clientX: x, clientY: y, pointerId } = event
      state.canvasPointerDown = { x, y, pointerId, sidePanelOpen: false, quadView: view }
      selection.startSelectionLongPress(sample)
    }
  }

  function handleQuadPointerMove(event: PointerEvent) {
    const gesture = gestures.get(event.pointerId)
    if (!gesture || !session.navigation.quadViewActive) return
    if (gesture.captureLost) recoverQuadPointerCapture(event.pointerId, gesture)

    if (display.quadSceneInteractionActive()) {
      gesture.command = 'transform'
      gesture.moved = true
      forgetPress()
      return
    }
    const rectangle = rectangleOf(event.pointerId)
    if (rectangle) {
      moveRectangleTo(rectangle, event)
      selection.updateRectangleGestureBox()
      swallow(event)
      return
    }
    const sample = toPointerSample(event, gesture.view)
    if (gesture.command === 'screen-markup' && !gesture.hadMultiple) {
      field.extendMarkupStroke(sample, gesture.view)
      swallow(event)
      return
    }
    const start = { x: gesture.startX, y: gesture.startY }
    if (pointerDistance(start, event) > tapDragThresholdPx(event.pointerType || 'touch')) {
      gesture.moved = true
      session.navigation.doubleTapState = null
      if (!session.selection.longPressFired) selection.clearLongPressTimer()
      state.canvasPointerDown = null
    }
    guideToolMove(event, gesture)
  }

  /** Within the tap tolerance a tool previews its next point, and the view below does not move. */
  function guideToolMove(event: PointerEvent, gesture: QuadPointerGesture) {
    if (gesture.moved || gesture.hadMultiple) {
      if (!session.selection.currentSnap) return
      selection.dropSnapPreview()
      field.redrawMarkupLayer()
      return
    }
    const wish = taps.wishOfRunningTool()
    if (wish === 'preview') selection.onSnapPointerMove(toPointerSample(event, gesture.view))
    const holdsStill = wish !== 'pass' || (state.toolMode === 'select' && gesture.view !== 'iso')
    if (holdsStill) event.stopPropagation()
  }

  function handleQuadPointerUp(event: PointerEvent) {
    const gesture = releaseQuadPointer(event.pointerId)
    if (!gesture) return
    if (gesture.command === 'transform' || display.quadSceneInteractionActive()) {
      forgetPress()
      return
    }
    const { longPressFired, windowSelectionRect } = session.selection
    const rectangle = rectangleOf(event.pointerId)
    if (rectangle) {
      moveRectangleTo(rectangle, event)
      forgetPress()
      session.selection.longPressFired = false
      if (rectangle === windowSelectionRect) {
        // The orbit controls have seen the press, so they must see the release too.
        event.preventDefault()
        selection.finishWindowSelection()
      } else {
        swallow(event)
        selection.finishZoomWindow()
      }
      return
    }
    const sample = toPointerSample(event, gesture.view)
    if (gesture.command === 'screen-markup') {
      if (gesture.hadMultiple) field.cancelMarkupStroke()
      else field.finishMarkupStroke(sample, gesture.view)
      event.preventDefault()
      return
    }
    forgetPress()
    session.selection.longPressFired = false
    const isTap = !gesture.moved && !gesture.hadMultiple && !event.button
    if (longPressFired) taps.releaseLongPress(sample)
    else if (isTap) taps.routeQuadTap(sample, gesture.view)
  }

  function handleQuadPointerCancel(event: PointerEvent) {
    const gesture = releaseQuadPointer(event.pointerId)
    if (!gesture) return
    if (state.toolMode === 'unlock-object') loading.exitUnlockPickMode({ announce: false })
    resetControlsOf(gesture.view)
    if (gesture.command === 'screen-markup') field.cancelMarkupStroke()
    if (rectangleOf(event.pointerId)) selection.endRectangleGesture()
    forgetPress()
    session.selection.longPressFired = false
    selection.dropSnapPreview()
    field.redrawMarkupLayer()
  }

  // The web view may take the capture away; the next move takes it back, and a silent pointer is dropped.

  function scheduleQuadCaptureRecovery({ pointerId }: PointerEvent, view: ViewKey) {
    const gesture = gestures.get(pointerId)
    if (gesture?.view !== view || gesture.captureRecoveryTimer) return
    gesture.captureLost = true
    gesture.captureRecoveryTimer = window.setTimeout(() => {
      if (gestures.get(pointerId) !== gesture || !gesture.captureLost) return
      releaseQuadPointer(pointerId)
      resetControlsOf(view)
      forgetPress()
    }, captureRecoveryMs)
  }

  function recoverQuadPointerCapture(pointerId: number, gesture: QuadPointerGesture) {
    window.clearTimeout(gesture.captureRecoveryTimer)
    gesture.captureRecoveryTimer = 0
    gesture.captureLost = !capturePointer(pointerId, gesture.view)
  }

  function resetQuadPointerGestures({ resetControls = false } = {}) {
    for (const pointerId of [...gestures.keys()]) {
      releaseQuadPointer(pointerId)
      // Nobody would hear the release that ends it.
      if (rectangleOf(pointerId)) selection.endRectangleGesture()
    }
    if (resetControls) VIEW_KEYS.forEach(resetControlsOf)
  }

  function installQuadPointers() {
    for (const input of ui.quadViewOverlay.querySelectorAll<HTMLElement>('[data-quad-input]')) {
      const view = input.dataset['quadInput'] as ViewKey
      input.addEventListener('pointerdown', (event) => handleQuadPointerDown(event, view), true)
      input.addEventListener('lostpointercapture', (event) => scheduleQuadCaptureRecovery(event, view))
      input.addEventListener('contextmenu', (event) => event.preventDefault())
    }
    window.addEventListener('pointermove', handleQuadPointerMove, true)
    window.addEventListener('pointerup', handleQuadPointerUp, true)
    window.addEventListener('pointercancel', handleQuadPointerCancel, true)
  }

  return { installQuadPointers, resetQuadPointerGestures }
}
