import { tapDragThresholdPx } from '../base/interaction/pointer_samples.ts'
import { allowsNavigationWhilePicking, takesMarkupLayer } from '../base/interaction/running_tool.ts'
import type { App } from './app.ts'
import {
  isNavigationPointer,
  isSinglePointerTap,
  noPointers,
  reduceViewportPointerState,
  type TrackedPointerEvent,
} from './core/pointer_tracking.ts'
import type { GestureRecogniser } from './gesture.ts'
import type { TapRouting } from './tap_routing.ts'
import type { ViewTouches } from './view_touches.ts'

/**
 * The pointers of the markup layer, which lies over the canvas while a tool takes points or a markup is edited. In these
 * tools the orbit controls listen on the same layer, so moves within the tap tolerance are withheld from them: a trembling
 * finger must not turn the view it is about to tap.
 */
export function createMarkupLayerPointers(
  { ui, session, shell, selection, field }: App,
  { hearTouches }: ViewTouches,
  taps: TapRouting,
): GestureRecogniser {
  const state = session.shell
  const layer = ui.markupLayer

  function track(event: TrackedPointerEvent & { readonly pointerType?: string }, type = event.type) {
    const dragThresholdPx = allowsNavigationWhilePicking(state.runningTool)
      ? tapDragThresholdPx(event.pointerType)
      : Number.POSITIVE_INFINITY
    const { pointerId, clientX, clientY } = event
    state.markupPointerTracker = reduceViewportPointerState(
      state.markupPointerTracker,
      { type, pointerId, clientX, clientY },
      { dragThresholdPx },
    )
  }

  const isToolRunning = () => takesMarkupLayer(state.runningTool)

  function dropSnapAndRedraw() {
    selection.dropSnapPreview()
    field.redrawMarkupLayer()
  }

  function handleMarkupLayerPointerDown(event: PointerEvent) {
    const isPicking = isToolRunning()
    if (isPicking || (event.target as Element).closest('[data-markup-id]')) shell.endDoubleTap()
    if (isPicking) {
      track(event)
      if (state.markupPointerTracker.hadMultiplePointers) {
        field.cancelMarkupStroke()
        dropSnapAndRedraw()
        return
      }
    }
    if (field.beginMarkupDrag(event) || !event.isPrimary) return
    const tool = state.runningTool
    // Its finger lies where the tip will be.
    if (tool?.drag === 'nothing' && tool.previewsSnap) selection.onSnapPointerMove(event)
    if (tool?.drag !== 'stroke') return
    event.preventDefault()
    if (field.startMarkupStroke(event)) layer.setPointerCapture(event.pointerId)
  }

  function handleMarkupLayerPointerMove(event: PointerEvent) {
    if (isToolRunning()) track(event)
    if (state.markupPointerTracker.hadMultiplePointers || field.moveMarkupDrag(event)) return

    const wish = taps.wishOfRunningTool()
    if (wish !== 'pass') {
      if (isNavigationPointer(state.markupPointerTracker, event.pointerId)) {
        if (session.selection.currentSnap || session.selection.pendingSnapPointer) dropSnapAndRedraw()
        return
      }
      if (wish === 'preview') selection.onSnapPointerMove(event)
      // Where one finger can't move the view, the controls need its place for the second one.
      if (allowsNavigationWhilePicking(state.runningTool)) event.stopPropagation()
      return
    }
    if (field.extendMarkupStroke(event)) event.preventDefault()
  }

  function handleMarkupLayerPointerUp(event: PointerEvent) {
    if (isToolRunning()) {
      // The release counts as a last move, so that a drag quicker than the move events is still a drag.
      track(event, 'pointermove')
      const isCleanTap = !event.button && isSinglePointerTap(state.markupPointerTracker, event.pointerId)
      track(event)
      if (!isCleanTap) {
        field.cancelMarkupStroke()
        dropSnapAndRedraw()
        return
      }
    }
    taps.routeMarkupLayerTap(event)
    if (layer.hasPointerCapture(event.pointerId)) layer.releasePointerCapture(event.pointerId)
    dropSnapAndRedraw()
  }

  /** A lost arrow or leader ends its tool; in every other tool only the preview of the next point goes. */
  function handleMarkupLayerPointerCancel(pointerId: number) {
    track({ type: 'pointercancel', pointerId })
    if (field.endMarkupDrag(pointerId)) return
    if (session.field.markupStrokeDraft?.pointerId === pointerId) {
      field.cancelMarkupStroke()
      shell.setToolMode('select')
    }
    dropSnapAndRedraw()
  }

  /** A mouse shows where it would snap to before its button is pressed. */
  function previewUnderMouse(event: PointerEvent) {
    if (event.buttons === 0 && taps.wishOfRunningTool() === 'preview') selection.onSnapPointerMove(event)
  }

  /** Two fingers move the view, also where one of them lies on a markup: the canvas takes over the one that it did not hear. */
  function giveFingersToView(event: PointerEvent) {
    if (event.isPrimary || state.toolMode !== 'select') return
    const isOnMarkup = (event.target as Element).closest('[data-markup-id]') !== null
    if (!isOnMarkup && event.target !== ui.canvas) return
    const first = field.giveUpMarkupDrag()
    if (first) passToCanvas(first)
    if (!isOnMarkup) return
    event.stopPropagation()
    passToCanvas(event)
  }

  function passToCanvas({ pointerId, pointerType, isPrimary, clientX, clientY }: PointerEvent) {
    const press = { pointerId, pointerType, isPrimary, clientX, clientY, bubbles: true, cancelable: true }
    ui.canvas.dispatchEvent(new PointerEvent('pointerdown', press))
    ui.canvas.setPointerCapture(pointerId)
  }

  function install() {
    window.addEventListener('pointerdown', giveFingersToView, true)
    layer.addEventListener('pointermove', previewUnderMouse)
    hearTouches(
      {
        press: handleMarkupLayerPointerDown,
        move: handleMarkupLayerPointerMove,
        release: handleMarkupLayerPointerUp,
        cancel: handleMarkupLayerPointerCancel,
      },
      layer,
    )
  }

  function reset() {
    const { markupDrag, markupStrokeDraft } = session.field
    for (const pointerId of [markupDrag?.pointerId, ...state.markupPointerTracker.activePointerIds]) {
      if (pointerId !== undefined && layer.hasPointerCapture(pointerId))
        layer.releasePointerCapture(pointerId)
    }
    state.markupPointerTracker = noPointers
    if (!markupStrokeDraft) return
    field.cancelMarkupStroke()
    dropSnapAndRedraw()
  }

  return { install, reset }
}
