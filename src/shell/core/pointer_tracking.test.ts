/*
 * Checks how a sequence of pointer events is told apart as tap, drag or gesture with several
 * fingers, and when two taps together frame the model. The first half plays short scripts through
 * the reducer and asks about the final state; the second feeds the state from a first tap into the
 * decision about a second one.
 */
import { expect, test } from 'vitest'
import { decideDoubleTapFraming, type FramingTap } from '../../base/interaction/double_tap.ts'
import {
  isSinglePointerTap,
  type PointerTrackingState,
  reduceViewportPointerState,
} from './pointer_tracking.ts'

type Step = [type: 'down' | 'move' | 'up' | 'cancel', pointerId: number, x?: number]

/**
 * Starts without a state and hands each result to the next step. y stays 0, so the distance moved
 * is simply the difference in x. The steps must not be empty, or the result would be null.
 */
function play(steps: readonly Step[], dragThresholdPx = 12): PointerTrackingState {
  return steps.reduce<PointerTrackingState | null>(
    (state, [type, pointerId, clientX = 0]) =>
      reduceViewportPointerState(
        state,
        { type: `pointer${type}`, pointerId, clientX, clientY: 0 },
        { dragThresholdPx },
      ),
    null,
  )!
}

// The number after the steps is the pointer asked about. A move of exactly 12 is still a tap, as
// only more than the threshold navigates. Coming back doesn't undo a drag, and the mark of several
// fingers stays until the last one is up.
test.each<[string, Step[], number, boolean]>([
  [
    'a still finger',
    [
      ['down', 1],
      ['move', 1, 12],
    ],
    1,
    true,
  ],
  [
    'a finger that moved',
    [
      ['down', 1],
      ['move', 1, 13],
    ],
    1,
    false,
  ],
  [
    'a finger that moved and came back',
    [
      ['down', 1],
      ['move', 1, 13],
      ['move', 1, 0],
    ],
    1,
    false,
  ],
  [
    'two fingers',
    [
      ['down', 1],
      ['down', 2],
    ],
    1,
    false,
  ],
  [
    'the second of two fingers',
    [
      ['down', 1],
      ['down', 2],
      ['up', 1],
    ],
    2,
    false,
  ],
  [
    'the next touch after two fingers',
    [
      ['down', 1],
      ['down', 2],
      ['up', 1],
      ['up', 2],
      ['down', 3],
    ],
    3,
    true,
  ],
  ['a finger that was never down', [['down', 1]], 2, false],
])('%s: a tap?', (_gesture, steps, pointerId, isTap) => {
  expect(isSinglePointerTap(play(steps), pointerId)).toBe(isTap)
})

test('a reset forgets everything, an event without a pointer nothing', () => {
  const state = play([
    ['down', 1],
    ['down', 2],
  ])
  // Checks for the same object, not an equal one: an ignored event makes no new record.
  expect(reduceViewportPointerState(state, { type: 'pointermove' })).toBe(state)
  expect(reduceViewportPointerState(state, { type: 'reset' }).activePointerIds).toEqual([])
})

const firstTap: FramingTap = { time: 1000, x: 100, y: 100, modelAvailable: true }

// Each case changes the first tap a little. The limits lie at 320 ms and 28 pixels, both still
// accepted.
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
  const second = decideDoubleTapFraming(state, {
    ...firstTap,
    time: 1200,
    hasSelection: true,
    selectionKey: 'a',
  })
  // The second tap carries a selection, yet the target stays "all". The state returns to null, as
  // before a first tap.
  expect(second).toEqual({ shouldFrame: true, target: 'all', state: null })
})
