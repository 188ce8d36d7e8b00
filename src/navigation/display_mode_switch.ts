import type { DisplayMode } from '../display/core/display_modes.ts'
import type { App } from './app.ts'

/** Changes the display mode of the settings from outside of their panel. */
export function createDisplayModeSwitch({ ui, session, shell, display }: App) {
  return function setGlobalDisplayMode(mode: DisplayMode) {
    const settings = session.shell.displaySettings
    settings.displayMode = mode
    ui.displayModeSelect.value = mode
    shell.applyDisplaySettings()
    // The new mode may need edges that the old one did without.
    display.setModelEdgesEnabled(settings.modelEdgesEnabled === true)
  }
}

export type SetGlobalDisplayMode = ReturnType<typeof createDisplayModeSwitch>
