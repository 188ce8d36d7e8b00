import type { App } from '../app.ts'
import type { EditSteps } from '../history/edit_steps.ts'
import type { SelectionQueries } from '../selection_queries.ts'
import type { SessionStructure } from '../structure/session_structure.ts'
import { createCurveDrawing } from '../tools/curve_drawing.ts'
import { createDuplicateEdge } from '../tools/duplicate_edge.ts'
import { createSurfaceCommands } from '../tools/surface_commands.ts'
import { createTapTools } from '../tools/tap_tools.ts'
import { createTrimSplit } from '../tools/trim_split.ts'
import { createAdvancedCommands } from './advanced_commands.ts'
import { createAlignment } from './alignment.ts'
import { createDirectionArrows } from './direction_arrows.ts'
import { createDirectionReversal } from './direction_reversal.ts'
import { createGeometryCommands } from './geometry_commands.ts'
import { createMinimumBoxCommand } from './minimum_box.ts'
import { createSelectedGeometry } from './selected_geometry.ts'
import { createSessionGeometry } from './session_geometry.ts'

/** Everything that draws, cuts and builds curves and surfaces. */
export function createGeometryTools(
  app: App,
  queries: SelectionQueries,
  structure: SessionStructure,
  steps: EditSteps,
) {
  const geometry = createSessionGeometry(app, steps)
  const selected = createSelectedGeometry(app, queries)
  const commands = createGeometryCommands(app, selected, geometry)
  const tapTools = createTapTools(app)
  const arrows = createDirectionArrows(app, selected)
  return {
    ...geometry.services,
    ...selected.services,
    ...createCurveDrawing(app, geometry, tapTools),
    ...createDuplicateEdge(app, geometry, tapTools),
    ...createTrimSplit(app, queries, selected, geometry, steps),
    ...arrows.services,
    ...createDirectionReversal(app, selected, arrows, structure, steps),
    ...createSurfaceCommands(app, selected, geometry),
    ...commands.services,
    ...createAdvancedCommands(app, createAlignment(app), commands),
    ...createMinimumBoxCommand(app, structure, geometry, steps),
  }
}
