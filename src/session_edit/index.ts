import type { App } from '../app.ts'
import { createAttributeEdits } from './attribute_edits.ts'
import { createEditHistory } from './core/edit_history.ts'
import { joinFamilyWord } from './core/join_plan.ts'
import { createCurveDrawing } from './curve_drawing.ts'
import { createDeleteConfirmation } from './delete_confirmation.ts'
import { createDirectionArrows } from './direction_arrows.ts'
import { createDirectionReversal } from './direction_reversal.ts'
import { createDuplicateEdge } from './duplicate_edge.ts'
import { createEditMenuState } from './edit_menu_state.ts'
import { createExplodeJoin } from './explode_join.ts'
import { createGizmo } from './gizmo.ts'
import { createGroupCommands } from './group_commands.ts'
import { createHistoryCommands } from './history_commands.ts'
import { createLayerAssignment } from './layer_assignment.ts'
import { createLayerLabels } from './layer_labels.ts'
import { createPropertiesDialog } from './properties_dialog.ts'
import { createPropertiesEdit } from './properties_edit.ts'
import { createSelectedGeometry } from './selected_geometry.ts'
import { createSelectionQueries } from './selection_queries.ts'
import type { SessionEditServices } from './services.ts'
import { createSessionCopies } from './session_copies.ts'
import { createSessionDelete } from './session_delete.ts'
import { createSessionGeometry } from './session_geometry.ts'
import { createSessionRemoved } from './session_removed.ts'
import { createSessionStructure } from './session_structure.ts'
import { createStructureRefresh } from './structure_refresh.ts'
import { createTransformRefresh } from './transform_refresh.ts'
import { createTrimSplit } from './trim_split.ts'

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
  const selected = createSelectedGeometry(app, queries)
  const arrows = createDirectionArrows(app, selected)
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
    ...selected.services,
    ...createTrimSplit(app, queries, selected, geometry),
    ...arrows.services,
    ...createDirectionReversal(app, selected, arrows),
    ...createGizmo(app, queries),
    ...createTransformRefresh(app, queries),
    rebuildAfterStructureEdit: refresh.rebuildAfterStructureEdit,
    transformTargets: queries.transformTargets,
    transformableRoots: queries.transformableRoots,
    joinFamilyWord,
  }
}

/** Stand-ins of what is still to come: they do nothing and answer "not handled". */
const notBuiltYet = {
  refreshTextEditPanel() {},
  commitTextEdit() {},
  collectBatchAnnotationTargets: () => ({ items: [], stats: {} }),
  commitBatchAnnotationStyle() {},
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
  startSurfaceCommand() {},
  addSurfaceCommandPick: () => false,
  showSurfaceCommandPrompt() {},
  finishSurfaceCommand: () => false,
  cancelSurfaceCommand: () => false,
  disposeSurfaceCommandPicture() {},
  loadPictureSurfaceImage() {},
  createMinimumBoundingBox() {},
  selectMinimumBoundingBoxOfMark: () => false,
  handleAdvancedCommandClick() {},
  runAdvancedCommand() {},
  offsetSelectedCurves() {},
  offsetSelectedSurfaces() {},
  rebuildSelectedGeometry() {},
  closeGeometryParameterDialog() {},
} satisfies Partial<SessionEditServices>
