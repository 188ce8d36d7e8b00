import type { PointerLike, PointerSample } from '../base/interaction/pointer_samples.ts'
import type { ViewKey } from '../base/view/view_keys.ts'
import type { App } from './app.ts'

/** What a tool wants of a move that is still within the tap tolerance. */
type MoveWish = 'preview' | 'hold' | 'pass'

/** A clean tap goes to the pick of a workplane, to the tool that runs, or to the selection. */
export function createTapRouting({ session, shell, display, selection, field }: App) {
  /** Asked only for a finger that has not left the tap tolerance. */
  function wishOfRunningTool(): MoveWish {
    const { runningTool } = session.shell
    if (!runningTool || runningTool.drag === 'stroke') return 'pass'
    return runningTool.previewsSnap ? 'preview' : 'hold'
  }

  /** True when a tool runs: it takes every tap, also one that it can't use. */
  function offerToTool(tap: PointerEvent | PointerSample): boolean {
    const tool = session.shell.runningTool
    if (!tool) return false
    shell.endDoubleTap()
    tool.takeTap(tap)
    if (session.shell.runningTool === tool) shell.showToolProgress()
    return true
  }

  const offerToWorkplanePick = (tap: PointerEvent | PointerSample) =>
    session.display.workplanePickMode !== '' && display.handleWorkplanePickTap(tap)

  /** A tap on the single view's canvas, where the fingers are while no tool takes them. */
  function routeCanvasTap(tap: PointerEvent, sidePanelWasOpen: boolean) {
    shell.guardAgainstOwnClick(tap)
    if (offerToWorkplanePick(tap)) {
      shell.endDoubleTap()
    } else if (sidePanelWasOpen) {
      shell.endDoubleTap()
      shell.closeLayersAndFieldPanels()
    } else if (!offerToTool(tap)) {
      selectAt(tap, 'single')
    }
  }

  /** A release on the markup layer. */
  function routeMarkupLayerTap(tap: PointerEvent) {
    shell.guardAgainstOwnClick(tap)
    if (!field.endMarkupDrag(tap.pointerId)) offerToTool(tap)
  }

  /** A tap in one of the four views; only the active one takes taps. */
  function routeQuadTap(tap: PointerSample, view: ViewKey) {
    if (view !== session.navigation.activeQuadView) return
    shell.guardAgainstOwnClick(tap)
    if (offerToWorkplanePick(tap)) shell.endDoubleTap()
    else if (!offerToTool(tap)) selectAt(tap, view)
  }

  function selectAt(tap: PointerEvent | PointerSample, view: ViewKey | 'single') {
    if (session.shell.toolMode === 'zoom-window') shell.endDoubleTap()
    else selection.handleSelectTap(tap, view)
  }

  /** The long press has changed the selection when its finger is lifted; a command may have waited for that. */
  function releaseLongPress(tap: PointerLike) {
    shell.guardAgainstOwnClick(tap)
    shell.finishPendingCommand()
  }

  return {
    routeCanvasTap,
    routeMarkupLayerTap,
    routeQuadTap,
    releaseLongPress,
    wishOfRunningTool,
  }
}

export type TapRouting = ReturnType<typeof createTapRouting>
