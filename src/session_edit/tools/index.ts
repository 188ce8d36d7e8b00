import type { App } from '../app.ts'
import type { SelectedGeometry } from '../geometry/selected_geometry.ts'
import type { SessionGeometry } from '../geometry/session_geometry.ts'
import type { EditSteps } from '../history/edit_steps.ts'
import type { SessionCopies } from '../history/session_copies.ts'
import type { SelectionQueries } from '../selection_queries.ts'
import { createCurveDrawing, isDrawnCurve } from './curve_drawing.ts'
import { createDuplicateEdge } from './duplicate_edge.ts'
import { createPlannedTransforms, type PlannedTransforms } from './planned_transform.ts'
import { createPointToPoint } from './point_to_point.ts'
import { createRotateOrient } from './rotate_orient.ts'
import { createSurfaceCommands } from './surface_commands.ts'
import { createTapTools, type TapTools } from './tap_tools.ts'
import { createTrimSplit } from './trim_split.ts'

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
  const parts: ToolParts = { ...given, tapTools, plannedTransforms }
  const curveDrawing = createCurveDrawing(app, parts)
  const duplicateEdge = createDuplicateEdge(app, parts)

  /** To add a tool, add its start, by the name that its button carries in `data-drawing-tool`. */
  const starts: Readonly<Record<string, () => void>> = {
    'duplicate-edge': duplicateEdge.startDuplicateEdge,
  }

  function startDrawingTool(name: string) {
    if (isDrawnCurve(name)) curveDrawing.startCurveDrawing(name)
    else starts[name]?.()
  }

  return {
    startDrawingTool,
    ...curveDrawing,
    ...duplicateEdge,
    ...createPointToPoint(app, parts),
    ...createRotateOrient(app, parts),
    ...createTrimSplit(app, parts),
    ...createSurfaceCommands(app, parts),
  }
}
