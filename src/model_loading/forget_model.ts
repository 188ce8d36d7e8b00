import { disposeModelTree } from '../base/model/disposal.ts'
import type { App } from './app.ts'
import { buildModelPerformanceProfile } from './core/size_tiers.ts'
import type { SessionLayers } from './layers/layer_state.ts'
import type { LabelLod } from './model_index/label_lod.ts'

/**
 * Takes the open model out of the session and leaves nothing behind that refers to it. Every folder forgets by itself what it
 * knows of the model; here stands in which order.
 */
export function createForgetModel(
  app: App,
  { resetAnnotationLod }: Pick<LabelLod, 'resetAnnotationLod'>,
  { resetLayerState }: Pick<SessionLayers, 'resetLayerState'>,
) {
  const { session, shell, loading, display, navigation, selection, measure, field, edit } = app
  const state = session.loading

  function unloadCurrentModel() {
    if (session.navigation.quadViewActive) navigation.setQuadViewEnabled(false)
    loading.resetModelSessionState()
    // Whoever changed the look or the structure of the model's objects puts that back before anything is freed.
    display.forgetModel()
    edit.forgetModel()
    if (state.currentModel) {
      session.shell.scene.remove(state.currentModel)
      disposeModelTree(state.currentModel)
    }
    forgetIndex()
    // Its titles and buttons say whether there is a model.
    navigation.forgetModel()
  }

  /** Ends all that the user does with the model, and closes the panels that show it. */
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
    loading.closeLayerActionSheet()
    state.hiddenObjects.clear()
    state.isolatedObjects.clear()
    state.isolatedLayerIndices = null
    state.objectLockOverrides.clear()
    state.modelHasHiddenObjects = false
    state.modelHasOwnDisplayModes = false
    state.showAllOverride = false
    state.isolationMode = 'normal'
  }

  function forgetIndex() {
    resetAnnotationLod()
    state.currentModel = null
    state.openFileInfo = null
    state.modelPerformancePolicy = buildModelPerformanceProfile()
    state.renderableObjects = []
    state.objectRecords = []
    state.annotationLabelRecords = []
    state.logicalAnnotations = []
    resetLayerState()
  }

  return { unloadCurrentModel, resetModelSessionState }
}
