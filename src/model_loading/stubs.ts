import { Sprite } from 'three'
import type { ModelLoadingServices } from './services.ts'

/** Answers of what isn't built yet: nothing done, "not handled", none or an empty list. */
export const unbuiltServices = {
  openModel: async () => false,
  openPickedModel: async () => false,
  queueIncomingModel: () => {},
  chooseModelFile: () => {},
  continueModelLoad: () => {},
  cancelModelLoad: () => {},
  resolveReleaseDialog: () => {},
  restoreModelLoadJournal: () => null,
  reopenRecentFile: () => {},
  refreshRecentFileList: () => {},
  clearRecentFiles: () => {},
  refreshEmptyStatePage: () => {},
  callNativeJson: () => ({ ok: false, code: 'unavailable', message: '最近文件仅在安卓安装版中可用' }),
  isInitialDisplayHeld: () => false,
  unloadCurrentModel: () => {},
  resetModelSessionState: () => {},
  createLabelSprite: () => new Sprite(),
  setLoaderDisplayQuality: () => {},

  refreshCurrentLayerStatus: () => ({ ...noLayer, source: 'none' }),
  openLayersPanel: () => {},
  renderLayerPanel: () => {},
  setAllLayersVisible: () => {},
  syncLayerListScrollbar: () => {},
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

const noLayer = {
  index: -1,
  id: '',
  visible: false,
  locked: false,
  usable: false,
  reason: 'no-layers',
} as const
