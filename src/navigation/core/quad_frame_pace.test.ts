/*
 * Each row changes a few fields of one waiting frame and checks whether `shouldRenderQuadFrame`
 * then calls it due.
 */
import { expect, test } from 'vitest'
import { shouldRenderQuadFrame } from './quad_frame_pace.ts'

/**
 * Unchanged, this frame must wait: the views are dirty and an interaction is active, but only 10
 * of the 16.7 milliseconds have passed.
 */
const waiting = {
  time: 1010,
  lastRenderTime: 1000,
  interactionActive: true,
  interactionJustEnded: false,
  frameInitialized: true,
  viewsDirty: true,
  markupDirty: false,
  minimumInterval: 16.7,
}

test.each([
  ['too soon after the last one', {}, false],
  ['after the interval', { time: 1017 }, true],
  ['when the finger lifts', { interactionJustEnded: true }, true],
  ['while nothing moves', { interactionActive: false }, true],
  ['with nothing to draw', { viewsDirty: false, interactionActive: false }, false],
  ['for the first time', { frameInitialized: false, viewsDirty: false }, true],
])('a frame is due %s', (_when, change, isDue) => {
  expect(shouldRenderQuadFrame({ ...waiting, ...change })).toBe(isDue)
})
