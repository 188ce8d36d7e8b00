import type { Object3D } from 'three'
import type { App } from './app.ts'
import { disposeModelTree } from './core/disposal.ts'
import { buildModelPerformanceProfile } from './core/size_tiers.ts'
import type { SessionLayers } from './layers/layer_state.ts'
import type { LabelLod } from './model_index/label_lod.ts'

/**
 * Takes the open model out of the session and leaves nothing behind that refers to it. Every folder forgets what it knows of
 * the model; here stands in which order.
 */
export function createModelTeardown(
  app: App,
  { resetAnnotationLod }: Pick<LabelLod, 'resetAnnotationLod'>,
  { resetLayerState }: Pick<SessionLayers, 'resetLayerState'>,
) {
  const { session, loading, display, navigation, edit } = app
  const state = session.loading

  function unloadCurrentModel() {
    if (session.navigation.quadViewActive) navigation.setQuadViewEnabled(false)
    loading.resetModelSessionState()
    // Whoever changed the look or the structure of the model's objects puts that back before anything is freed.
    display.forgetModel()
    edit.forgetModel()
    forgetModelFacts()
    if (state.currentModel) removeModel(state.currentModel)
    // Its titles and buttons say whether there is a model.
    navigation.forgetModel()
  }

  function forgetModelFacts() {
    resetAnnotationLod()
    resetLayerState()
    state.logicalAnnotations = []
    state.modelPerformancePolicy = buildModelPerformanceProfile()
    state.openFileInfo = null
  }

  function removeModel(model: Object3D) {
    session.shell.scene.remove(model)
    disposeModelTree(model)
    state.currentModel = null
    state.renderableObjects = []
    state.objectRecords = []
    state.annotationLabelRecords = []
    state.objectRecordByObject = new WeakMap()
  }

  return { unloadCurrentModel }
}
