/*
 * Connects notices to the layer tools that must follow them. Each handler looks its method up on
 * layerTools when the notice comes, so subscribing works before those methods are filled in.
 */
import type { App } from './app.ts'

/** What happens here when something happened below. */
export function hearNotices({ notices, layerTools }: App) {
  notices.hear('modelLeaves', () => layerTools.closeLayerActionSheet())
  notices.hear('layerAssigned', () => layerTools.closeLayerActionSheet())
  notices.hear('modelGone', () => layerTools.refreshCurrentLayerStatus())
  notices.hear('layersChanged', () => layerTools.renderLayerPanel())
  notices.hear('settingsTakeEffect', (followUp) => {
    if (followUp === 'visibility') layerTools.deselectHidden()
  })
  notices.hear('componentsChanged', () => layerTools.endIsolationOfNothing())
  notices.hear('objectsDeleted', () => layerTools.endIsolationOfNothing())
}
