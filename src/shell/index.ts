import type { App } from '../app.ts'
import { createColorPicker } from './color_picker.ts'
import { setDialogOpen, trapDialogFocus, wireDialogKeys } from './dialogs.ts'
import { createFeedback } from './feedback.ts'
import { createFrameLoop } from './frame_loop.ts'
import { installKeyboardSafeDialogs } from './keyboard_safe_dialogs.ts'
import { createOnline } from './online/index.ts'
import { createPointerWiring } from './pointer_wiring.ts'
import { createRendererSetup } from './renderer.ts'
import type { ShellServices } from './services.ts'
import { createSettings } from './settings/index.ts'

export function createShell(app: App): ShellServices {
  const settings = createSettings(app)
  const online = createOnline(app)
  const colorPicker = createColorPicker(app)

  return {
    ...notBuiltYet,
    ...settings,
    ...online,
    ...colorPicker,
    installKeyboardSafeDialogs,
    trapDialogFocus,
    setDialogOpen,
    wireDialogKeys,
    readStoredState() {
      settings.loadDisplaySettings()
      online.loadOnlineState()
    },
    wireControls() {
      settings.wireSettingsControls()
      online.wireOnlineControls()
      colorPicker.wireColorPicker()
    },
    ...createFeedback(app),
    ...createRendererSetup(app),
    ...createFrameLoop(app),
    ...createPointerWiring(app),
  }
}

/** Stand-ins of what is still to come: they do nothing and answer "not handled". */
const notBuiltYet = {
  arrangeCommandGroups() {},
  mountFeatureIcons() {},
  installBackButton() {},
  showToolGuide() {},
  hideToolGuide() {},
  navigationHintText: () => '',
  closeFloatingMenus() {},
  anyFloatingMenuOpen: () => false,
  requireOpenModel: () => false,
  closeLayersAndFieldPanels() {},
  refreshToolPressedStates() {},
  replaceFeatureIcon() {},
  setToolMode() {},
  startSelectionCommand: () => false,
  finishPendingCommand: () => false,
  cancelPendingCommand: () => false,
  finishRunningTool() {},
  cancelRunningTool() {},
  undoLastToolStep() {},
  applyDisplaySettings() {},
  runRecordBuildPass() {},
  runLayerTreePass() {},
  runDisplayModePass() {},
  runMaterialPass() {},
  runVisibilityPass() {},
  runClipRangePass() {},
  runAnnotationLabelPass() {},
  runAnnotationScalePass() {},
  runQuadDisplayModePass() {},
  captureViewSessionThumbnailSafely: () => '',
  withSelectAllCache: <T>(gather: () => T) => gather(),
  handleBack: () => false,
}
