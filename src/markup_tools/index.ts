/*
 * Assembles the markup tools: it creates the parts in the order in which they need each other and
 * returns their methods as one object. State that several parts work on, such as the map of
 * targets, is created here once and handed to each of them. Calls between parts that would run in
 * a circle go through the app object at the time of the call.
 */
import { workplaneMarkupPlane, worldMarkupPlane } from '../mark_list/core/markup_plane.ts'
import type { App } from './app.ts'
import { createDraftItems } from './draft_items.ts'
import { hearNotices } from './heard_notices.ts'
import { createMarkedViews } from './marked_views.ts'
import { createMarkupCommands } from './markup_commands.ts'
import { createMarkupDrag } from './markup_drag.ts'
import { createMarkupDrawing, type MarkupTargets } from './markup_drawing.ts'
import { createMarkupItems } from './markup_items.ts'
import { createMarkupLayer } from './markup_layer.ts'
import { createMarkupPicks } from './markup_picks.ts'
import { createMarkupPlacement } from './markup_placement.ts'
import { createMarkupPlans } from './markup_plan.ts'
import { createMarkupPlanes } from './markup_planes.ts'
import { createMarkupSizeControls } from './markup_size_controls.ts'
import { createMarkupStroke } from './markup_stroke.ts'
import { createMarkupTap } from './markup_tap.ts'
import { createMarkupTextDialog } from './markup_text_dialog.ts'
import { createMarkupToolbar } from './markup_toolbar.ts'
import { createMeasurementMarkPlans } from './measurement_mark_plan.ts'
import type { MarkupToolsParts } from './parts.ts'
import { createPlanarMarkups } from './planar_markups.ts'
import { createQuadMarkupOverlay } from './quad_markup_overlay.ts'
import { createRestingLabels } from './resting_labels.ts'

/** Everything that the user draws and writes over the model. */
export function createMarkupTools(app: App): MarkupToolsParts {
  // The toolbar, the overlay of the four views, the layer and the picks must get this same map;
  // with a copy, one would not see what another entered.
  const targets: MarkupTargets = new Map()
  const { places } = app.markList
  const markedViews = createMarkedViews(app)
  const plans = createMarkupPlans(app, places)
  const items = createMarkupItems(app, places, plans)
  const planarMarkups = createPlanarMarkups(app, places)
  const draftItems = createDraftItems(app)
  // The drawing methods that both the overlay and the layer are built from.
  const parts = {
    ...plans,
    ...createMarkupDrawing(app, items),
    ...draftItems,
    ...createMarkupToolbar(app, targets),
    ...planarMarkups,
  }
  // Kept in a variable because the placement works with the same strokes that are returned below.
  const strokes = createMarkupStroke(app)
  // The arrow function puts off the lookup until a redraw is wanted: the layer that redraws does
  // not exist yet at this point.
  const resting = createRestingLabels(() => app.markupTools.redrawMarkupLayer())
  const quadOverlay = createQuadMarkupOverlay(app, places, targets, resting, parts)
  // The layer also draws through the overlay's methods, so the overlay has to be created first.
  // Its redrawMarkup is split off from the rest and handed to the drag.
  const { redrawMarkup, ...layer } = createMarkupLayer(app, places, targets, resting, {
    ...parts,
    ...quadOverlay,
  })
  // This only registers handlers. They reach the methods through the app object, so no notice may
  // arrive before the object below is in place there.
  hearNotices(app)
  // Where two spreads share a name, the later one wins, so a new method needs a name that no other
  // part uses. Only two methods of the planar markups and the draft items are picked out here; the
  // rest serve the overlay and the layer.
  return {
    createPlanarMarkupGroup: planarMarkups.createPlanarMarkupGroup,
    hasDraftPoints: draftItems.hasDraftPoints,
    ...layer,
    ...quadOverlay,
    copyMarkupsWithView: markedViews.copyMarkupsWithView,
    markedViews,
    plans: { ...plans, ...createMeasurementMarkPlans(app) },
    ...createMarkupPicks(app, targets, planarMarkups),
    ...createMarkupDrag(app, places, plans, redrawMarkup),
    ...createMarkupCommands(app, places),
    ...createMarkupPlacement(app, strokes),
    ...createMarkupTap(app, places),
    ...strokes,
    ...createMarkupPlanes(app),
    ...createMarkupTextDialog(app, places, plans),
    ...createMarkupSizeControls(app),
    worldMarkupPlane,
    workplaneMarkupPlane,
  }
}
