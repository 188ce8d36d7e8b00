/*
 * Checks that a pending command lets a tap on a measurement's label through to what lies beneath.
 * The takers that createMarkupPicks registers are collected and offered the tap in turn.
 */
import { expect, test } from 'vitest'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import { createMarkupPicks } from './markup_picks.ts'

test('a tap on the label of a measurement selects it, unless a command waits for the object below', () => {
  const { app } = createRecordingApp()
  app.session.markList.markupRecords = [{ id: 'gap', type: 'measurement' }] as never
  const box = { left: 0, top: 0, right: 40, bottom: 20, width: 40, height: 20 }
  const targets = new Map([['gap', { isConnected: true, getBoundingClientRect: () => box }]])
  const takers: ((tap: PointerRecord) => boolean)[] = []
  // Replaced beforehand, because createMarkupPicks registers its takers as it is created.
  app.selection.takeTapsBefore = (take) => void takers.push(take)
  createMarkupPicks(app, targets as never, { pickPlanarMarkup: () => null } as never)
  const tapLabel = () => takers.some((take) => take({ clientX: 20, clientY: 10, pointerId: 1 }))

  expect(tapLabel()).toBe(true)
  // Tap and box stay the same: only the pending command makes the difference.
  app.session.selection.pendingCommand = { label: '移动' } as never
  expect(tapLabel()).toBe(false)
})
