/** The layer panel and its dialogs. */
export const layerElements = {
  layersPanel: 'aside',
} as const
