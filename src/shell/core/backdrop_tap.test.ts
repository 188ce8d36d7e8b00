/*
 * Plays short sequences of events into the backdrop tracker and checks only the answer to the last
 * one.
 */
import { expect, test } from 'vitest'
import { createBackdropTaps } from './backdrop_tap.ts'

const finger = { pointerId: 5, isPrimary: true, button: 0 }
/**
 * A normal click comes 110 ms after this press; the held one comes at 1051, after 951 ms, past the
 * limit of 900.
 */
const down = { ...finger, type: 'pointerdown', timeStamp: 100 }
const up = { ...finger, type: 'pointerup', timeStamp: 200 }
const click = { type: 'click', timeStamp: 210, pointerId: 5, detail: 1 }

test.each([
  ['a tap on the backdrop', [down, up, click], true],
  ['the click of the tap that opened the dialog', [click], false],
  ['a press that began elsewhere', [up, click], false],
  ['a press held for a second', [down, { ...up, timeStamp: 1050 }, { ...click, timeStamp: 1051 }], false],
  ['a press that the system took away', [down, { ...up, type: 'pointercancel' }, click], false],
  ['a second finger', [{ ...down, isPrimary: false }, up, click], false],
  ['the keyboard', [{ ...click, detail: 0 }], true],
])('%s: closes %s', (_, events, closes) => {
  // A new tracker for each row, so no press carries over.
  const taps = createBackdropTaps()
  expect(events.map((event) => taps.closes(event)).at(-1)).toBe(closes)
})
