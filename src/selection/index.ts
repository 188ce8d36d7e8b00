/*
 * Builds the selection module by running the factories of its parts and merging their methods into
 * one object. The parts call one another through app.selection, which some take out of app while
 * they are created; it must therefore be an object already and be filled in place afterwards, not
 * replaced. Helpers that several parts need are created once here and passed in.
 */
import type { App } from './app.ts'
import { createChangeSteps } from './change_steps.ts'
import { joinParts } from './core/touching_parts.ts'
import { createDoubleTap } from './double_tap.ts'
import { createGatherCommands } from './gather_commands.ts'
import { hearNotices } from './heard_notices.ts'
import { createMovableRoots } from './movable_roots.ts'
import { createObjectCategories } from './object_categories.ts'
import { createOptionDialogs } from './option_dialogs.ts'
import type { SelectionParts } from './parts.ts'
import { createBoundsTrees } from './picking/bounds_trees.ts'
import { createPicking } from './picking/picking.ts'
import { createSnapping } from './picking/snapping.ts'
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
import { createShownSelection } from './shown_selection.ts'
import { createSelectionCommands as createWaitingCommands } from './waiting_command.ts'
import { createWindowSelection } from './window_selection.ts'
import { createZoomWindow } from './zoom_window.ts'

export function createSelection(app: App): SelectionParts {
  // Navigation has to be ready before this runs: its ray is handed to the parts that need it.
  const { ray } = app.navigation
  const steps = createChangeSteps(app)
  const categories = createObjectCategories(app)
  const bounds = createSelectionBounds(app)
  const selectable = createSelectableObjects(app)
  // Shares its steps with createSelectTap and its selectable objects with the commands below.
  const changes = createSelectionChanges(app, selectable, steps)
  app.navigation.focusOnSelection(bounds.seenSelectionBounds)
  // Can run before the methods below exist, because its handlers call them only when a notice
  // arrives.
  hearNotices(app)
  // If two parts used the same name, the later one would win. Steps, categories and selectable
  // objects are not spread in and stay internal, while changes and bounds become part of the
  // module.
  return {
    ...createPicking(app, app.views, ray),
    ...createSelectTap(app, steps),
    ...createDoubleTap(app),
    ...createMovableRoots(app),
    ...createWaitingCommands(app),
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
