/*
 * Builds the tools once and offers one function that starts any of them by name. The given parts
 * are joined with two helpers made here, and every tool gets that same object, so all share one
 * set of tap tools and one planner of transforms. The start functions that come back go into a
 * table by tool name. Handlers that the page needs besides, for the angle dialog and the picture
 * file, are passed on as they are.
 */
import type { App, Module } from '../app.ts'
import type { SelectedGeometry } from '../geometry/selected_geometry.ts'
import type { SessionGeometry } from '../geometry/session_geometry.ts'
import type { EditSteps } from '../history/edit_steps.ts'
import type { SessionCopies } from '../history/session_copies.ts'
import type { SelectionQueries } from '../selection_queries.ts'
import { createCurveDrawing, curveDrawingModes } from './curve_drawing.ts'
import { createDuplicateEdge } from './duplicate_edge.ts'
import { createPlannedTransforms, type PlannedTransforms } from './planned_transform.ts'
import { createPointToPoint } from './point_to_point.ts'
import { createRotateOrient } from './rotate_orient.ts'
import { createSurfaceCommands } from './surface_commands.ts'
import { surfaceModes } from './surface_kinds.ts'
import { createTapTools, type TapTools } from './tap_tools.ts'
import { createTrimSplit } from './trim_split.ts'

/**
 * What the caller has to make beforehand; createTools adds the rest to turn it into ToolParts.
 */
interface GivenParts {
  readonly queries: SelectionQueries
  readonly steps: EditSteps
  readonly copies: SessionCopies
  readonly selected: SelectedGeometry
  readonly geometry: SessionGeometry
}

/** What the tools are made of. */
export interface ToolParts extends GivenParts {
  readonly tapTools: TapTools
  readonly plannedTransforms: PlannedTransforms
}

/** The tools that draw, cut and move in the model. */
export function createTools(app: App, given: GivenParts) {
  const tapTools = createTapTools(app)
  const plannedTransforms = createPlannedTransforms(app)
  // Has to be complete before the first tool is created, since the creators take their parts out
  // of it immediately.
  const parts: ToolParts = { ...given, tapTools, plannedTransforms }
  const { startCurveDrawing } = createCurveDrawing(app, parts)
  const { startDuplicateEdge } = createDuplicateEdge(app, parts)
  const { startPointToPoint } = createPointToPoint(app, parts)
  // The rest pattern collects everything but the start, here applyRotate3dAngle and
  // hideRotate3dDialog, for the object returned below.
  const { startRotateOrient, ...angleDialog } = createRotateOrient(app, parts)
  const { startTrimSplit } = createTrimSplit(app, parts)
  const { startSurfaceCommand, loadPictureSurfaceImage } = createSurfaceCommands(app, parts)

  /** To add a tool, add its start, by its name: the running tool has it as its mode, and its button carries it. */
  const starts: Readonly<Record<string, () => void>> = {
    ...startsOf(curveDrawingModes, startCurveDrawing),
    ...startsOf(surfaceModes, startSurfaceCommand),
    ...startsOf(['move-point', 'copy-point'], startPointToPoint),
    ...startsOf(['rotate3d', 'orient3pt'], startRotateOrient),
    ...startsOf(['trim-curve', 'split-curve'], startTrimSplit),
    'duplicate-edge': startDuplicateEdge,
  }

  return {
    // A name without an entry starts nothing and raises no error.
    startDrawingTool: (name: string) => starts[name]?.(),
    ...angleDialog,
    loadPictureSurfaceImage,
  } satisfies Module
}

/** For tools that are started by one function, which is told the name. */
function startsOf<Name extends string>(names: readonly Name[], start: (name: Name) => void) {
  // Binds each name to the shared function: ['move-point', 'copy-point'] gives two entries, and
  // calling the second one runs start('copy-point').
  return Object.fromEntries(names.map((name) => [name, () => start(name)]))
}
