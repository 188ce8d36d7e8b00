import type { App } from './app.ts'
import { createBackButton } from './back_button.ts'
import { createColorPicker } from './color_picker.ts'
import { createCommandButtons } from './command_buttons.ts'
import { setDialogOpen, trapDialogFocus, wireDialogKeys } from './dialogs.ts'
import { decorateFeatureIcons, replaceFeatureIcon } from './feature_icons.ts'
import { createFeedback } from './feedback.ts'
import { createForgetModel } from './forget_model.ts'
import { createFrameLoop } from './frame_loop.ts'
import { createKeyboard } from './keyboard.ts'
import { installKeyboardSafeDialogs } from './keyboard_safe_dialogs.ts'
import { createMenus } from './menus.ts'
import { createOnline } from './online/index.ts'
import { createQuestions } from './questions.ts'
import { createRenderPasses } from './render_passes.ts'
import { createRendererSetup } from './renderer.ts'
import { installScrollHints } from './scroll_hints.ts'
import { installScrolledSliders } from './scrolled_sliders.ts'
import { createSelectionCommands } from './selection_commands.ts'
import type { ShellServices } from './services.ts'
import { createSettings } from './settings/index.ts'
import { createSidePanels } from './side_panels.ts'
import { createToolGuide } from './tool_guide.ts'
import { createToolModes } from './tool_modes.ts'
import { createToolbar } from './toolbar.ts'
import { createPointerWiring } from './touch/pointer_wiring.ts'
import { createUnsavedWork } from './unsaved_work.ts'
import { wireEditingControls } from './wiring/editing.ts'
import { wireFieldControls } from './wiring/field.ts'
import { wireFileControls } from './wiring/files.ts'
import { wireLayerControls } from './wiring/layers.ts'
import { wireMeasuringControls } from './wiring/measuring.ts'
import { wireSectionControls } from './wiring/section.ts'
import { wireSelectionControls } from './wiring/selection.ts'
import { wireViewControls } from './wiring/views.ts'
import { wireVisibilityControls } from './wiring/visibility.ts'
import { wireWindowEvents } from './wiring/window_events.ts'

export function createShell(app: App): ShellServices {
  const sidePanels = createSidePanels(app)
  const settings = createSettings(app, sidePanels)
  const online = createOnline(app, sidePanels)
  const colorPicker = createColorPicker(app)
  const menus = createMenus(app)
  const toolbar = createToolbar(app)
  const toolGuide = createToolGuide(app)
  const { wireCommandButtons } = createCommandButtons(app)
  const { installKeyboard } = createKeyboard(app)

  return {
    ...createForgetModel(app),
    ...createFeedback(app),
    ...createRendererSetup(app),
    ...createFrameLoop(app),
    ...createRenderPasses(app),
    ...settings,
    ...createQuestions(app),
    ...sidePanels,
    ...online,
    ...colorPicker,
    installKeyboardSafeDialogs,
    trapDialogFocus,
    setDialogOpen,
    wireDialogKeys,
    mountFeatureIcons: () => decorateFeatureIcons(document, { decorative: true, size: 24 }),
    replaceFeatureIcon,
    ...menus,
    ...toolbar,
    ...createToolModes(app),
    ...toolGuide,
    ...createSelectionCommands(app),
    ...createPointerWiring(app),
    ...createBackButton(app),
    ...createUnsavedWork(app),
    readStoredState() {
      settings.loadDisplaySettings()
      online.loadOnlineState()
    },
    wireControls() {
      settings.wireSettingsControls()
      online.wireOnlineControls()
      colorPicker.wireColorPicker()
      menus.wireMenus()
      installScrollHints()
      installScrolledSliders()
      toolbar.wireToolbar()
      toolGuide.wireToolGuide()
      wireCommandButtons()
      wireFileControls(app)
      wireLayerControls(app)
      wireVisibilityControls(app)
      wireViewControls(app)
      wireSectionControls(app)
      wireSelectionControls(app)
      wireMeasuringControls(app)
      wireFieldControls(app)
      wireEditingControls(app)
      installKeyboard()
      wireWindowEvents(app)
    },
  }
}
