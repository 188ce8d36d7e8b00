/*
 * Checks the insets with bars, without them, and in a viewport too low to hold them.
 */
import { expect, test } from 'vitest'
import { computeQuadOverlayInsets } from './quad_overlay_insets.ts'

const bar = (top: number, bottom: number) => ({ top, bottom, width: 400, height: bottom - top })

// Top is 52 + 4 = 56 and bottom 800 - 740 + 4 = 64. At 10 pixels high, top stops at 9 and bottom
// gets 0.
test.each([
  ['between the bars', bar(0, 800), 52, bar(740, 800), { top: 56, bottom: 64 }],
  ['without bars', bar(0, 800), null, null, { top: 4, bottom: 4 }],
  ['in a strip of 10 pixels', bar(0, 10), 52, null, { top: 9, bottom: 0 }],
])('the four views lie %s', (_where, viewport, barsBottom, toolbar, expected) => {
  const insets = computeQuadOverlayInsets({
    viewport,
    barsBottom,
    toolbar,
    gap: 4,
    leftGap: 4,
    rightGap: 30.5,
  })
  expect(insets).toEqual({ ...expected, left: 4, right: 31 })
})
