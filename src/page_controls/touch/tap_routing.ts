import { isSamePoint, type TapPlace } from '../../base/interaction/double_tap.ts'
import {
  eventTimestamp,
  type PointerLike,
  type PointerSample,
} from '../../base/interaction/pointer_samples.ts'
import type { ViewportKey } from '../../base/view/view_keys.ts'
import type { App } from '../app.ts'

/** A clean tap goes to the pick of a workplane, to the tool that runs, or to the selection. */
export function createTapRouting({ session, shell, selection, planeTools }: App) {
  let lastTap: (TapPlace & { readonly isPoint: boolean }) | null = null

  /** Also where the first tap has ended the tool, and the second one would select; or has begun it, as a selection that it waited for. */
  function repeatsPoint(tap: PointerSample): boolean {
    const isPoint = session.shell.runningTool !== null || session.selection.workplanePickMode !== ''
    const place = { time: eventTimestamp(tap), x: tap.clientX, y: tap.clientY }
    if (lastTap && (lastTap.isPoint || isPoint) && isSamePoint(lastTap, place)) return true
    lastTap = { ...place, isPoint }
    return false
  }

  /** True when a tool runs: it takes every tap, also one that it can't use. */
  function offerToTool(tap: PointerSample): boolean {
    const tool = session.shell.runningTool
    if (!tool) return false
    shell.endDoubleTap()
    tool.takeTap(tap)
    if (session.shell.runningTool === tool) shell.showToolProgress()
    return true
  }

  const offerToWorkplanePick = (tap: PointerSample) =>
    session.selection.workplanePickMode !== '' && planeTools.handleWorkplanePickTap(tap)

  /** Of the four views only the active one takes taps. */
  function routeTap(tap: PointerSample, view: ViewportKey) {
    if (view !== 'single' && view !== session.views.activeQuadView) return
    shell.guardAgainstOwnClick(tap)
    if (repeatsPoint(tap)) return
    if (offerToWorkplanePick(tap)) shell.endDoubleTap()
    else if (!offerToTool(tap)) selectAt(tap, view)
  }

  function selectAt(tap: PointerSample, view: ViewportKey) {
    if (session.shell.toolMode === 'zoom-window') shell.endDoubleTap()
    else selection.handleSelectTap(tap, view)
  }

  /** The long press has changed the selection when its finger is lifted; a command may have waited for that. */
  function releaseLongPress(tap: PointerLike) {
    shell.guardAgainstOwnClick(tap)
    selection.finishPendingCommand()
  }

  return { routeTap, releaseLongPress }
}

export type TapRouting = ReturnType<typeof createTapRouting>
