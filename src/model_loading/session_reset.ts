import type { App } from './app.ts'

/** Ends all that the user does with the open model, and closes the panels that show it. Called by the teardown alone. */
export function createSessionReset(app: App) {
  const { session, shell, loading, selection, measure, field, edit } = app
  const state = session.loading

  function resetModelSessionState() {
    edit.endEditing()
    shell.endGestures()
    measure.forgetModel()
    selection.forgetModel()
    showEverything()
    field.forgetModel()
    shell.forgetModel()
    // Tells what is selected and marked: nothing any more.
    selection.renderSelectionDetails()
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
