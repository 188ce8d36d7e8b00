import type { ModelLoadingServices } from './services.ts'

/** Answers of what isn't built yet: nothing done, "not handled", none or an empty list. */
export const unbuiltServices = {
  collectLayerObjects: () => ({
    subtree: new Set(),
    items: [],
    selectableItems: [],
    stats: { matchedSources: 0, total: 0, selected: 0, skippedHidden: 0, skippedLocked: 0, duplicates: 0 },
  }),
  openLayerActionSheet: () => {},
  closeLayerActionSheet: () => {},
  returnToLayerActionSheet: () => {},
  setSessionCurrentLayer: () => false,
  openLayerEditDialog: () => {},
  describeLayerCreatePlacement: () => {},
  applyLayerEdit: () => {},
  selectLayerObjects: () => {},
  isolateLayerSubtree: () => {},
} satisfies Partial<ModelLoadingServices>
