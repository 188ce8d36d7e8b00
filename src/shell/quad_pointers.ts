/*
 * Follows every finger on the four views from press to release and turns it into a stroke, a
 * rectangle, a long press or a tap. The press files a gesture under its pointer id and picks a
 * command, moves update that gesture, and release or cancel removes it before acting on it. The
 * map of gestures lives in the session's shell state; rectangles are kept in the selection state
 * and matched by pointer id. Moves and releases without a filed gesture are ignored.
 */
import {
  pointerDistance,
  swallow,
  tapDragThresholdPx,
  toPointerSample,
} from '../base/interaction/pointer_samples.ts'
import { VIEW_KEYS, type ViewKey, type ViewportKey } from '../base/view/view_keys.ts'
import type { App } from './app.ts'
import { resolveQuadViewPointerOwner } from './core/quad_pointer_owner.ts'
import type { QuadPointerGesture } from './state.ts'
import type { TapRouting } from './tap_routing.ts'
import type { ViewTouches } from './view_touches.ts'

/**
 * The pointers of the four views. Each view has an input element of its own; the gesture belongs to the view whose
 * element was pressed first, wherever the finger goes.
 */
export function createQuadPointers(
  { session, shell, display, navigation, selection, field, edit }: App,
  { hearTouches }: ViewTouches,
  taps: TapRouting,
) {
  const state = session.shell
  // This reference is taken once, so the map must be changed in place; a new map put on the state
  // would not be seen here.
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

  function releasePointer(pointerId: number): QuadPointerGesture | null {
    const gesture = gestures.get(pointerId)
    if (!gesture) return null
    // Deleted before the owner is marked, because the marking counts the gestures that remain. A
    // second release of the same pointer finds nothing and returns null.
    gestures.delete(pointerId)
    markQuadGestureOwner(gesture.view)
    return gesture
  }

  /** The finger is gone without a tap, and what it was drawing goes with it. */
  function dropPointer(pointerId: number) {
    const gesture = releasePointer(pointerId)
    if (!gesture) return
    // The other fingers go on: a palm is taken away in the middle of a pinch.
    if (gesturesOf(gesture.view).length === 0) resetControlsOf(gesture.view)
    if (gesture.command === 'screen-markup') field.cancelMarkupStroke()
    if (rectangleOf(pointerId)) selection.endRectangleGesture()
    shell.endPress()
  }

  function resetControlsOf(view: ViewKey) {
    navigation.resetOrbitPointerState(session.navigation.quadViewControls[view], {
      element: navigation.quadViewInputElement(view),
    })
  }

  function rectangleOf(pointerId: number) {
    const { rectangleGesture } = session.selection
    return rectangleGesture?.pointerId === pointerId ? rectangleGesture : null
  }

  const ownerDecision = (view: ViewKey) =>
    resolveQuadViewPointerOwner({
      quadViewActive: session.navigation.quadViewActive,
      activeView: session.navigation.activeQuadView,
      candidateView: view,
      activePointerViews: [...gestures.values()].map((gesture) => gesture.view),
    })

  function handleQuadPointerDown(event: PointerEvent, view: ViewportKey) {
    if (view === 'single') return
    navigation.cancelQuadTitleClick()
    // Decided before the new finger is filed, so the decision sees only the fingers that were
    // already down.
    if (ownerDecision(view).activate) navigation.activateQuadView(view, { announce: false })
    shell.cancelDeferredSelectionClear()

    const others = gesturesOf(view)
    const hadMultiple = others.length > 0
    // The flag is never cleared. With one finger down and a second added to the same view, both
    // get it, so neither can end as a tap even after the other has been lifted.
    for (const other of others) other.hadMultiple = true
    const { clientX: startX, clientY: startY, pointerId } = event
    const gesture: QuadPointerGesture = { view, startX, startY, moved: false, hadMultiple, command: '' }
    gestures.set(pointerId, gesture)
    markQuadGestureOwner(view)
    capturePointer(pointerId, view)
    startGesture(event, gesture)
  }

  function capturePointer(pointerId: number, view: ViewKey) {
    try {
      navigation.quadViewInputElement(view)?.setPointerCapture(pointerId)
    } catch {
      // The pointer was lifted in the meantime; the gesture goes on without capture.
    }
  }

  function startGesture(event: PointerEvent, gesture: QuadPointerGesture) {
    const { view } = gesture
    const sample = toPointerSample(event, view)
    // The first matching case wins. An active gizmo handle comes before everything else, and a
    // second finger comes before the tools, so it cancels the stroke that the first one began
    // instead of starting another.
    if (session.edit.transformGizmoEnabled && edit.isGizmoHandleActive()) {
      gesture.command = 'transform'
      shell.endPress()
    } else if (gesture.hadMultiple) {
      field.cancelMarkupStroke()
      selection.clearLongPressTimer()
    } else if (state.toolMode === 'zoom-window') {
      gesture.command = 'zoom-window'
      selection.startZoomWindow(sample)
      event.stopPropagation()
    } else if (state.runningTool?.drag === 'stroke') {
      gesture.command = 'screen-markup'
      field.startMarkupStroke(sample, view)
    } else if (state.toolMode === 'select' && event.isPrimary) {
      selection.startSelectionLongPress(sample)
    }
  }

  function handleQuadPointerMove(event: PointerEvent) {
    const gesture = gestures.get(event.pointerId)
    if (!gesture || !session.navigation.quadViewActive) return
    if (display.quadSceneInteractionActive()) {
      // The command stays "transform" for the rest of the gesture, so the release does nothing
      // more even if the scene interaction has ended by then.
      gesture.command = 'transform'
      gesture.moved = true
      shell.endPress()
      return
    }
    // Matched by pointer id and not by command, so a rectangle that begins after the press is
    // followed too. It comes before the tap tolerance, so even small moves resize the box.
    if (rectangleOf(event.pointerId)) {
      selection.updateRectangleGestureBox(event)
      swallow(event)
      return
    }
    const sample = toPointerSample(event, gesture.view)
    if (gesture.command === 'screen-markup' && !gesture.hadMultiple) {
      field.extendMarkupStroke(sample, gesture.view)
      swallow(event)
      return
    }
    if (isBeyondTap(event, gesture)) {
      // Once set, this stays: a finger that wanders off and returns to its starting point is still
      // a drag.
      gesture.moved = true
      shell.endDoubleTap()
      selection.clearLongPressTimer()
    }
    guideToolMove(event, gesture)
  }

  function isBeyondTap(event: PointerEvent, { startX: x, startY: y }: QuadPointerGesture): boolean {
    // Measured from the place of the press, not from the last move, so slow drift adds up. An
    // empty pointer type is given the touch tolerance.
    return pointerDistance({ x, y }, event) > tapDragThresholdPx(event.pointerType || 'touch')
  }

  /** Within the tap tolerance a tool previews its next point, and the view below does not move. */
  function guideToolMove(event: PointerEvent, gesture: QuadPointerGesture) {
    if (gesture.moved || gesture.hadMultiple) {
      // Without a preview there is nothing to erase, which spares a redraw on every move of a
      // drag.
      if (!session.selection.currentSnap) return
      selection.dropSnapPreview()
      field.redrawMarkupLayer()
      return
    }
    const wish = taps.wishOfRunningTool()
    if (wish === 'preview') selection.onSnapPointerMove(toPointerSample(event, gesture.view))
    // With no tool claiming the move, select mode still holds the view in place, except in "iso",
    // where the event travels on even within the tolerance.
    const holdsStill = wish !== 'pass' || (state.toolMode === 'select' && gesture.view !== 'iso')
    if (holdsStill) event.stopPropagation()
  }

  function handleQuadPointerUp(event: PointerEvent) {
    const gesture = releasePointer(event.pointerId)
    if (!gesture) return
    // Reading the long press also clears it, so the answer is kept for the decision at the end.
    // This runs ahead of the early returns so that no press outlives its finger.
    const wasLongPress = shell.endPress()
    if (gesture.command === 'transform' || display.quadSceneInteractionActive()) return
    if (rectangleOf(event.pointerId)) {
      finishRectangle(event)
      return
    }
    const sample = toPointerSample(event, gesture.view)
    if (gesture.command === 'screen-markup') {
      if (gesture.hadMultiple) field.cancelMarkupStroke()
      else field.finishMarkupStroke(sample, gesture.view)
      event.preventDefault()
      return
    }
    // A drag may be quicker than the move events.
    const isTap = !gesture.moved && !isBeyondTap(event, gesture) && !gesture.hadMultiple && !event.button
    // A long press that has fired takes precedence, so a finger that stayed still does not also
    // count as a tap.
    if (wasLongPress) taps.releaseLongPress(sample)
    else if (isTap) taps.routeQuadTap(sample, gesture.view)
  }

  function finishRectangle(event: PointerEvent) {
    // The release point is applied first, so the box ends where the finger left, even if no move
    // event reported that place.
    selection.updateRectangleGestureBox(event)
    if (session.selection.rectangleGesture?.purpose === 'select') {
      // The orbit controls have seen the press, so they must see the release too.
      event.preventDefault()
      selection.finishWindowSelection()
    } else {
      swallow(event)
      selection.finishZoomWindow()
    }
  }

  function handleQuadPointerCancel(pointerId: number) {
    // A pointer without a gesture here must not clear the preview or cause a redraw.
    if (!gestures.has(pointerId)) return
    dropPointer(pointerId)
    selection.dropSnapPreview()
    field.redrawMarkupLayer()
  }

  function resetQuadPointerGestures({ resetControls = false } = {}) {
    // The ids are copied first because dropPointer deletes from the map during the loop.
    for (const pointerId of [...gestures.keys()]) dropPointer(pointerId)
    // Dropping pointers resets only the views that had a finger; this covers the remaining ones as
    // well.
    if (resetControls) VIEW_KEYS.forEach(resetControlsOf)
  }

  function install() {
    hearTouches({
      usesUp: (_event, view) => view !== 'single' && !ownerDecision(view).accepted,
      press: handleQuadPointerDown,
      move: handleQuadPointerMove,
      release: handleQuadPointerUp,
      cancel: handleQuadPointerCancel,
    })
  }

  return {
    install,
    reset: () => resetQuadPointerGestures({ resetControls: true }),
    resetQuadPointerGestures,
  }
}
