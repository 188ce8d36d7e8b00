import type { App } from '../../app.ts'
import { displaySettingsStorageKey, readDisplaySettings } from '../core/settings_record.ts'
import { pageStorage, readStoredText, writeStoredText } from '../core/storage.ts'

export function createSettingsStore({ session: { shell } }: App) {
  function loadDisplaySettings() {
    shell.displaySettings = readDisplaySettings(readStoredText(pageStorage(), displaySettingsStorageKey))
  }

  /** Where the storage is full, the settings hold until the page is closed. */
  function saveDisplaySettings() {
    writeStoredText(pageStorage(), displaySettingsStorageKey, JSON.stringify(shell.displaySettings))
  }

  return { loadDisplaySettings, saveDisplaySettings }
}
