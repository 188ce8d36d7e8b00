import { pageStorage, readStoredText, writeStoredText } from '../../base/storage/storage.ts'
import { type Appearance, appearanceOf } from '../../base/view/settings_record.ts'
import type { App } from '../app.ts'
import { displaySettingsStorageKey, readDisplaySettings } from '../core/stored_settings.ts'

export function createSettingsStore({ session: { shell } }: App) {
  function loadDisplaySettings() {
    shell.displaySettings = readDisplaySettings(readStoredText(pageStorage(), displaySettingsStorageKey))
    shell.chosenAppearance = appearanceOf(shell.displaySettings)
  }

  /** False where the storage is full: the settings then hold until the page is closed. */
  function saveDisplaySettings(): boolean {
    const own = { ...shell.displaySettings, ...shell.chosenAppearance }
    return writeStoredText(pageStorage(), displaySettingsStorageKey, JSON.stringify(own))
  }

  function wearAppearance(given: Partial<Appearance> = {}) {
    Object.assign(shell.displaySettings, shell.chosenAppearance, given)
  }

  return { loadDisplaySettings, saveDisplaySettings, wearAppearance }
}
