import type { App } from '../app.ts'
import { createAttributeEdits } from './attribute_edits.ts'
import { createEditHistory } from './core/edit_history.ts'
import { joinFamilyWord } from './core/join_plan.ts'
import { createCurveDrawing } from './curve_drawing.ts'
import { createDeleteConfirmation } from './delete_confirmation.ts'
import { createDuplicateEdge } from './duplicate_edge.ts'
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
import { createSessionGeometry } from './session_geometry.ts'
import { createSessionRemoved } from './session_removed.ts'
import { createSessionStructure } from './session_structure.ts'
import { createStructureRefresh } from './structure_refresh.ts'

export function createSessionEdit(app: App): SessionEditServices {
  const history = createEditHistory()
  app.session.edit.sessionHistory = history
  const structure = createSessionStructure(app)
  const queries = createSelectionQueries(app, structure)
  const refresh = createStructureRefresh(app)
  const groupCommands = createGroupCommands(app, structure, queries)
  const attributeEdits = createAttributeEdits(app, queries, refresh, createLayerLabels(app))
  const layerAssignment = createLayerAssignment(app, queries, createSessionCopies(app), attributeEdits)
  const propertiesEdit = createPropertiesEdit(app, queries, attributeEdits, layerAssignment)
  const deletion = createSessionDelete(app, queries, createDeleteConfirmation(app))
  const geometry = createSessionGeometry(app)
  return {
    ...notBuiltYet,
    ...createSessionRemoved(app),
    ...createHistoryCommands(app, history, queries),
    ...deletion.services,
    ...createEditMenuState(app, deletion.currentDeletePlan),
    ...groupCommands.services,
    ...createExplodeJoin(app, structure, queries, groupCommands, refresh),
    ...layerAssignment.services,
    ...createPropertiesDialog(app, queries, propertiesEdit),
    ...geometry.services,
    ...createCurveDrawing(app, geometry),
    ...createDuplicateEdge(app, geometry),
    rebuildAfterStructureEdit: refresh.rebuildAfterStructureEdit,
    transformTargets: queries.transformTargets,
    transformableRoots: queries.transformableRoots,
    joinFamilyWord,
    /** As long as there is no gizmo to attach, a new selection changes only the buttons. */
    attachTransformGizmo() {
      app.edit.refreshEditMenuState()
      return false
    },
  }
}

/** Stand-ins of what is still to come: they do nothing and answer "not handled". */
const notBuiltYet = {
  refreshTextEditPanel() {},
  commitTextEdit() {},
  collectBatchAnnotationTargets: () => ({ items: [], stats: {} }),
  commitBatchAnnotationStyle() {},
  createTransformGizmo() {},
  installGizmoListeners() {},
  setTransformGizmoEnabled() {},
  disableTransformGizmo() {},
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
} satisfies Partial<SessionEditServices>
