/*
 * Plays gestures to the tracker through a plain event dispatcher, with a clock and a held flag
 * that the tests set by hand. The flag must be set before `start` is told, because the tracker
 * reads there whether a finger began the gesture.
 */
import { EventDispatcher } from 'three'
import type { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import { expect, test } from 'vitest'
import { createNavigationActivityTracker } from './navigation_activity.ts'

function startTracker() {
  const view = { time: 0, held: false }
  const events = new EventDispatcher<Record<string, object>>()
  const tracker = createNavigationActivityTracker(
    () => view.held,
    () => view.time,
  )
  tracker.bind(events as unknown as OrbitControls)
  const tell = (...types: string[]) => {
    for (const type of types) events.dispatchEvent({ type })
  }
  return { view, tracker, tell }
}

test('a finger moves the view until it lifts, and not while it rests', () => {
  const { view, tracker, tell } = startTracker()
  view.held = true
  tell('start', 'change')
  expect(tracker.isActive()).toBe(true)
  view.time = 150
  expect(tracker.isActive()).toBe(false)
  tell('change')
  expect(tracker.isActive()).toBe(true)
  view.held = false
  tell('end')
  // The view swings on by itself.
  tell('change')
  // The clock still stands at 150, the time of the last counted change: this is false only because
  // the end of a finger's gesture also wipes that time.
  expect(tracker.isActive()).toBe(false)
})

test('a finger whose release got lost ends its gesture too', () => {
  const { view, tracker, tell } = startTracker()
  view.held = true
  tell('start', 'change')
  // No `end` is told here; `isActive` itself finds that nothing is held any more.
  view.held = false
  expect(tracker.isActive()).toBe(false)
})

test('a turn of the wheel counts for a moment', () => {
  const { view, tracker, tell } = startTracker()
  tell('start', 'change', 'end')
  expect(tracker.isActive()).toBe(true)
  // The limit is exclusive: 100 ms after the change is already rest.
  view.time = 100
  expect(tracker.isActive()).toBe(false)
})
