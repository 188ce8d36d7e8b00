import type { Object3D } from 'three'
import type { App } from './app.ts'
import { disposeModelTree } from './core/disposal.ts'
import { buildModelPerformanceProfile } from './core/size_tiers.ts'

/** Leaves the views and panels that show the open model in their own way, before it is replaced. */
export function leaveModelViews({ session, display, navigation, field }: App) {
  if (session.navigation.quadViewActive) navigation.setQuadViewEnabled(false)
  display.resetSectionPlane()
  display.resetWorkplane()
  navigation.stopAutoOrbit({ closePanel: true })
  field.hideScreenshotPanel()
}

/**
 * Takes the open model out of the session and leaves nothing behind that refers to it. The order matters: whoever changed
 * the look or the structure of the model's objects must put that back before anything is freed.
 */
export function createModelTeardown(app: App) {
  const { session, shell, loading, display, navigation, selection, measure, field, edit } = app
  const state = session.loading

  function unloadCurrentModel() {
    const model = state.currentModel
    stopBackgroundWork(model)
    leaveViews()
    undoSessionEdits()
    closePanels()
    loading.resetModelSessionState()
    forgetModelFacts()
    if (model) removeModel(model)
    navigation.updateViewSessionButtons()
    navigation.updateSingleViewTitle()
  }

  function stopBackgroundWork(model: Object3D | null) {
    display.disposeStaticBatches()
    if (session.shell.toolMode === 'unlock-object') loading.exitUnlockPickMode({ announce: false })
    display.navigationBoundsProxies.reset()
    if (model) selection.disposeBoundsTrees(model)
  }

  function leaveViews() {
    session.navigation.namedViews = []
    navigation.closeNamedViewsPanel()
    navigation.closeViewSessionHistoryPanel()
    display.navigationActivity.clear()
    session.navigation.dynamicBoundsWasActive = false
    session.display.worldGridGroup.visible = false
    display.clearQuadModeCaches()
    session.display.modelMeshListCache = null
    navigation.stopAutoOrbit({ closePanel: true })
  }

  function undoSessionEdits() {
    edit.disableTransformGizmo()
    session.edit.sessionGroupRegistry.reset()
    session.edit.sessionJoinKinds.clear()
    display.restoreBaseMaterials()
    measure.stopEdgeAnalysis()
    measure.setEdgeAnalysisMode('naked')
    display.disposeModelEdges()

    session.edit.curveExplosions?.restoreAll()
    session.edit.surfaceExplosions?.restoreAll()
    edit.disposeDuplicatedEdges()
    edit.disposeSessionGeometry()
    edit.clearDirectionArrows()
    for (const geometry of session.edit.reversedGeometries) geometry.dispose()
    session.edit.reversedGeometries.clear()
    session.edit.sessionTransformOrigins = new WeakMap()
  }

  function closePanels() {
    field.hideScreenshotPanel()
    shell.showStatusLine('')
    navigation.setAxisGizmoActive(false)
    loading.closeLayerActionSheet()
  }

  function forgetModelFacts() {
    loading.resetAnnotationLod()
    state.logicalAnnotations = []
    state.modelPerformancePolicy = buildModelPerformanceProfile()
    session.navigation.primaryBounds.makeEmpty()
    display.clearFileLights()
    loading.resetLayerState()
    edit.clearSessionRemoved()
    state.objectLockOverrides.clear()
  }

  function removeModel(model: Object3D) {
    session.shell.scene.remove(model)
    disposeModelTree(model)
    state.currentModel = null
    state.renderableObjects = []
    state.objectRecords = []
    state.annotationLabelRecords = []
    state.objectRecordByObject = new WeakMap()
    session.display.ownedDisplayMaterials = []
  }

  return { unloadCurrentModel }
}
