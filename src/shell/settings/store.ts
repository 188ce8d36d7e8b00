/*
 * Keeps two settings records in the shell state, and the stored copy of one of them.
 * `chosenSettings` is what gets loaded and saved; `displaySettings` is in force and may differ
 * from it by what a file brought or what was set for one model.
 */
import { pageStorage, readStoredText, writeStoredText } from '../../base/storage/storage.ts'
import {
  type Appearance,
  type DisplaySettings,
  defaultDisplaySettings,
} from '../../base/view/settings_record.ts'
import type { App, Module } from '../app.ts'
import { displaySettingsStorageKey, readDisplaySettings } from '../core/stored_settings.ts'

export function createSettingsStore({ session: { shell } }: App) {
  function loadDisplaySettings() {
    const stored = readDisplaySettings(readStoredText(pageStorage(), displaySettingsStorageKey))
    // Earlier versions switched curves off for good.
    shell.chosenSettings = { ...stored, curveObjectsEnabled: true }
    // A copy, so that in-place changes to the settings in force don't reach the choice.
    shell.displaySettings = { ...shell.chosenSettings }
  }

  /** False where the storage is full: the settings then hold until the page is closed. */
  function saveDisplaySettings(): boolean {
    return writeStoredText(pageStorage(), displaySettingsStorageKey, JSON.stringify(shell.chosenSettings))
  }

  function keepSettings(changes: Partial<DisplaySettings>, { forThisModel = false } = {}) {
    Object.assign(shell.displaySettings, changes)
    if (!forThisModel) Object.assign(shell.chosenSettings, changes)
  }

  /** Fields that another version stored go as well. */
  function forgetSettings() {
    shell.displaySettings = { ...defaultDisplaySettings }
    shell.chosenSettings = { ...defaultDisplaySettings }
  }

  function wearAppearance(given: Partial<Appearance> = {}) {
    // Later arguments win: the choice goes on first, then the given look. With nothing given, this
    // takes the last file's look off.
    Object.assign(shell.displaySettings, shell.chosenSettings, given)
  }

  return {
    loadDisplaySettings,
    saveDisplaySettings,
    keepSettings,
    forgetSettings,
    wearAppearance,
  } satisfies Module
}
