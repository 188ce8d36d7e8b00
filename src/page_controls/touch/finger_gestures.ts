import {
  pointerDistance,
  selectTapTolerancePx,
  swallow,
  tapDragThresholdPx,
  toPointerSample,
} from '../../base/interaction/pointer_samples.ts'
import { isPickTool } from '../../base/interaction/running_tool.ts'
import { isFixedOnScreen } from '../../base/markup/markup_record.ts'
import { axisAlignedViews, VIEW_KEYS, type ViewKey, type ViewportKey } from '../../base/view/view_keys.ts'
import { viewTitles } from '../../base/view/view_names.ts'
import type { Finger } from '../../shell/state.ts'
import type { App } from '../app.ts'
import { resolveQuadViewPointerOwner } from '../core/quad_pointer_owner.ts'
import type { TapRouting } from './tap_routing.ts'
import type { ViewTouches } from './view_touches.ts'

const quadViewOf = (view: ViewportKey) => (view === 'single' ? null : view)

/**
 * What a finger on the model does: it taps, rests, draws a rectangle or a stroke, drags a markup, or moves the view, which is
 * then the affair of the view's controls. They hear the same finger, except where an event is withheld from them here.
 */
export function createFingerGestures(
  { session, shell, navigation, views, selection, markupTools }: App,
  { hearTouches }: ViewTouches,
  taps: TapRouting,
) {
  const state = session.shell
  const { fingers } = state

  function press(event: PointerEvent, view: ViewportKey) {
    const { pointerId, clientX: x, clientY: y, isPrimary } = event
    shell.liftFinger(pointerId)
    // While the single view selects, a finger that rests beside it counts as well.
    const isAlone = fingers.size === 0 && (isPrimary || view !== 'single' || state.runningTool !== null)
    shell.putFingerDown(pointerId, { view, x, y })
    const isOtherView = view !== 'single' && takeQuadView(view, pointerId)
    shell.dropDeferredWork()
    if (isAlone) {
      const onlyActivates = isOtherView && holdsPoints()
      shell.awaitTap(pointerId, { onlyActivates })
      if (!onlyActivates) begin(event, view)
      return
    }
    shell.dropLongPress()
    markupTools.cancelMarkupStroke()
    dropSnap()
  }

  /** Who turns to another view for the next point first wants to see where it is. */
  const holdsPoints = () =>
    Boolean(state.runningTool?.points?.length || session.selection.workplanePickPoints.length)

  function begin(event: PointerEvent, view: ViewportKey) {
    const sample = toPointerSample(event, quadViewOf(view))
    const tool = state.runningTool
    if (markupTools.beginMarkupDrag(event)) {
      shell.endDoubleTap()
    } else if (tool?.drag === 'stroke') {
      event.preventDefault()
      markupTools.startMarkupStroke(sample)
    } else if (tool?.drag === 'nothing' && tool.previewsSnap) {
      // The finger lies where the tip will be.
      selection.onSnapPointerMove(sample)
    } else if (state.toolMode === 'zoom-window') {
      selection.startZoomWindow(sample)
    } else if (event.isPrimary) {
      selection.startSelectionLongPress(sample)
    }
  }

  function move(event: PointerEvent, view: ViewportKey) {
    const finger = fingers.get(event.pointerId)
    if (!finger) return
    if (drawsRectangle(event.pointerId)) {
      selection.updateRectangleGestureBox(event)
      swallow(event)
      return
    }
    const sample = toPointerSample(event, quadViewOf(view))
    if (markupTools.moveMarkupDrag(event)) return
    if (markupTools.extendMarkupStroke(sample)) {
      event.preventDefault()
      return
    }
    if (finger.mayTap && isBeyondTap(event, finger)) shell.startMoving()
    if (!finger.mayTap) {
      dropSnap()
      return
    }
    if (state.runningTool?.previewsSnap || session.selection.workplanePickMode === 'three-point')
      selection.onSnapPointerMove(sample)
    if (holdsStill(view)) event.stopPropagation()
  }

  function isBeyondTap(event: PointerEvent, finger: Finger): boolean {
    // No drag of this tool moves the view.
    if (state.runningTool?.drag) return false
    const tolerance = isPickTool(state.runningTool) ? tapDragThresholdPx : selectTapTolerancePx
    return pointerDistance(finger, event) > tolerance(event.pointerType || 'touch')
  }

  /**
   * A trembling finger must not turn the view that it is about to tap. Where it can't, the controls need its place for the
   * second finger. What stands on the screen would leave with the view.
   */
  function holdsStill(view: ViewportKey): boolean {
    if (state.runningTool) return !state.runningTool.drag
    const isOnAxis = view !== 'single' && axisAlignedViews.has(view)
    return state.toolMode === 'select' && (isOnAxis || session.markList.markupRecords.some(isFixedOnScreen))
  }

  function release(event: PointerEvent, view: ViewportKey) {
    const finger = lift(event.pointerId)
    if (!finger) return
    if (finger.mayTap && !isBeyondTap(event, finger)) shell.takeDueLongPress()
    const wasLongPress = shell.endPress()
    const sample = toPointerSample(event, quadViewOf(view))
    if (drawsRectangle(event.pointerId)) {
      finishRectangle(event)
    } else if (markupTools.endMarkupDrag(event.pointerId)) {
      return
    } else if (wasLongPress) {
      taps.releaseLongPress(sample)
    } else if (finger.mayTap && !isBeyondTap(event, finger) && !event.button) {
      // Also a drag may be quicker than the move events.
      taps.routeTap(sample, view)
    } else {
      shell.endDoubleTap()
      if (finger.onlyActivates && !isBeyondTap(event, finger))
        shell.showToast(`已激活${viewTitles[view as ViewKey]}；请点击下一个点`)
    }
    dropSnap()
  }

  function finishRectangle(event: PointerEvent) {
    selection.updateRectangleGestureBox(event)
    if (session.selection.rectangleGesture?.purpose === 'select') selection.finishWindowSelection()
    else selection.finishZoomWindow()
  }

  /** What the finger was drawing goes with it. */
  function cancel(pointerId: number) {
    const finger = lift(pointerId)
    if (!finger) return
    // A palm is taken away in the middle of a pinch: the other fingers go on.
    const isLast = fingers.size === 0
    if (isLast) resetControlsOf(finger.view)
    shell.endPress()
    shell.endDoubleTap()
    // Before the tools end, which would forget the snap and leave it drawn.
    dropSnap()
    if (markupTools.endMarkupDrag(pointerId)) return
    const drewStroke = session.markList.markupStrokeDraft?.pointerId === pointerId
    const leavesZoomTools = isLast && finger.view === 'single' && !state.runningTool
    if (drawsRectangle(pointerId) || leavesZoomTools) selection.endRectangleGesture()
    // Its tool ends with it.
    else if (drewStroke) shell.setToolMode('select')
  }

  const drawsRectangle = (pointerId: number) => session.selection.rectangleGesture?.pointerId === pointerId

  function dropSnap() {
    if (!session.selection.currentSnap && !session.selection.pendingSnapPointer) return
    selection.dropSnapPreview()
    markupTools.redrawMarkupLayer()
  }

  function lift(pointerId: number): Finger | undefined {
    const finger = shell.liftFinger(pointerId)
    if (finger && finger.view !== 'single') markOwner(finger.view)
    return finger
  }

  // The four views

  /** One gesture belongs to one view: a finger in another one is refused meanwhile. */
  const ownerDecision = (view: ViewKey) =>
    resolveQuadViewPointerOwner({
      quadViewActive: session.views.quadViewActive,
      activeView: session.views.activeQuadView,
      candidateView: view,
      activePointerViews: [...fingers.values()].map((finger) => finger.view as ViewKey),
    })

  /** Answers whether another view was the active one. */
  function takeQuadView(view: ViewKey, pointerId: number): boolean {
    navigation.cancelQuadTitleClick()
    const { activate } = ownerDecision(view)
    if (activate) navigation.activateQuadView(view, { announce: false })
    markOwner(view)
    try {
      views.quadViewInputElement(view)?.setPointerCapture(pointerId)
    } catch {
      // The pointer was lifted in the meantime; the gesture goes on without capture.
    }
    return activate
  }

  /** A view with a finger on it stretches its hit area over all four, so that the finger stays with it. */
  function markOwner(view: ViewKey) {
    const input = views.quadViewInputElement(view)
    for (const element of [input, input?.closest('[data-quad-view]')])
      element?.classList.toggle('quad-gesture-owner', fingers.size > 0)
  }

  function resetControlsOf(view: ViewportKey) {
    const { orbitControls, quadViewControls } = session.views
    views.resetOrbitPointerState(view === 'single' ? orbitControls : quadViewControls[view])
  }

  function reset() {
    for (const pointerId of [...fingers.keys()]) {
      lift(pointerId)
      markupTools.endMarkupDrag(pointerId)
    }
    markupTools.cancelMarkupStroke()
    dropSnap()
    for (const view of ['single', ...VIEW_KEYS] as const) resetControlsOf(view)
  }

  function install() {
    const usesUp = (_: PointerEvent, view: ViewportKey) => view !== 'single' && !ownerDecision(view).accepted
    hearTouches({ usesUp, press, move, release, cancel })
  }

  return { install, reset }
}
