/*
 * Reads the control ids from the panel's HTML and sends events to each, so a control added there
 * without wiring fails the test.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { createFakeUi, type FakeElement } from '../../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../../tests/support/recording_app.ts'
import { createSettingsControls } from './controls.ts'

const panel = readFileSync(new URL('../../page/parts/settings_panel.html', import.meta.url), 'utf8')
const ids = [...panel.matchAll(/<(?:input|select)\b[^>]*?\bid="(\w+)"/g)].map(([, id]) => id!)

test('every control of the settings panel changes something', () => {
  const { app: recording, calls } = createRecordingApp()
  const app = { ...recording, ui: createFakeUi() }
  createSettingsControls(app, { refreshScrim() {} } as never).wireSettingsControls()
  const idle = ids.filter((id) => {
    calls.length = 0
    const control = app.ui[id as keyof typeof app.ui] as unknown as FakeElement
    // The toasts of some selects read selectedOptions[0], so the fake needs at least an empty
    // list.
    Object.assign(control, { selectedOptions: [] })
    for (const type of ['input', 'change']) control.send(type)
    return calls.length === 0
  })
  // Guards against a pattern that finds no ids, which would let the next check pass on an empty
  // list.
  expect(ids.length).toBeGreaterThan(20)
  expect(idle).toEqual([])
})
