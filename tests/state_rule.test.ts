import { expect, test } from 'vitest'
import type { App as Display } from '../src/display/app.ts'
import type { App as PageControls } from '../src/page_controls/app.ts'
import { createRecordingApp } from './support/recording_app.ts'

test('a folder writes its own slice of the session state; writing another one does not compile', () => {
  const { session }: PageControls = createRecordingApp().app
  session.pageControls.modePickerView = 'front'
  expect(session.pageControls.modePickerView).toBe('front')

  const { opened, selection } = session
  const attempts = [
    // @ts-expect-error: a field
    () => (session.opened.openFileInfo = null),
    // @ts-expect-error: a field of a slice taken apart
    () => (opened.showAllOverride = true),
    // @ts-expect-error: a set
    () => opened.hiddenObjects.clear(),
    // @ts-expect-error: a map
    () => session.opened.layerVisibilityOverrides.set(0, true),
    // @ts-expect-error: a list
    () => opened.selectionItems.push(),
    // @ts-expect-error: a field of a record in the slice
    () => (selection.selectionFilter.enabled = true),
  ]
  expect(attempts).toHaveLength(6)
})

test('calling or reading upwards does not compile', () => {
  const { app } = createRecordingApp()
  const display: Display = app
  const attempts = [
    // @ts-expect-error: a service
    () => display.navigation.stopAutoOrbit(),
    // @ts-expect-error: a slice of the session state
    () => display.session.selection,
  ]
  expect(attempts).toHaveLength(2)
})
