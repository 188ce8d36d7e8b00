/*
 * Builds the services of session editing in the order in which they need each other and merges
 * their commands into one object. Helpers such as the queries, the steps and the structure are
 * made once and handed to each part that needs them, while only the spread modules and
 * transformTargets become visible outside. Parts also reach one another's commands through
 * app.edit.
 */
import type { App } from './app.ts'
import { createBatchFontSize } from './batch_font_size.ts'
import { createEditMenuState } from './edit_menu_state.ts'
import { createGeometryTools } from './geometry/geometry_tools.ts'
import { createSelectedGeometry } from './geometry/selected_geometry.ts'
import { createSessionGeometry } from './geometry/session_geometry.ts'
import { createGizmo } from './gizmo/index.ts'
import { hearNotices } from './heard_notices.ts'
import { createEditSteps } from './history/edit_steps.ts'
import { createHistoryCommands } from './history/history_commands.ts'
import { createSessionCopies } from './history/session_copies.ts'
import { createSessionDelete } from './history/session_delete.ts'
import { createTransformRefresh } from './history/transform_refresh.ts'
import { createLabelTools } from './labels/index.ts'
import { createLabelColors } from './labels/label_colors.ts'
import type { SessionEditParts } from './parts.ts'
import { createAttributeEdits } from './properties/attribute_edits.ts'
import { createLayerAssignment } from './properties/layer_assignment.ts'
import { createPropertiesDialog } from './properties/properties_dialog.ts'
import { createPropertiesEdit } from './properties/properties_edit.ts'
import { createSelectionQueries } from './selection_queries.ts'
import { createExplodeJoin } from './structure/explode_join.ts'
import { createGroupCommands } from './structure/group_commands.ts'
import { createSessionStructure } from './structure/session_structure.ts'
import { createStructureRefresh } from './structure/structure_refresh.ts'
import { createTools } from './tools/index.ts'
import { countEditsAsWork } from './unsaved_edits.ts'

/**
 * The order of the constants follows their arguments, so a new helper has to stand below
 * everything it takes. Calls through app.edit, such as performEdit in the deletion, happen when a
 * command runs, not while the parts are being made.
 */
export function createSessionEdit(app: App): SessionEditParts {
  const structure = createSessionStructure(app)
  countEditsAsWork(app, structure)
  const queries = createSelectionQueries(app, structure)
  const steps = createEditSteps(app, queries)
  const refresh = createStructureRefresh(app)
  const groupCommands = createGroupCommands(app, structure, queries)
  const labelColors = createLabelColors(app)
  const attributeEdits = createAttributeEdits(app, queries, refresh, labelColors)
  // Copies are made from attributeEdits, which refreshes and selects after each step, and are
  // needed in turn by the layer assignment and the tools.
  const copies = createSessionCopies(app, attributeEdits, labelColors, steps, queries)
  const layerAssignment = createLayerAssignment(app, queries, copies, attributeEdits, steps)
  const propertiesEdit = createPropertiesEdit(
    app,
    queries,
    attributeEdits,
    layerAssignment,
    labelColors,
    steps,
  )
  // Both the geometry tools and the interactive tools get this instance and the session geometry
  // below, rather than making their own.
  const selected = createSelectedGeometry(app)
  const geometry = createSessionGeometry(app, steps, refresh, queries)
  // Held in a constant because the edit menu state takes currentDeletePlan from it, so the menu
  // and the command judge a selection by the same plan.
  const deletion = createSessionDelete(app, queries, steps)
  hearNotices(app)
  // In a spread a later member replaces an earlier one of the same name, so command names have to
  // be unique across these modules.
  return {
    ...createBatchFontSize(app),
    ...createHistoryCommands(app, queries, steps),
    ...deletion,
    ...createEditMenuState(app, deletion.currentDeletePlan),
    ...groupCommands,
    ...createExplodeJoin(app, structure, queries, groupCommands, refresh),
    ...layerAssignment,
    ...createPropertiesDialog(app, propertiesEdit),
    ...createLabelTools(app, steps),
    ...createGeometryTools(app, structure, steps, selected, geometry),
    ...createGizmo(app, queries),
    ...createTools(app, { queries, steps, copies, selected, geometry }),
    ...createTransformRefresh(app, queries),
    transformTargets: queries.transformTargets,
  }
}
