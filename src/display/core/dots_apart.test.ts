/*
 * Checks the sizes that `keepDotsApart` gives to equally deep dots in one row, where only their
 * distance along x counts.
 */
import { expect, test } from 'vitest'
import { type DotPlace, keepDotsApart } from './dots_apart.ts'

const dot = (x: number, more: Partial<DotPlace> = {}): DotPlace => ({
  ...{ x, y: 0, depth: 1, comesFirst: false, wasShown: false, width: 40, height: 20, smallest: 0.3 },
  ...{ isInView: true, ...more },
})

test('only dots that would cover each other are smaller', () => {
  const [one, other, apart] = [dot(0), dot(20), dot(200)]
  // The first two touch at 2 * 20 / (40 + 40) = 0.5, above the smallest 0.3, so both stay.
  const { shown, shares } = keepDotsApart([one, other, apart])
  expect(shown.size).toBe(3)
  expect([one, other, apart].map((each) => shares.get(each))).toEqual([0.5, 0.5, 1])
})

test('a dot around the view gives way to one that is in it', () => {
  // The share is 60 / 80 = 0.75, taken only by the dot outside the view.
  const [inView, around] = [dot(0), dot(30, { isInView: false })]
  const { shares } = keepDotsApart([inView, around])
  expect([shares.get(inView), shares.get(around)]).toEqual([1, 0.75])
})
