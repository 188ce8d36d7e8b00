/*
 * Checks that halves rounded down leave the odd pixel of 101 by 51 to the right column and lower
 * row.
 */
import { expect, test } from 'vitest'
import { layoutQuadViews } from './quad_layout.ts'

test('four cells cover every pixel of an odd size once', () => {
  const cells = layoutQuadViews(101, 51)
  expect(cells.map(({ view, x, y, width, height }) => [view, x, y, width, height])).toEqual([
    ['top', 0, 0, 50, 25],
    ['iso', 50, 0, 51, 25],
    ['front', 0, 25, 50, 26],
    ['right', 50, 25, 51, 26],
  ])
})
