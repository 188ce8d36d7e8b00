/*
 * Presses on three handles laid out as plain screen points and compares the handle that comes
 * back, or null, for different kinds of pointer.
 */
import { expect, test } from 'vitest'
import { type GripOnScreen, pickHandle } from './gizmo_layout.ts'

const arrow = { mode: 'translate', axis: 'X' } as const
const arc = { mode: 'rotate', axis: 'Z' } as const
const box = { mode: 'scale', axis: 'Y' } as const
const grips: GripOnScreen[] = [
  {
    handle: arc,
    points: [
      { x: 0, y: 100 },
      { x: 0, y: 200 },
    ],
  },
  {
    handle: arrow,
    points: [
      { x: 100, y: 0 },
      { x: 150, y: 0 },
    ],
  },
  { handle: box, points: [{ x: 5, y: 150 }] },
]

// At (1, 152) the arc is 1 px away and the box about 4.5. Both count as 10, so the mode decides,
// though the arc stands first in the list.
test.each([
  ['on the arrow', { x: 120, y: 3 }, 'touch', arrow],
  ['a thick finger beside it', { x: 120, y: 24 }, 'touch', arrow],
  ['a mouse as far beside it', { x: 120, y: 24 }, 'mouse', null],
  ['where arc and box lie on each other: the box', { x: 1, y: 152 }, 'touch', box],
  ['further along the arc', { x: 0, y: 105 }, 'touch', arc],
  ['between them all', { x: 60, y: 60 }, 'touch', null],
] as const)('%s', (_, press, pointerType, handle) => {
  expect(pickHandle(grips, press, pointerType)).toEqual(handle)
})
