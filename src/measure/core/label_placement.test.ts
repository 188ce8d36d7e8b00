import { expect, test } from 'vitest'
import { type LabelRoom, placeBesideAnchor, placeOnAnchor } from './label_placement.ts'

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
  const box = placeBesideAnchor(label({ anchor }), 9)
  expect(box.scale).toBe(1)
  expect(box.left).toBeGreaterThanOrEqual(safe.left)
  expect(box.top).toBeGreaterThanOrEqual(safe.top)
  expect(box.right).toBeLessThanOrEqual(safe.right)
  expect(box.bottom).toBeLessThanOrEqual(safe.bottom)
  const [besideX, besideY] = [
    Math.max(box.left - anchor.x, anchor.x - box.right),
    Math.max(box.top - anchor.y, anchor.y - box.bottom),
  ]
  expect(Math.max(besideX, besideY)).toBeGreaterThanOrEqual(9 - 0.01)
})

test('a label without room gets smaller, but never unreadable', () => {
  expect(placeBesideAnchor(label({ width: 475 }), 9).scale).toBeCloseTo(380 / 475)
  const endless = placeBesideAnchor(label({ width: 4000 }), 9)
  expect(endless).toMatchObject({ scale: 0.5, left: safe.left })
})

test('a label on its anchor moves no farther than it must', () => {
  expect(placeOnAnchor(label({}))).toMatchObject({ left: 150, top: 390 })
  expect(placeOnAnchor(label({ anchor: { x: 15, y: 400 } }))).toMatchObject({ left: 10, top: 390 })
})
