import { disposeModelTree } from '../base/model/disposal.ts'
import type { App } from './app.ts'
import { buildModelPerformanceProfile } from './core/size_tiers.ts'
import type { SessionLayers } from './layer_state.ts'

/** Takes the open model out of the session and leaves nothing behind that refers to it. Each folder forgets by itself what it knows. */
export function createClosing(
  { session, notices, shell, opened }: App,
  { resetLayerState }: Pick<SessionLayers, 'resetLayerState'>,
) {
  const state = session.opened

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
    state.modelPerformancePolicy = buildModelPerformanceProfile()
    state.renderableObjects = []
    state.objectRecords = []
    state.annotationLabelRecords = []
    state.logicalAnnotations = []
    resetLayerState()
  }

  return { closeModel }
}
