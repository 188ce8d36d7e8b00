/*
 * Assembles the geometry commands into one object for the app. The selection reader and the
 * geometry helpers come from outside and are passed on to the parts, so they work on the same
 * instances, and their own methods are handed out again beside the commands.
 */
import type { App } from '../app.ts'
import type { EditSteps } from '../history/edit_steps.ts'
import type { SessionStructure } from '../structure/session_structure.ts'
import { createAdvancedCommands } from './advanced_commands.ts'
import { createAlignment } from './alignment.ts'
import { createDirectionArrows } from './direction_arrows.ts'
import { createDirectionReversal } from './direction_reversal.ts'
import { createGeometryCommands } from './geometry_commands.ts'
import { createMinimumBoxCommand } from './minimum_box.ts'
import type { SelectedGeometry } from './selected_geometry.ts'
import type { SessionGeometry } from './session_geometry.ts'

/** The commands that build and change curves and surfaces at once. */
export function createGeometryTools(
  app: App,
  structure: SessionStructure,
  steps: EditSteps,
  selected: SelectedGeometry,
  geometry: SessionGeometry,
) {
  // Made once and used twice: spread into the result, and given to the advanced commands. The
  // arrows are shared with the reversal in the same way.
  const commands = createGeometryCommands(app, selected, geometry)
  const arrows = createDirectionArrows(app, selected)
  return {
    ...geometry,
    ...selected,
    ...arrows,
    ...createDirectionReversal(app, selected, arrows, structure, steps),
    ...commands,
    ...createAdvancedCommands(app, createAlignment(app), commands),
    ...createMinimumBoxCommand(app, structure, geometry, steps),
  }
}
