/*
 * Checks that an arrow goes on pointing at the same place when the view gets another width by
 * height, and that the way back gives the first places again.
 */
import { expect, test } from 'vitest'
import { fitToShape, moveWithView, unfitFromShape } from './markup_shape.ts'

test.each([
  ['on its side', 0.5, 2, [0.45, 0.6]],
  ['upright again', 2, 0.5, [0.3, 0.525]],
  ['as it was', 0.5, 0.5, [0.3, 0.6]],
  ['of which nobody knows how it was held', 0, 2, [0.3, 0.6]],
])('an arrow keeps its panel on a phone %s', (_, savedAspect, aspect, [x1, y1]) => {
  const arrow = { id: 'a', type: 'arrow', color: '#ff0000', x1: 0.3, y1: 0.6 } as const
  const fitted = fitToShape(arrow, savedAspect, aspect)
  expect(fitted).toEqual({ ...arrow, x1: expect.closeTo(x1!), y1: expect.closeTo(y1!) })
  const back = { ...arrow, x1: expect.closeTo(0.3), y1: expect.closeTo(0.6) }
  expect(unfitFromShape(fitted, savedAspect, aspect)).toEqual(back)
})

test('an arrow keeps its panel while a keyboard takes half the height', () => {
  const arrow = { id: 'a', type: 'arrow', color: '#ff0000', x1: 0.3, y1: 0.6 } as const
  const moved = moveWithView(arrow, 0.5, 1)
  expect(moved).toEqual({ ...arrow, x1: 0.3, y1: expect.closeTo(0.7) })
  expect(moveWithView(moved, 1, 0.5)).toEqual({ ...arrow, y1: expect.closeTo(0.6) })
})
