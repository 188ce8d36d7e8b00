import { previewsNextPoint } from '../measure/core/tool_ids.ts'
import type { ViewKey } from '../navigation/core/view_keys.ts'
import type { App } from './app.ts'
import type { PointerLike, PointerSample } from './core/pointer_samples.ts'
import { guardAgainstClickOf } from './core/side_panel_presses.ts'

/** What a tool wants of a move that is still within the tap tolerance. */
type MoveWish = 'preview' | 'hold' | 'pass'

/**
 * A clean tap is offered to the running tool first and to the selection last. Every tool answers whether it took the tap;
 * one that can't use it says so itself and still takes it, so that a tap meant for a tool never selects.
 */
export function createTapRouting({ session, shell, loading, display, selection, measure, field, edit }: App) {
  function dropDoubleTap() {
    session.navigation.doubleTapState = null
  }

  /** A tool, or a command that waited for a selection, may open a dialog right under the finger. */
  function guardAgainstOwnClick(tap: PointerLike) {
    session.shell.ghostClickGuard = guardAgainstClickOf(tap)
  }

  const isSelecting = () => session.shell.toolMode === 'select' || session.shell.toolMode === 'zoom-selected'

  /** Text, dot, or a leader whose tip is bound to the model: placed by a tap, not drawn by a stroke. */
  function isTapPlacedMarkupTool(): boolean {
    const { toolMode } = session.shell
    const isModelLeader = toolMode === 'leader' && session.field.markupAnchorMode === 'model'
    return toolMode === 'text' || toolMode === 'dot' || isModelLeader
  }

  /** Arrows and screen leaders are drawn with one stroke. */
  function isScreenStrokeTool(): boolean {
    const { toolMode } = session.shell
    return toolMode === 'arrow' || (toolMode === 'leader' && session.field.markupAnchorMode === 'screen')
  }

  /** Asked only for a finger that has not left the tap tolerance. */
  function wishOfRunningTool(): MoveWish {
    const { runningTool } = session.shell
    if (runningTool) return runningTool.previewsSnap ? 'preview' : 'hold'
    const { pointTransformSession, rotateSession, surfaceCommandSession, trimSplitSession } = session.edit
    const { measurementDraft, segmentLengthSession } = session.measure
    if (pointTransformSession || rotateSession || surfaceCommandSession) return 'preview'
    if (measurementDraft) return previewsNextPoint(measurementDraft.kind) ? 'preview' : 'hold'
    const takesPlainTaps = trimSplitSession ?? session.display.sectionPlaneDraft ?? segmentLengthSession
    return takesPlainTaps ? 'hold' : 'pass'
  }

  function offerToRunningTool(tap: PointerEvent | PointerSample): boolean {
    const tool = session.shell.runningTool
    if (!tool) return false
    tool.takeTap(tap)
    if (session.shell.runningTool === tool) {
      tool.showGuide()
      field.redrawMarkupLayer()
    }
    return true
  }

  /** The tools of session edits that take points, in the order in which they are offered a tap. */
  function offerToEditTools(tap: PointerEvent | PointerSample): boolean {
    const tools = session.edit
    return (
      (tools.pointTransformSession !== null && edit.handlePointToPointTap(tap)) ||
      (tools.rotateSession !== null && edit.handleRotateOrientTap(tap)) ||
      (tools.trimSplitSession !== null && edit.handleTrimSplitTap(tap)) ||
      (tools.surfaceCommandSession !== null && edit.addSurfaceCommandPick(tap))
    )
  }

  function offerToDrawingAndMeasuring(tap: PointerEvent | PointerSample): boolean {
    return measure.handleSegmentLengthTap(tap) || measure.handleMeasurementTap(tap)
  }

  const offerToSectionDrawing = (tap: PointerEvent | PointerSample) =>
    session.display.sectionPlaneDraft !== null && display.handleSectionDrawTap(tap)

  const offerToWorkplanePick = (tap: PointerEvent | PointerSample) =>
    session.display.workplanePickMode !== '' && display.handleWorkplanePickTap(tap)

  /** A tap on the single view's canvas, which takes pointers outside of the drawing modes. */
  function routeCanvasTap(tap: PointerEvent, sidePanelWasOpen: boolean) {
    guardAgainstOwnClick(tap)
    if (offerToWorkplanePick(tap)) {
      dropDoubleTap()
    } else if (sidePanelWasOpen) {
      dropDoubleTap()
      shell.closeLayersAndFieldPanels()
    } else if (session.shell.toolMode === 'unlock-object') {
      loading.handleUnlockTap(tap, 'single')
    } else if (isSelecting()) {
      selection.handleSelectTap(tap, 'single')
    } else {
      dropDoubleTap()
    }
  }

  /** A release on the markup layer; false leaves it to the screen stroke being drawn. */
  function routeMarkupLayerTap(tap: PointerEvent): boolean {
    guardAgainstOwnClick(tap)
    if (field.endMarkupDrag(tap)) return true
    if (offerToRunningTool(tap)) return true
    if (offerToEditTools(tap) || offerToSectionDrawing(tap) || offerToDrawingAndMeasuring(tap)) return true
    return isTapPlacedMarkupTool() && field.placeMarkupAtTap(tap)
  }

  /** A tap in one of the four views; only the active one takes taps. */
  function routeQuadTap(tap: PointerSample, view: ViewKey) {
    if (view !== session.navigation.activeQuadView) return
    guardAgainstOwnClick(tap)
    if (session.shell.toolMode === 'unlock-object') {
      loading.handleUnlockTap(tap, view)
      return
    }
    const taken =
      offerToRunningTool(tap) ||
      offerToSectionDrawing(tap) ||
      offerToWorkplanePick(tap) ||
      offerToEditTools(tap) ||
      offerToDrawingAndMeasuring(tap)
    if (!taken && isSelecting()) {
      selection.handleSelectTap(tap, view)
      return
    }
    dropDoubleTap()
    if (!taken && isTapPlacedMarkupTool()) field.placeMarkupAtTap(tap)
  }

  /** The long press has changed the selection when its finger is lifted; a command may have waited for that. */
  function releaseLongPress(tap: PointerLike) {
    guardAgainstOwnClick(tap)
    shell.finishPendingCommand()
  }

  function cancelDeferredSelectionClear() {
    window.clearTimeout(session.shell.clearSelectionTimer)
    session.shell.clearSelectionTimer = 0
  }

  return {
    routeCanvasTap,
    routeMarkupLayerTap,
    routeQuadTap,
    releaseLongPress,
    isTapPlacedMarkupTool,
    isScreenStrokeTool,
    wishOfRunningTool,
    guardAgainstOwnClick,
    cancelDeferredSelectionClear,
  }
}

export type TapRouting = ReturnType<typeof createTapRouting>
