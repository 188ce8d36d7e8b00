/*
 * Checks how labels are fitted, set beside or on what they describe, and moved off one another,
 * with plain boxes in pixels and y downwards. The fitting and placing cases share one label of 100
 * by 20 anchored at 200, 400 and override just the fields they are about. Their expected positions
 * follow from these numbers and the safe box, so a change to either shifts them.
 */
import { expect, test } from 'vitest'
import {
  freePlace,
  type LabelRoom,
  placeBesideAnchor,
  placeBesideFigure,
  placeOnAnchor,
  wouldCover,
} from './label_placement.ts'

const safe = { left: 10, top: 50, right: 390, bottom: 750 }
const label = (fields: Partial<LabelRoom>): LabelRoom => ({
  width: 100,
  height: 20,
  anchor: { x: 200, y: 400 },
  safe,
  smallestScale: 0.5,
  ...fields,
})

test.each([
  ['in the middle', { x: 200, y: 400 }],
  ['at the right edge', { x: 385, y: 400 }],
  ['in the upper left corner', { x: 12, y: 52 }],
  ['in the lower right corner', { x: 388, y: 748 }],
  ['outside of the view', { x: -5, y: 400 }],
])('%s a label finds a place beside its anchor, within the safe part', (_, anchor) => {
  // At the right edge the box would start at 394 and is pushed back to 290, yet it ends 9 above
  // the anchor and so still counts as clear.
  const box = placeBesideAnchor(label({ anchor }), 9)
  expect(box.scale).toBe(1)
  expect(box.left).toBeGreaterThanOrEqual(safe.left)
  expect(box.top).toBeGreaterThanOrEqual(safe.top)
  expect(box.right).toBeLessThanOrEqual(safe.right)
  expect(box.bottom).toBeLessThanOrEqual(safe.bottom)
  // Negative on an axis where the box spans the anchor; a gap on one axis is enough.
  const [besideX, besideY] = [
    Math.max(box.left - anchor.x, anchor.x - box.right),
    Math.max(box.top - anchor.y, anchor.y - box.bottom),
  ]
  expect(Math.max(besideX, besideY)).toBeGreaterThanOrEqual(9 - 0.01)
})

test('a label without room gets smaller, but never unreadable', () => {
  // Above or below the anchor the whole safe width counts, 380 / 475 = 0.8; to its side only 181 /
  // 475 would be left.
  expect(placeBesideAnchor(label({ width: 475 }), 9).scale).toBeCloseTo(380 / 475)
  // 380 / 4000 is under the smallest scale, so the label stays 2000 wide and runs out on the
  // right.
  const endless = placeBesideAnchor(label({ width: 4000 }), 9)
  expect(endless).toMatchObject({ scale: 0.5, left: safe.left })
  const line = { left: 190, right: 210, top: 400, bottom: 400 }
  expect(placeBesideFigure(label({ width: 760 }), line, 10)).toMatchObject({
    scale: 0.5,
    left: safe.left,
    right: safe.right,
  })
})

// Under the top bar, the place above would start at 25 and be pushed to 50, onto the line, so the
// label goes below: 55 + 10 = 65.
test.each([
  ['a level line', { left: 190, right: 210, top: 400, bottom: 400 }, { left: 150, top: 370 }],
  ['an upright line', { left: 200, right: 200, top: 390, bottom: 410 }, { left: 210, top: 390 }],
  ['a line under the top bar', { left: 190, right: 210, top: 55, bottom: 55 }, { left: 150, top: 65 }],
])('the label of %s that it would cover stands beside it', (_, figure, place) => {
  expect(wouldCover(label({}), figure, 12)).toBe(true)
  expect(placeBesideFigure(label({}), figure, 10)).toMatchObject(place)
})

test.each([
  ['a level line that sticks out on both sides', { left: 130, right: 270, top: 400, bottom: 400 }],
  ['an upright line that is longer than the label is high', { left: 200, right: 200, top: 370, bottom: 430 }],
])('%s keeps its label in the middle', (_, figure) => {
  // One long side is enough: 140 is not less than 100 + 2 * 12, nor 60 less than 20 + 2 * 12.
  expect(wouldCover(label({}), figure, 12)).toBe(false)
})

test('a label on its anchor moves no farther than it must', () => {
  expect(placeOnAnchor(label({}))).toMatchObject({ left: 150, top: 390 })
  expect(placeOnAnchor(label({ anchor: { x: 15, y: 400 } }))).toMatchObject({ left: 10, top: 390 })
})

const box = (left: number, top: number) => ({ left, top, right: left + 100, bottom: top + 20 })

/** The middle of the label may lie on a line that runs from 60 to 160, with its middle at home. */
test.each([
  ['nothing', [], [100, 100]],
  ['an earlier one somewhat lower', [box(90, 105)], [100, 85]],
  ['one that ends beside the line', [box(192, 100)], [92, 100]],
  ['two, with no room between them', [box(100, 95), box(100, 117)], [100, 75]],
  ['one at the edge of the view', [{ ...box(0, 60), right: 400, bottom: 110 }], [100, 110]],
  ['a heap, with room only farther away', [50, 70, 90, 110, 130].map((top) => box(100, top)), null],
  ['one that leaves room only beside another line', [{ ...box(140, 0), bottom: 300 }], null],
])('a label that would cover %s finds a free place near its line, or none', (_, taken, place) => {
  // The middle starts at 150, 110 and may move 10 sideways or 40 up and down. Between two labels,
  // 25 up to 75 beats 37 down to 137.
  const reach = { left: 140, top: 70, right: 160, bottom: 150 }
  expect(freePlace(box(100, 100), taken, safe, reach)).toEqual(place && box(place[0]!, place[1]!))
})
