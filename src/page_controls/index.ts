/*
 * Builds the parts of the page controls from one app object and merges their methods into a single
 * result. Parts that are needed again for loading or wiring are kept in constants, the others are
 * spread straight into the result. Stored state and listeners wait for the caller, who runs
 * readStoredState and wireControls.
 */
import { decorateFeatureIcons } from '../shell/feature_icons.ts'
import type { App } from './app.ts'
import { createBackButton } from './back_button.ts'
import { createCommandButtons } from './command_buttons.ts'
import { createFrameLoop } from './frame_loop.ts'
import { wireGuideButtons } from './guide_buttons.ts'
import { hearNotices } from './heard_notices.ts'
import { createKeyboard } from './keyboard.ts'
import { createOnline } from './online/index.ts'
import type { PageControlsParts } from './parts.ts'
import { installScrollHints } from './scroll_hints.ts'
import { installScrolledSliders } from './scrolled_sliders.ts'
import { createSettingsControls } from './settings/controls.ts'
import { createToolbar } from './toolbar.ts'
import { createPointerWiring } from './touch/pointer_wiring.ts'
import { createViewPicker } from './view_picker.ts'
import { createViewTitleChips } from './view_title_chips.ts'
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

/** Where the page meets the user: buttons, fingers, keys and the back button, and what is called for each. */
export function createPageControls(app: App): PageControlsParts {
  const settings = createSettingsControls(app, app.shell)
  const online = createOnline(app, app.shell)
  const toolbar = createToolbar(app)
  const { wireCommandButtons } = createCommandButtons(app)
  const { installKeyboard } = createKeyboard(app)

  // The view picker gets the same chips that are spread into the result, so both work on one set.
  const titleChips = createViewTitleChips(app)
  // Only subscribes. The handlers use app.pageControls later, so it must hold the methods returned
  // below before the first notice is raised.
  hearNotices(app)
  // With spreads, a later part silently replaces a method of the same name from an earlier one, so
  // names must differ between the parts.
  return {
    ...createFrameLoop(app),
    ...titleChips,
    ...createViewPicker(app, titleChips),
    ...settings,
    ...online,
    mountFeatureIcons: () => decorateFeatureIcons(document, { decorative: true, size: 24 }),
    ...toolbar,
    ...createPointerWiring(app),
    ...createBackButton(app),
    readStoredState() {
      app.shell.loadDisplaySettings()
      online.loadOnlineState()
    },
    // Meant to run once. wireGuideButtons, for one, makes new handler functions at each call, so a
    // second run would make one click undo two steps.
    wireControls() {
      settings.wireSettingsControls()
      online.wireOnlineControls()
      app.shell.wireColorPicker()
      app.shell.wireMenus()
      installScrollHints()
      installScrolledSliders()
      toolbar.wireToolbar()
      wireGuideButtons(app)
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
      // The handler sits on the document and skips keys that are already used up. Listeners on the
      // same element run in the order they were added, so one added to the document later hears
      // the key after this one.
      installKeyboard()
      wireWindowEvents(app)
    },
  }
}
