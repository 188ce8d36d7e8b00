/*
 * Checks that the free band stays within a page 800 pixels high.
 */
import { expect, test } from 'vitest'
import { visualViewportBand } from './visible_band.ts'

// The offset 900 is cut to 800 - 500 = 300, which leaves 0 below the band.
test.each([
  [
    'the keyboard covers the lower half',
    { visualHeight: 400, visualOffsetTop: 0 },
    { top: 0, height: 400, bottom: 400 },
  ],
  [
    'an offset beyond the page',
    { visualHeight: 500, visualOffsetTop: 900 },
    { top: 300, height: 500, bottom: 0 },
  ],
  ['a web view that does not tell', {}, { top: 0, height: 800, bottom: 0 }],
])('%s', (_case, visual, band) => {
  expect(visualViewportBand({ layoutHeight: 800, ...visual })).toEqual(band)
})
