/*
 * Checks which fields a drag changes and where they are clamped, for strokes, screen texts and
 * markups bound to the model. Each case goes through `drag`, which fixes the pressed point and the
 * origin, so only the markup, the role and the end point vary.
 */
import { expect, test } from 'vitest'
import type { MarkupRecord } from '../../base/markup/markup_record.ts'
import { draggedFields, type MarkupDragRole } from './markup_drag.ts'

const arrow = { type: 'arrow', x1: 0.3, y1: 0.5, x2: 0.1, y2: 0.2 } as const
const screenText = { type: 'text', anchorMode: 'screen', x: 0.9, y: 0.5 } as const
const modelText = {
  type: 'text',
  anchorMode: 'model',
  worldPoint: [0, 0, 0],
  offsetX: 0.1,
  offsetY: 0,
} as const
const modelLeader = { ...modelText, type: 'leader' } as const
const modelDot = { ...modelText, type: 'dot' } as const

function drag(
  pressed: Partial<MarkupRecord>,
  role: MarkupDragRole,
  [toX, toY]: readonly [number, number],
  aspect = 1,
) {
  const record = { id: 'a', color: '', ...pressed } as MarkupRecord
  // The two differ on purpose, so that a mix-up shows: the leader's text dragged to 0.6 gets 0.6 -
  // 0.4 = 0.2 from the origin, not 0.1 from the finger.
  const [from, origin] = [
    { x: 0.5, y: 0.5 },
    { x: 0.4, y: 0.5 },
  ]
  return draggedFields({ pressed: record, role, from, to: { x: toX, y: toY }, origin, aspect })
}

// The arrow is asked to move by -0.5, but its head at x = 0.1 allows only -0.1, so both ends shift
// by that. The model text would reach 0.1 + 0.9 = 1 and is held at 0.85.
test.each([
  ['an arrow stops whole at the edge', arrow, 'move', [0, 0.5], { x1: 0.2, y1: 0.5, x2: 0, y2: 0.2 }],
  ['an arrow turns by its head', arrow, 'end', [0.7, 0.8], { x2: 0.7, y2: 0.8 }],
  ['a text stays in the view', screenText, 'move', [0.8, 0.5], { x: 1, y: 0.5 }],
  ['a text keeps near its point of the model', modelText, 'move', [1.4, 0.5], { offsetX: 0.85, offsetY: 0 }],
  ['the text of a leader follows the finger', modelLeader, 'end', [0.6, 0.5], { offsetX: 0.2, offsetY: 0 }],
  ['the tip of a leader stays on the model', modelLeader, 'start', [0.9, 0.9], {}],
  ['a dot stays on the model', modelDot, 'move', [0.9, 0.9], {}],
] as const)('%s', (_, pressed, role, to, expected) => {
  const changed = drag(pressed, role, to)
  // Comparing the names also catches fields that should not be returned, which matters where
  // nothing may change.
  expect(Object.keys(changed)).toEqual(Object.keys(expected))
  for (const [name, value] of Object.entries(expected))
    expect(changed[name as keyof MarkupRecord]).toBeCloseTo(value)
})

test.each([
  [[0.4, 0.1], 0],
  [[0.8, 0.5], 90],
  [[0.4, 0.9], 180],
  [[0.2, 0.5], 270],
  // A view of half the height makes the same fractions a flatter line.
  [[0.6, 0.3], 45 + 18.43],
] as const)('a handle at %j turns the text by %d degrees', (to, degrees) => {
  // Only the last row gets the wide view: 0.2 across counts as 0.4 against 0.2 up, which is 26.57
  // degrees above level, so 63.43 from upright.
  const aspect = degrees > 45 && degrees < 90 ? 2 : 1
  expect(drag(screenText, 'rotate', to, aspect).rotation).toBeCloseTo(degrees, 1)
})
