/*
 * Checks the plane geometry of labels: leaders with their arrows, the label a tap means, the
 * margin around the view, and caption places.
 */
import { expect, test } from 'vitest'
import { captionPlace, isAnchorNearViewport, layoutLeaderArrow, nearestLabel } from './label_geometry.ts'

// At font size 18 the landing is 0.62 * 18 = 11.16, the arrow 0.56 * 18 = 10.08 long and 4.5 to
// each side, all within their limits. At 40 the landing would be 24.8 and is cut to 12, hence 200
// + 12 = 212.
test('a leader lands on the near side of its label, with an arrow that keeps its size', () => {
  const box = { left: 100, top: 0, right: 200, bottom: 20 }
  const fromLeft = layoutLeaderArrow({ x: 20, y: 10 }, box, 18)
  expect(fromLeft.leader).toEqual([
    { x: 20, y: 10 },
    { x: 100 - 11.16, y: 10 },
    { x: 100, y: 10 },
  ])
  expect(fromLeft.arrow[1].x).toBeCloseTo(20 + 10.08)
  expect(Math.abs(fromLeft.arrow[1].y - 10)).toBeCloseTo(4.5)

  const fromRight = layoutLeaderArrow({ x: 400, y: 10 }, box, 40, { pixelScale: 1, visualScale: 1 })
  expect(fromRight.leader[1]).toEqual({ x: 212, y: 10 })
})

// The font size of 36 output pixels is 18 CSS pixels, so the limits apply to 18 and only the
// result is doubled.
test('a picture of twice the pixels has a leader twice as large', () => {
  const box = { left: 200, top: 0, right: 400, bottom: 40 }
  const { leader } = layoutLeaderArrow({ x: 40, y: 20 }, box, 36, { pixelScale: 2 })
  expect(leader[1].x).toBeCloseTo(200 - 2 * 11.16)
})

test('a tap means the nearest label, and the upper one of two under it', () => {
  const label = (id: string, left: number) => ({ id, box: { left, top: 0, right: left + 50, bottom: 20 } })
  const labels = [label('a', 0), label('b', 30), label('c', 90)]
  // The point lies in both a and b at distance 0; the later one wins the tie.
  expect(nearestLabel({ x: 40, y: 10 }, labels, 14)?.id).toBe('b')
  expect(nearestLabel({ x: 87, y: 10 }, labels, 14)?.id).toBe('c')
  // The corner of c is hypot(10, 14), about 17.2 pixels away, which is beyond the padding of 14.
  expect(nearestLabel({ x: 150, y: 34 }, labels, 14)).toBeNull()
})

test.each([
  [-10 / 400, true],
  [-10.5 / 400, false],
  [1 + 10 / 400, true],
])('an anchor at %d of the width counts as near: %s', (x, near) => {
  expect(isAnchorNearViewport({ x, y: 0.5 }, { width: 400, height: 800 })).toBe(near)
})

// With a gap of 8 and a font size of 12, above is y - 8 and below is y + 20. An end at 390 is held
// at 400 - 8 - 60 = 332, while one at 420 is past the tolerated 408 and keeps its caption beside
// it.
test.each([
  ['above its end', [100, 100], [50, 50], [108, 92]],
  ['above a line that falls', [100, 100], [200, 150], [108, 92]],
  ['below a line that rises', [100, 100], [200, 50], [108, 120]],
  ['inside the view', [390, 100], [200, 150], [332, 92]],
  ['inside the view, below a line that comes from above', [390, 100], [200, 50], [332, 120]],
  ['below an end at the upper edge', [100, 5], [50, 50], [108, 25]],
  ['outside with its end', [420, 100], [200, 150], [428, 92]],
] as const)('the caption of a leader stands %s', (_, [endX, endY], [tipX, tipY], [x, y]) => {
  const place = captionPlace({ x: endX, y: endY }, { x: tipX, y: tipY }, { width: 60, fontSize: 12 }, 400)
  expect(place).toEqual({ x, y })
})
