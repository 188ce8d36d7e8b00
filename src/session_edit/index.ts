import type { App } from '../app.ts'
import { createAdvancedCommands } from './advanced_commands.ts'
import { createAlignment } from './alignment.ts'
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
import { createGeometryCommands } from './geometry_commands.ts'
import { createGizmo } from './gizmo.ts'
import { createGroupCommands } from './group_commands.ts'
import { createHistoryCommands } from './history_commands.ts'
import { createLabelEdits } from './label_edits.ts'
import { createLabelStylePanel } from './label_style_panel.ts'
import { createLayerAssignment } from './layer_assignment.ts'
import { createLayerLabels } from './layer_labels.ts'
import { createMinimumBoxCommand } from './minimum_box.ts'
import { createPointTools } from './point_tools.ts'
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
import { createSurfaceCommands } from './surface_commands.ts'
import { createTextEditPanel } from './text_edit_panel.ts'
import { createTextReplaceHost } from './text_replace_host.ts'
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
  const copies = createSessionCopies(app, attributeEdits)
  const layerAssignment = createLayerAssignment(app, queries, copies, attributeEdits)
  const propertiesEdit = createPropertiesEdit(app, queries, attributeEdits, layerAssignment)
  const deletion = createSessionDelete(app, queries, createDeleteConfirmation(app))
  const labelEdits = createLabelEdits(app)
  const textEditPanel = createTextEditPanel(app, labelEdits)
  const labelStylePanel = createLabelStylePanel(app, labelEdits)
  const geometry = createSessionGeometry(app)
  const selected = createSelectedGeometry(app, queries)
  const geometryCommands = createGeometryCommands(app, selected, geometry)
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
    ...textEditPanel,
    ...labelStylePanel,
    refreshTextEditPanel() {
      labelStylePanel.refreshLabelStyleSection()
      textEditPanel.refreshTextEditSection()
    },
    ...createTextReplaceHost(app, labelEdits),
    ...geometry.services,
    ...createCurveDrawing(app, geometry),
    ...createDuplicateEdge(app, geometry),
    ...selected.services,
    ...createTrimSplit(app, queries, selected, geometry),
    ...createSurfaceCommands(app, selected, geometry),
    ...geometryCommands.services,
    ...createAdvancedCommands(app, createAlignment(app), geometryCommands),
    ...createMinimumBoxCommand(app, structure, geometry),
    ...arrows.services,
    ...createDirectionReversal(app, selected, arrows),
    ...createGizmo(app, queries),
    ...createPointTools(app, queries, copies),
    ...createTransformRefresh(app, queries),
    rebuildAfterStructureEdit: refresh.rebuildAfterStructureEdit,
    transformTargets: queries.transformTargets,
    transformableRoots: queries.transformableRoots,
    joinFamilyWord,
  }
}

/** Stand-ins of what is still to come: they do nothing and answer "not handled". */
const notBuiltYet = {} satisfies Partial<SessionEditServices>
