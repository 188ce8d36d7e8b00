/*
 * Checks when a tap on a measurement label counts as a selection. The label is a plain object with
 * a fixed box, so no layer has to be drawn, and the same tap at its middle is made twice with only
 * the pending command changed.
 */
import { expect, test } from 'vitest'
import { createRecordingApp } from '../../../tests/support/recording_app.ts'
import { createMarkupPicks } from './markup_picks.ts'

test('a tap on the label of a measurement selects it, unless a command waits for the object below', () => {
  const { app } = createRecordingApp()
  app.session.field.markupRecords = [{ id: 'gap', type: 'measurement' }] as never
  Object.assign(app.edit, { selectMinimumBoundingBoxOfMark: () => false })
  const box = { left: 0, top: 0, right: 40, bottom: 20, width: 40, height: 20 }
  const targets = new Map([['gap', { isConnected: true, getBoundingClientRect: () => box }]])
  const { selectMeasurementLabelAtTap } = createMarkupPicks(app, targets as never, {} as never)
  const tapLabel = () => selectMeasurementLabelAtTap({ clientX: 20, clientY: 10, pointerId: 1 })

  expect(tapLabel()).toBe(true)
  app.session.shell.pendingCommand = { label: '移动' } as never
  expect(tapLabel()).toBe(false)
})
