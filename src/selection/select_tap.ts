import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import type { ViewportKey } from '../base/view/view_keys.ts'
import type { App, Module } from './app.ts'
import type { ChangeSteps } from './change_steps.ts'

/** What a tap does while no other tool wants it, in the single view and in the active quad view. */
export function createSelectTap({ session, selection, shell }: App, { dropMarkupSelection }: ChangeSteps) {
  const state = session.selection

  const takers: ((tap: PointerRecord) => boolean)[] = []

  function handleSelectTap(tap: PointerRecord, view: ViewportKey = 'single') {
    if (!session.opened.currentModel) return
    if (view !== 'single' && view !== session.views.activeQuadView) return
    if (selection.handleDoubleTapFraming(tap, view)) return

    // Selecting a mark or the section plane clears this; a second tap on it must still frame.
    const { doubleTapState } = session.shell
    const taken = takers.some((take) => take(tap)) || selection.pickSectionPlane(tap)
    if (taken) {
      shell.keepFirstTap(doubleTapState)
      return
    }

    const object = selection.pickObjectAt(tap)
    if (object) {
      shell.dropDeferredWork()
      dropMarkupSelection()
      // The tool that waits for what to zoom to ends with this tap.
      const additiveOnly = state.continuousAddSelection && session.shell.toolMode === 'select'
      selection.selectObject(object, '', null, { additiveOnly })
    } else if (!state.pickRejectionNotified && !state.continuousAddSelection) {
      if (view === 'single') dropMarkupSelection()
      if (session.opened.primarySelectedObject || session.display.sectionPlaneSelected)
        shell.unlessTappedAgain(selection.clearSelection)
    }
  }

  return {
    handleSelectTap,
    takeTapsBefore: (take: (typeof takers)[number]) => void takers.unshift(take),
  } satisfies Module
}
