/*
 * Feeds pairs of taps to `decideDoubleTapFraming`, handing the state from the first decision to
 * the second, as a caller has to. The table changes one condition at a time around a valid pair.
 */
import { expect, test } from 'vitest'
import { decideDoubleTapFraming, type FramingTap } from './double_tap.ts'

const firstTap: FramingTap = { time: 1000, x: 100, y: 100, modelAvailable: true }

// The limits themselves still count: 320 ms and 28 pixels pass, 321 and 29 don't.
test.each<[string, Partial<FramingTap>, boolean]>([
  ['in time and in place', { time: 1320, x: 128 }, true],
  ['too late', { time: 1321 }, false],
  ['too far', { x: 129 }, false],
  ['with a clock that runs backwards', { time: 999 }, false],
  ['in another tool', { interactionMode: 'distance' }, false],
  ['without a model', { modelAvailable: false }, false],
  ['in a view that is not active', { viewportKey: 'top', activeViewportKey: 'iso' }, false],
])('a second tap %s', (_how, change, frames) => {
  const first = decideDoubleTapFraming(null, firstTap)
  expect(first.shouldFrame).toBe(false)
  const second = decideDoubleTapFraming(first.state, { ...firstTap, ...change })
  expect(second.shouldFrame).toBe(frames)
})

test('a double tap frames what the first tap found, not what it selected', () => {
  const { state } = decideDoubleTapFraming(null, firstTap)
  // The selection made in between is ignored, since the target comes from the stored first tap.
  // The null state makes a third tap a first one again.
  const second = decideDoubleTapFraming(state, {
    ...firstTap,
    time: 1200,
    hasSelection: true,
    selectionKey: 'a',
  })
  expect(second).toEqual({ shouldFrame: true, target: 'all', state: null })
})
