/*
 * Moves a pivot and checks where a point of its frame ends up. The drags of the table go through
 * dragPoint, which builds a grip, asks draggedPivot for the new matrix and applies it to the
 * point. The last two tests call the functions directly: for a drag that has no answer, and for
 * typed turns.
 */
import { Euler, Matrix4, Quaternion, Ray, Vector3 } from 'three'
import { expect, test } from 'vitest'
import type { GizmoHandle } from './gizmo_layout.ts'
import { draggedPivot, movedPivot } from './gizmo_motion.ts'

/** Stands at (10, 0, 0); `degrees`: turned about Z. */
function pivotAt(degrees = 0) {
  const rotation = new Quaternion().setFromEuler(new Euler(0, 0, (degrees * Math.PI) / 180))
  return new Matrix4().compose(new Vector3(10, 0, 0), rotation, new Vector3(1, 1, 1))
}

/** Looks down onto a place of the ground, along Z or from a corner. */
const above = (x: number, y: number) => new Ray(new Vector3(x, y, 100), new Vector3(0, 0, -1))
/**
 * Starts 100 back and 100 up and falls at 45°, so it too meets the ground at (x, y).
 */
const slanted = (x: number, y: number) =>
  new Ray(new Vector3(x, y - 100, 100), new Vector3(0, 1, -1).normalize())

interface Drag {
  handle: GizmoHandle
  from: Ray
  to: Ray
  /**
   * Any value but 0 also makes the grip local, so the handle's axis turns with the pivot.
   */
  degrees?: number
  inQuarters?: boolean
  upperRightPx?: number
}

/** Where a point, given in the pivot's frame, stands after the drag. */
function dragPoint(point: [number, number, number], drag: Drag) {
  const { handle, from, to, degrees = 0, inQuarters = false, upperRightPx = 0 } = drag
  const startPivot = pivotAt(degrees)
  const grip = {
    handle,
    startPivot,
    isLocal: degrees !== 0,
    ray: from,
    place: { x: 0, y: 0 },
    gizmoUnit: 10,
    scaleBoxDistance: 4,
  }
  // Screen y grows downwards, so up is negative. draggedPivot adds the two shares and divides by
  // √2, which gives upperRightPx back.
  const side = upperRightPx / Math.SQRT2
  const moved = draggedPivot(grip, to, { x: side, y: -side }, inQuarters)!
  // Rounding can leave -0, which toEqual tells from 0; adding 0 removes the sign.
  return new Vector3(...point)
    .applyMatrix4(moved)
    .toArray()
    .map((value) => Number(value.toFixed(6)) + 0)
}

const move = { mode: 'translate', axis: 'X' } as const
const turn = { mode: 'rotate', axis: 'Z' } as const
const stretch = { mode: 'scale', axis: 'X' } as const

// The scale box stands 4 from the pivot on the negative side: from x = 6 to 2 it goes 4 outward, a
// factor of 1 + 4 / 4 = 2. Pushed to 30 it would be 1 - 24 / 4 = -5 and is held at 0.01. The turn
// to (15, 4) is about 39°, less than half a quarter, and rounds to none.
test.each<[string, Drag, [number, number, number], number[]]>([
  [
    'an arrow follows the finger along its axis only',
    { handle: move, from: above(15, 0), to: above(18, 7) },
    [0, 0, 0],
    [13, 0, 0],
  ],
  [
    'so it does in a slanted view',
    { handle: move, from: slanted(15, 0), to: slanted(18, 0) },
    [0, 0, 0],
    [13, 0, 0],
  ],
  [
    'an arrow of a turned object',
    { handle: move, from: above(10, 5), to: above(10, 9), degrees: 90 },
    [0, 0, 0],
    [10, 4, 0],
  ],
  [
    'a square follows it in its plane',
    { handle: { mode: 'translate', axis: 'XY' }, from: above(12, 2), to: above(9, 6) },
    [0, 0, 0],
    [7, 4, 0],
  ],
  [
    'an arc turns by the angle that the finger went',
    { handle: turn, from: above(15, 0), to: above(10, 5) },
    [1, 0, 0],
    [10, 1, 0],
  ],
  [
    'in quarters, it waits for the next one',
    { handle: turn, from: above(15, 0), to: above(15, 4), inQuarters: true },
    [1, 0, 0],
    [11, 0, 0],
  ],
  [
    'a scale handle stands on the other side, outward is larger',
    { handle: stretch, from: above(6, 0), to: above(2, 0) },
    [1, 1, 0],
    [12, 1, 0],
  ],
  [
    'pushed through the middle it stays small and never mirrors',
    { handle: stretch, from: above(6, 0), to: above(30, 0) },
    [1, 0, 0],
    [10.01, 0, 0],
  ],
  [
    'the middle one grows to the upper right',
    { handle: { mode: 'scale', axis: 'XYZ' }, from: above(10, 0), to: above(10, 0), upperRightPx: 120 },
    [1, 1, 1],
    [12, 2, 2],
  ],
])('%s', (_, drag, point, place) => {
  expect(dragPoint(point, drag)).toEqual(place)
})

test('an arc seen from its edge turns as its near side is pushed', () => {
  // The eye looks along Y, so what is near has a negative Y and goes right when it turns about Z.
  const along = (x: number) => new Ray(new Vector3(x, -100, 0), new Vector3(0, 1, 0))
  // The arc's radius is 0.45 · 10 = 4.5 units, so a push by 4.5 · π / 2 is a quarter turn.
  const [x, y] = dragPoint([0, -1, 0], { handle: turn, from: along(10), to: along(10 + 4.5 * (Math.PI / 2)) })
  expect([x, y]).toEqual([11, 0])
})

test('no place for an axis that the finger has left behind', () => {
  const grip = {
    handle: move,
    startPivot: pivotAt(),
    isLocal: false,
    ray: above(15, 0),
    place: { x: 0, y: 0 },
    gizmoUnit: 10,
    scaleBoxDistance: 4,
  }
  // Looks up from above the axis: the nearest place on it lies behind the eye, where placeOnAxis
  // gives null.
  const away = new Ray(new Vector3(10, 0, 100), new Vector3(0, 0, 1))
  expect(draggedPivot(grip, away, grip.place, false)).toBeNull()
})

test('a typed turn about the world goes about the world, a local one about the object', () => {
  // The tilt takes the object's Z to the world's -Y and leaves the tip on X. A quarter turn about
  // the world's Z brings the tip to Y, one about -Y brings it to Z.
  const tilted = new Matrix4().makeRotationX(Math.PI / 2)
  const about = { mode: 'rotate', axis: 'Z' } as const
  const tip = (isLocal: boolean) =>
    new Vector3(1, 0, 0)
      .applyMatrix4(movedPivot(tilted, about, Math.PI / 2, isLocal))
      .toArray()
      .map((value) => Math.round(value) + 0)
  expect([tip(false), tip(true)]).toEqual([
    [0, 1, 0],
    [0, 0, 1],
  ])
})
