/*
 * Assembles the layer tools from their factories into one flat object, after subscribing to the
 * notices.
 */
import type { App } from './app.ts'
import { hearNotices } from './heard_notices.ts'
import { createIsolation } from './isolation.ts'
import { createLayerEdit } from './layer_edit.ts'
import { createLayerObjects } from './layer_objects.ts'
import { createLayerPanel } from './layer_panel.ts'
import { createLayerSheet } from './layer_sheet.ts'
import { createObjectLocks } from './object_locks.ts'
import type { LayerToolsParts } from './parts.ts'
import { createUnlockTool } from './unlock_tool.ts'

/** How the user shows, hides, isolates and locks layers and objects. */
export function createLayerTools(app: App): LayerToolsParts {
  // Subscribing this early is fine: the handlers reach the methods through app.layerTools later.
  // In the spreads below, a later factory would silently replace a method of the same name.
  hearNotices(app)
  return {
    ...createLayerPanel(app),
    ...createLayerObjects(app),
    ...createLayerSheet(app),
    ...createLayerEdit(app),
    ...createObjectLocks(app),
    ...createUnlockTool(app),
    ...createIsolation(app),
  }
}
