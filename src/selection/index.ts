import type { App } from './app.ts'
import { createChangeSteps } from './change_steps.ts'
import { joinParts } from './core/touching_parts.ts'
import { createForgetModel } from './forget_model.ts'
import { createGatherCommands } from './gather_commands.ts'
import { createInteractionContexts } from './interaction_context.ts'
import { createObjectCategories } from './object_categories.ts'
import { createOptionDialogs } from './option_dialogs.ts'
import { createBoundsTrees } from './picking/bounds_trees.ts'
import { createPickRay } from './picking/pick_ray.ts'
import { createPicking } from './picking/picking.ts'
import { createSnapping } from './picking/snapping.ts'
import { createPointingOut } from './pointing_out.ts'
import { createRectangleGestures } from './rectangle_gesture.ts'
import { createSelectByColor } from './select_by_color.ts'
import { createSelectByType } from './select_by_type.ts'
import { createSelectTap } from './select_tap.ts'
import { createSelectableObjects } from './selectable_objects.ts'
import { createSelectionBounds } from './selection_bounds.ts'
import { createSelectionChanges } from './selection_changes.ts'
import { createSelectionCommands } from './selection_commands.ts'
import { createSelectionDetails } from './selection_details.ts'
import { createSelectionFilter } from './selection_filter.ts'
import { createSelectionItems } from './selection_items.ts'
import { createSelectionToolButtons } from './selection_tool_buttons.ts'
import type { SelectionServices } from './services.ts'
import { createShownSelection } from './shown_selection.ts'
import { createWindowSelection } from './window_selection.ts'
import { createZoomWindow } from './zoom_window.ts'

export function createSelection(app: App): SelectionServices {
  const contexts = createInteractionContexts(app)
  const ray = createPickRay(app, contexts)
  const steps = createChangeSteps(app)
  const categories = createObjectCategories(app)
  const bounds = createSelectionBounds(app)
  const selectable = createSelectableObjects(app)
  const { resetSelection, ...changes } = createSelectionChanges(app, selectable, steps)
  const { pointOut, endPointingOut } = createPointingOut(app)
  return {
    ...createForgetModel(app, () => {
      resetSelection()
      endPointingOut()
    }),
    pointOut,
    endPointingOut,
    ...contexts,
    ...ray,
    ...createPicking(app, contexts, ray),
    ...createSelectTap(app, steps),
    ...createSelectionItems(app),
    ...changes,
    ...createSelectionCommands(app, selectable),
    ...createGatherCommands(app, selectable),
    ...createSelectByType(app, categories, selectable),
    ...createSelectByColor(app, selectable),
    ...createSelectionFilter(app, categories, selectable),
    ...createOptionDialogs(app),
    ...createRectangleGestures(app),
    ...createWindowSelection(app, selectable),
    ...createZoomWindow(app, ray),
    ...createSnapping(app, ray),
    joinParts,
    ...bounds,
    ...createShownSelection(app, ray),
    ...createSelectionDetails(app, bounds),
    ...createSelectionToolButtons(app),
    ...createBoundsTrees(),
  }
}
