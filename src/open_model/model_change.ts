/*
 * Brings a model into the session in steps and takes it out again. `enterModel` puts it into the
 * scene, `judgeModelSize` weighs it once its objects are listed, and `closeModel` undoes
 * everything, also when installing fails halfway. Three notices divide the closing, so that
 * listeners can act before the model is restored, before it is disposed of, and after it is
 * forgotten.
 */
import type { Object3D, Points } from 'three'
import { disposeModelTree } from '../base/model/disposal.ts'
import type { App, Module } from './app.ts'
import { buildModelPerformanceProfile } from './core/size_tiers.ts'
import type { SessionLayers } from './layer_state.ts'
import type { ModelPerformanceProfile, OpenFileInfo } from './records.ts'

/** A model comes into the session, and goes. Then nothing is left that refers to it: each folder forgets by itself what it knows. */
export function createModelChange(
  { session, notices, shell, opened }: App,
  { resetLayerState }: Pick<SessionLayers, 'resetLayerState'>,
) {
  const state = session.opened

  // Each pause of the steps is passed on to the caller, and their result is returned. The flag
  // falls in any case, also when the caller ends the steps early.
  function* installInSteps<Result>(steps: Generator<void, Result>): Generator<void, Result> {
    state.isInstalling = true
    try {
      return yield* opened.withPassCacheInSteps(steps)
    } catch (error) {
      // Half a model cannot be used: better none.
      closeModel()
      throw error
    } finally {
      state.isInstalling = false
    }
  }

  function enterModel(model: Object3D, { name, size, lastModified }: OpenFileInfo) {
    state.currentModel = model
    state.openFileInfo = { name, size, lastModified }
    session.shell.scene.add(model)
  }

  // Needs the lists of objects and annotations, so it comes after they are filled. Without file
  // info the size counts as 0.
  function judgeModelSize(): ModelPerformanceProfile {
    const { renderableObjects, logicalAnnotations } = state
    state.modelPerformancePolicy = buildModelPerformanceProfile({
      fileBytes: state.openFileInfo?.size ?? 0,
      renderables: renderableObjects.length,
      annotations: logicalAnnotations.length,
      points: countPoints(renderableObjects),
    })
    return state.modelPerformancePolicy
  }

  // The order matters: tools end and everything is shown again while the objects still exist, and
  // the lists are emptied only after disposal. Without a model the rest runs all the same.
  function closeModel() {
    // A drag puts back what it moved while all around it is as it was.
    shell.endGestures()
    endQuestionsAndTools()
    notices.tell('modelLeaves')
    showEverything()
    notices.tell('modelIsTakenApart')
    if (state.currentModel) {
      session.shell.scene.remove(state.currentModel)
      disposeModelTree(state.currentModel)
    }
    opened.groups.reset()
    opened.surfaceGroups.reset()
    forgetIndex()
    notices.tell('modelGone')
  }

  /** A file from another app may arrive while any question or tool is open. */
  function endQuestionsAndTools() {
    session.shell.confirmDialogCloser?.()
    shell.closeFloatingMenus()
    shell.closeColorPicker()
    shell.dropDeferredWork()
    shell.setToolMode('select')
    shell.showStatusLine('')
  }

  function showEverything() {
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
    state.currentModel = null
    state.deletedObjects.clear()
    state.deletedLayerIndices.clear()
    state.openFileInfo = null
    // Without figures, as for a session that has no model.
    state.modelPerformancePolicy = buildModelPerformanceProfile()
    state.renderableObjects = []
    state.objectRecords = []
    state.annotationLabelRecords = []
    state.logicalAnnotations = []
    resetLayerState()
  }

  return { installInSteps, enterModel, judgeModelSize, closeModel } satisfies Module
}

/**
 * Only point clouds count, and one without positions adds 0: clouds of 1000 and 500 points beside
 * a mesh make 1500.
 */
function countPoints(renderables: readonly Object3D[]): number {
  let count = 0
  for (const object of renderables) {
    const points = object as Points
    if (points.isPoints) count += points.geometry.getAttribute('position')?.count ?? 0
  }
  return count
}
