import type { App } from '../app.ts'
import { createBoundsTrees } from './bounds_trees.ts'
import { createInteractionContexts } from './interaction_context.ts'
import { createPickRay } from './pick_ray.ts'
import { createPicking } from './picking.ts'
import { createSelectTap } from './select_tap.ts'
import { createSelectionBounds } from './selection_bounds.ts'
import { createSelectionChanges } from './selection_changes.ts'
import { createSelectionCommands } from './selection_commands.ts'
import { createSelectionDetails } from './selection_details.ts'
import { createSelectionFilter } from './selection_filter.ts'
import { createSelectionItems } from './selection_items.ts'
import { createSelectionToolButtons } from './selection_tool_buttons.ts'
import type { SelectionServices } from './services.ts'

export function createSelection(app: App): SelectionServices {
  const contexts = createInteractionContexts(app)
  const ray = createPickRay(app, contexts)
  return {
    ...notBuiltYet,
    ...contexts,
    ...ray,
    ...createPicking(app, contexts, ray),
    ...createSelectTap(app),
    ...createSelectionItems(app),
    ...createSelectionChanges(app),
    ...createSelectionCommands(app),
    ...createSelectionFilter(app),
    ...createSelectionBounds(app),
    ...createSelectionDetails(app),
    ...createSelectionToolButtons(app),
    ...createBoundsTrees(),
  }
}

/** Stand-ins of what is still to come: they do nothing and answer "not handled". */
const notBuiltYet = {
  selectAllVisible: () => false,
  invertSelection: () => false,
  selectPrevious: () => false,
  selectByType() {},
  openSelectByColorDialog() {},
  closeSelectByColorDialog() {},
  selectByColor() {},

  applySelectionFilter() {},
  invertCheckboxes() {},
  installExclusiveLongPress() {},

  startSelectionLongPress() {},
  clearLongPressTimer() {},
  startZoomWindow: () => false,
  updateRectangleGestureBox() {},
  finishWindowSelection() {},
  finishZoomWindow() {},
  endRectangleGesture() {},

  evaluateSnap: () => ({ ok: false, reason: 'no_candidate' }),
  pickToolPoint: () => null,
  onSnapPointerMove() {},
  dropSnapPreview() {},
  meshHitAt: () => null,
  curveHitAt: () => null,
  readObjectSnapOptions() {},
} satisfies Partial<SelectionServices>
