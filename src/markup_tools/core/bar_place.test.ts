/*
 * Checks where a bar of buttons lands around a mark: above, below, pushed in from the edge, or
 * moved off neighbours.
 */
import { expect, test } from 'vitest'
import { placeBar } from './bar_place.ts'

const box = (left: number, top: number, width = 60, height = 20) => ({
  left,
  top,
  right: left + width,
  bottom: top + height,
})
const safe = box(0, 50, 400, 700)
const bar = { width: 200, height: 44 }

// The first case centres on 200, so left is 100, and top is 300 - 6 - 44 = 250. In the crowd the
// rows fill the whole safe area, so no candidate is free and that first place stays.
test.each([
  ['above its mark', box(170, 300), [], { left: 100, top: 250 }],
  ['below one at the upper edge', box(170, 60), [], { left: 100, top: 86 }],
  ['within the view', box(0, 300), [], { left: 6, top: 250 }],
  ['above a number that stands there', box(170, 300), [box(170, 270)], { left: 100, top: 220 }],
  [
    'farther away, with numbers above and below',
    box(170, 300),
    [box(170, 250), box(170, 330)],
    { left: 100, top: 200 },
  ],
  [
    'where it was in a crowd',
    box(170, 300),
    Array.from({ length: 40 }, (_, row) => box(0, 50 + 20 * row, 400)),
    { left: 100, top: 250 },
  ],
])('the buttons stand %s', (_case, mark, neighbours, place) => {
  expect(placeBar(bar, mark, neighbours, safe)).toEqual(place)
})
