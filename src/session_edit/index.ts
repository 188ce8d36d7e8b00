import type { App } from '../app.ts'
import { createAttributeEdits } from './attribute_edits.ts'
import { brepFaces } from './core/brep_explosion.ts'
import { curveSegments } from './core/curve_explosion.ts'
import { createEditHistory } from './core/edit_history.ts'
import { createExplosions } from './core/explosion_manager.ts'
import { createGroupRegistry } from './core/group_registry.ts'
import { joinFamilyWord } from './core/join_plan.ts'
import { createSurfaceGroups } from './core/surface_groups.ts'
import { createDeleteConfirmation } from './delete_confirmation.ts'
import { createEditMenuState } from './edit_menu_state.ts'
import { createExplodeJoin } from './explode_join.ts'
import { createGroupCommands } from './group_commands.ts'
import { createHistoryCommands } from './history_commands.ts'
import { createLayerAssignment } from './layer_assignment.ts'
import { createLayerLabels } from './layer_labels.ts'
import { createPropertiesDialog } from './properties_dialog.ts'
import { createPropertiesEdit } from './properties_edit.ts'
import { createSelectionQueries } from './selection_queries.ts'
import type { SessionEditServices } from './services.ts'
import { createSessionCopies } from './session_copies.ts'
import { createSessionDelete } from './session_delete.ts'
import { createSessionRemoved } from './session_removed.ts'
import type { SessionEditState } from './state.ts'
import { createStructureRefresh } from './structure_refresh.ts'

export function createSessionEdit(app: App): SessionEditServices {
  const { session, display } = app
  const groups = createGroupRegistry()
  const surfaceGroups = createSurfaceGroups()
  const faceExplosions = createExplosions(brepFaces, (face) => display.disposeSessionObjectMaterials(face))
  const curveExplosions = createExplosions(curveSegments, (part) =>
    display.disposeSessionObjectMaterials(part),
  )
  const history = createEditHistory()
  Object.assign(session.edit, {
    sessionHistory: history,
    sessionGroupRegistry: groups,
    surfaceExplosions: {
      logicalGroupFrom: surfaceGroups.logicalGroupFrom,
      restoreAll() {
        surfaceGroups.reset()
        faceExplosions.restoreAll()
      },
    },
    curveExplosions,
  } satisfies Partial<SessionEditState>)

  const queries = createSelectionQueries(app, groups, [faceExplosions, curveExplosions])
  const structure = createStructureRefresh(app)
  const groupCommands = createGroupCommands(app, groups, surfaceGroups, queries)
  const explodeJoin = createExplodeJoin(app, {
    groups,
    surfaceGroups,
    faceExplosions,
    curveExplosions,
    queries,
    groupCommands,
    structure,
  })
  const attributeEdits = createAttributeEdits(app, queries, structure, createLayerLabels(app))
  const layerAssignment = createLayerAssignment(app, queries, createSessionCopies(app), attributeEdits)
  const properties = createPropertiesEdit(app, queries, attributeEdits, layerAssignment)
  const deletion = createSessionDelete(app, queries, createDeleteConfirmation(app))
  return {
    ...createSessionRemoved(app),
    ...createHistoryCommands(app, history, queries),
    ...deletion.services,
    ...createEditMenuState(app, deletion.currentDeletePlan),
    rebuildAfterStructureEdit: structure.rebuildAfterStructureEdit,
    ...groupCommands.services,
    ...explodeJoin,
    joinFamilyWord,
    assignSelectionToLayer: layerAssignment.assignSelectionToLayer,
    refreshLayerAssignmentActions: layerAssignment.refreshLayerAssignmentActions,
    ...createPropertiesDialog(app, queries, properties),
    transformTargets: queries.transformTargets,
    transformableRoots: queries.transformableRoots,
    refreshTextEditPanel() {},
    commitTextEdit() {},
    collectBatchAnnotationTargets: () => ({ items: [], stats: {} }),
    commitBatchAnnotationStyle() {},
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
    selectMinimumBoundingBoxOfMark: () => false,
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
