/*
 * Puts the parts of the gizmo together: their methods end up in one flat object, where a later
 * part would win over an earlier one with the same name.
 */
import type { App } from '../app.ts'
import type { SelectionQueries } from '../selection_queries.ts'
import { createGizmoDrag } from './gizmo_drag.ts'
import { createGizmoSettings } from './gizmo_settings.ts'
import { createPrecisionDialog } from './precision_dialog.ts'
import { createTransformGizmo } from './transform_gizmo.ts'
import { createTransformPanel } from './transform_panel.ts'

/** The transform gizmo with its panel, its drags and the dialog for exact values. */
export function createGizmo(app: App, queries: SelectionQueries) {
  const gizmo = createTransformGizmo(app, queries)
  // Made before the drags, which open it when a handle is only tapped.
  const precision = createPrecisionDialog(app, queries, gizmo)
  return {
    ...gizmo,
    ...createTransformPanel(app, queries),
    ...precision,
    ...createGizmoSettings(app),
    ...createGizmoDrag(app, queries, gizmo, precision.openPrecisionDialog),
  }
}
