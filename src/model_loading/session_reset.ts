import { reduceViewportPointerState } from '../navigation/core/pointer_tracking.ts'
import type { App } from './app.ts'

const noPointers = reduceViewportPointerState(null, { type: 'reset' })

/** Ends all that the user does with the open model, and closes the panels that show it. Called by the teardown alone. */
export function createSessionReset(app: App) {
  const { ui, session, shell, loading, selection, measure, field, edit } = app
  const state = session.loading

  function resetModelSessionState() {
    edit.endEditing()
    releasePointers()
    measure.forgetModel()
    selection.forgetModel()
    showEverything()
    field.forgetModel()
    shell.forgetModel()
    // Tells what is selected and marked: nothing any more.
    selection.renderSelectionDetails()
  }

  function releasePointers() {
    const { markupDrag } = session.field
    const { markupPointerTracker } = session.shell
    const heldPointers = [markupDrag?.pointerId, ...markupPointerTracker.activePointerIds]
    for (const pointerId of heldPointers) {
      if (pointerId !== undefined && ui.markupLayer.hasPointerCapture(pointerId)) {
        ui.markupLayer.releasePointerCapture(pointerId)
      }
    }
    session.shell.canvasPointerDown = null
    session.shell.markupPointerTracker = noPointers
    session.shell.canvasPointerTracker = noPointers
    session.shell.menuDismissPointers.clear()
    session.navigation.doubleTapState = null
    session.selection.longPressFired = false
  }

  function showEverything() {
    if (session.shell.toolMode === 'unlock-object') loading.exitUnlockPickMode({ announce: false })
    loading.closeLayerActionSheet()
    state.hiddenObjects.clear()
    state.isolatedObjects.clear()
    state.isolatedLayerIndices = null
    state.objectLockOverrides.clear()
    state.modelHasHiddenObjects = false
    state.showAllOverride = false
    state.isolationMode = 'normal'
  }

  return { resetModelSessionState }
}
