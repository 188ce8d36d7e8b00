/*
 * Checks, on a stubbed storage, that the look a file brings along stays out of the user's own
 * choice.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createRecordingApp } from '../../../tests/support/recording_app.ts'
import { createTextStore } from '../../../tests/support/text_store.ts'
import { createSettingsApplication } from '../../display/settings/apply.ts'
import { createSettingsStore } from './store.ts'

afterEach(() => vi.unstubAllGlobals())

test('what a file brings along is for that file, what the user chooses stays', () => {
  vi.stubGlobal('localStorage', createTextStore())
  const { app } = createRecordingApp()
  const store = createSettingsStore(app)
  const { changeSettings } = createSettingsApplication(app)
  const shown = () => {
    const { displayMode, backgroundColor } = app.session.shell.displaySettings
    return [displayMode, backgroundColor]
  }
  changeSettings({ displayMode: 'rendered' })
  store.wearAppearance({ displayMode: 'wireframe', backgroundColor: '#ffffff' })
  expect(shown()).toEqual(['wireframe', '#ffffff'])
  // Saved while the file's look is on, yet the load at the end gives back 'rendered': it is the
  // chosen record that is written.
  store.saveDisplaySettings()
  // Without an argument, the chosen settings replace the file's look.
  store.wearAppearance()
  expect(shown()).toEqual(['rendered', '#8dcdf4'])

  changeSettings({ displayMode: 'wireframe' }, { forThisModel: true })
  expect(shown()).toEqual(['wireframe', '#8dcdf4'])
  // Loading drops the change that was made for this model alone.
  store.loadDisplaySettings()
  expect(shown()).toEqual(['rendered', '#8dcdf4'])
})
