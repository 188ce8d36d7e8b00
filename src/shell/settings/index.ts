import type { App } from '../app.ts'
import type { SidePanels } from '../side_panels.ts'
import { createSettingsApplication } from './apply.ts'
import { createSettingsControls } from './controls.ts'
import { createSettingsStore } from './store.ts'

/** The display settings: stored, changed, applied to page and scene, and shown in their controls. */
export function createSettings(app: App, sidePanels: SidePanels) {
  return {
    ...createSettingsStore(app),
    ...createSettingsApplication(app),
    ...createSettingsControls(app, sidePanels),
  }
}
