import type { App } from '../app.ts'
import { createAttributeEdits } from './attribute_edits.ts'
import { joinFamilyWord } from './core/join_plan.ts'
import { createEditMenuState } from './edit_menu_state.ts'
import { createEditSteps } from './edit_steps.ts'
import { createExplodeJoin } from './explode_join.ts'
import { createGeometryTools } from './geometry_tools.ts'
import { createGizmo } from './gizmo.ts'
import { createGroupCommands } from './group_commands.ts'
import { createHistoryCommands } from './history_commands.ts'
import { createLabelColors } from './label_colors.ts'
import { createLabelTools } from './label_tools.ts'
import { createLayerAssignment } from './layer_assignment.ts'
import { createPointTools } from './point_tools.ts'
import { createPropertiesDialog } from './properties_dialog.ts'
import { createPropertiesEdit } from './properties_edit.ts'
import { createSelectionQueries } from './selection_queries.ts'
import type { SessionEditServices } from './services.ts'
import { createSessionCopies } from './session_copies.ts'
import { createSessionDelete } from './session_delete.ts'
import { createSessionRemoved } from './session_removed.ts'
import { createSessionStructure } from './session_structure.ts'
import { createStructureRefresh } from './structure_refresh.ts'
import { createTransformRefresh } from './transform_refresh.ts'

export function createSessionEdit(app: App): SessionEditServices {
  const structure = createSessionStructure(app)
  const queries = createSelectionQueries(app, structure)
  const steps = createEditSteps(app, queries)
  const refresh = createStructureRefresh(app)
  const groupCommands = createGroupCommands(app, structure, queries)
  const labelColors = createLabelColors(app)
  const attributeEdits = createAttributeEdits(app, queries, refresh, labelColors)
  const copies = createSessionCopies(app, attributeEdits, labelColors, steps)
  const layerAssignment = createLayerAssignment(app, queries, copies, attributeEdits, steps)
  const propertiesEdit = createPropertiesEdit(
    app,
    queries,
    attributeEdits,
    layerAssignment,
    labelColors,
    steps,
  )
  const deletion = createSessionDelete(app, queries, steps)
  return {
    ...createSessionRemoved(app),
    ...createHistoryCommands(app, queries, steps),
    ...deletion.services,
    ...createEditMenuState(app, deletion.currentDeletePlan),
    ...groupCommands.services,
    ...createExplodeJoin(app, structure, queries, groupCommands, refresh),
    ...layerAssignment.services,
    ...createPropertiesDialog(app, queries, propertiesEdit),
    ...createLabelTools(app, steps),
    ...createGeometryTools(app, queries, structure, steps),
    ...createGizmo(app, queries),
    ...createPointTools(app, queries, copies),
    ...createTransformRefresh(app, queries),
    rebuildAfterStructureEdit: refresh.rebuildAfterStructureEdit,
    transformTargets: queries.transformTargets,
    transformableRoots: queries.transformableRoots,
    joinFamilyWord,
  }
}
