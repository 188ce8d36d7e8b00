/*
 * Checks on a recording app that starting a workplane pick while the distance tool is on puts the
 * tool back to 'select' and begins the pick.
 */
import { expect, test } from 'vitest'
import { createFakeUi } from '../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import { createWorkplane } from './workplane.ts'

test('a workplane is picked in place of the running tool, which would take the taps', () => {
  const { app, calls } = createRecordingApp()
  app.session.shell.toolMode = 'distance'
  // Without an open model the pick would return before any call.
  app.opened.requireOpenModel = () => true
  createWorkplane({ ...app, ui: createFakeUi() }).startWorkplanePick('object')
  expect(calls).toContainEqual(['shell.setToolMode', 'select'])
  expect(calls).toContainEqual(['selection.pickWorkplane', 'object'])
})
