import type { App } from '../app.ts'
import { createEditHistory } from './core/edit_history.ts'
import { createGroupRegistry } from './core/group_registry.ts'
import { createDeleteConfirmation } from './delete_confirmation.ts'
import { createEditMenuState } from './edit_menu_state.ts'
import { createHistoryCommands } from './history_commands.ts'
import { createSelectionQueries } from './selection_queries.ts'
import type { SessionEditServices } from './services.ts'
import { createSessionDelete } from './session_delete.ts'
import { createSessionRemoved } from './session_removed.ts'

export function createSessionEdit(app: App): SessionEditServices {
  const groups = createGroupRegistry()
  app.session.edit.sessionGroupRegistry = groups
  const history = createEditHistory()
  app.session.edit.sessionHistory = history
  const queries = createSelectionQueries(app, groups)
  const deletion = createSessionDelete(app, createDeleteConfirmation(app))
  return {
    ...createSessionRemoved(app),
    ...createHistoryCommands(app, history),
    ...deletion.services,
    ...createEditMenuState(app, deletion.currentDeletePlan),
    transformTargets: queries.transformTargets,
    transformableRoots: queries.transformableRoots,
    refreshTextEditPanel() {},
    commitTextEdit() {},
    collectBatchAnnotationTargets: () => ({ items: [], stats: {} }),
    commitBatchAnnotationStyle() {},
    rebuildAfterStructureEdit() {},
    isGroupSelection: () => false,
    groupSelectionTemporarily() {},
    dissolveSelectedGroup() {},
    explodeSelection() {},
    joinSelection() {},
    joinFamilyWord: () => '物件',
    assignSelectionToLayer() {},
    refreshLayerAssignmentActions: () => '',
    rebuildLayerColoredLabels() {},
    openObjectPropertiesDialog() {},
    closeObjectPropertiesDialog() {},
    submitObjectProperties() {},
    createTransformGizmo() {},
    installGizmoListeners() {},
    setTransformGizmoEnabled() {},
    disableTransformGizmo() {},
    attachTransformGizmo() {
      app.edit.refreshEditMenuState()
      return false
    },
    detachTransformGizmo() {},
    bindGizmosToView() {},
    hasGizmoGesture: () => false,
    isGizmoHandleActive: () => false,
    cancelGizmoGesture() {},
    setGizmoSize() {},
    setGizmoRotationSnap() {},
    syncScaleHandleBounds: () => false,
    refreshTransformPanel() {},
    setTransformPanelVisible() {},
    toggleTransformSpace() {},
    refreshAfterTransform() {},
    hasSessionTransforms: () => false,
    resetSessionAdjustments() {},
    applyPrecisionInput() {},
    setPrecisionDirection() {},
    closeTransformPrecisionDialog() {},
    handlePrecisionBackdrop() {},
    startPointToPointTransform() {},
    handlePointToPointTap: () => false,
    clearPointToPointBase: () => false,
    cancelPointToPoint: () => false,
    startRotateOrient() {},
    handleRotateOrientTap: () => false,
    showRotateOrientPrompt() {},
    cancelRotateOrient: () => false,
    applyRotate3dAngle() {},
    hideRotate3dDialog() {},
    startTrimSplit() {},
    handleTrimSplitTap: () => false,
    clearTrimPosition: () => false,
    finishTrimSplit: () => false,
    startCurveDrawing() {},
    handleCurveDrawingTap: () => false,
    showCurveDrawingPrompt() {},
    finishCurveDrawing: () => false,
    startDuplicateEdge() {},
    handleDuplicateEdgeTap: () => false,
    showDuplicateEdgePrompt() {},
    finishDuplicateEdge: () => false,
    startSurfaceCommand() {},
    addSurfaceCommandPick: () => false,
    showSurfaceCommandPrompt() {},
    finishSurfaceCommand: () => false,
    cancelSurfaceCommand: () => false,
    disposeSurfaceCommandPicture() {},
    loadPictureSurfaceImage() {},
    hasSelectedCurves: () => false,
    hasSelectedCurvesOrMeshes: () => false,
    toggleDirectionAnalysis() {},
    reverseSelectionDirection() {},
    clearDirectionArrows() {},
    createMinimumBoundingBox() {},
    handleAdvancedCommandClick() {},
    runAdvancedCommand() {},
    offsetSelectedCurves() {},
    offsetSelectedSurfaces() {},
    rebuildSelectedGeometry() {},
    closeGeometryParameterDialog() {},
    disposeDuplicatedEdges() {},
    disposeSessionGeometry() {},
  }
}
