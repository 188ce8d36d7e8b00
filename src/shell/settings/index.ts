import type { App } from '../app.ts'
import { createSettingsApplication } from './apply.ts'
import { createSettingsChanges } from './changes.ts'
import { createSettingsControls } from './controls.ts'
import { createSettingsStore } from './store.ts'

/** The display settings: stored, applied to page and scene, shown and changed in their panel. */
export function createSettings(app: App) {
  const application = createSettingsApplication(app)
  const controls = createSettingsControls(app, application)
  const changes = createSettingsChanges(app, application)

  function wireSettingsControls() {
    changes.wireSettingsControls()
    app.ui.settingsButton.addEventListener('click', controls.openSettingsPanel)
  }

  return { ...createSettingsStore(app), ...application, ...controls, wireSettingsControls }
}
