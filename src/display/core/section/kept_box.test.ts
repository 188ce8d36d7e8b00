/*
 * Checks which box is left of an object once planes have cut away what lies behind them. Each row
 * of the table gives an object, its planes and the expected bounds, with null for nothing left,
 * and the one test body hands keptBox the object's own world box.
 */
import { Box3, BoxGeometry, BufferGeometry, Line, LineSegments, Mesh, Plane, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { keptBox } from './kept_box.ts'

/**
 * The constant is the negated height, so above(-7) measures z + 7 and keeps z from -7 up.
 */
const above = (height: number) => new Plane(new Vector3(0, 0, 1), -height)
const below = (height: number) => new Plane(new Vector3(0, 0, -1), height)
const lineThrough = (...points: number[][]) =>
  new BufferGeometry().setFromPoints(points.map((point) => new Vector3(...point)))

const cube = () => new Mesh(new BoxGeometry(10, 10, 10))
/** Up at one end, then along the ground. */
const bend = () => new Line(lineThrough([0, 0, 10], [0, 0, 0], [10, 0, 0]))

test.each<[string, Mesh | Line, Plane[], number[] | null]>([
  ['a cube above a plane', cube(), [above(-7)], [-5, -5, -5, 5, 5, 5]],
  ['a cube below it', cube(), [above(7)], null],
  ['a cube that it halves', cube(), [above(0)], [-5, -5, 0, 5, 5, 5]],
  ['a cube in a slab', cube(), [above(-1), below(2)], [-5, -5, -1, 5, 5, 2]],
  [
    'a cube whose edge a slanting plane takes',
    cube(),
    [new Plane(new Vector3(1, 0, 1).normalize(), 0)],
    [-5, -5, -5, 5, 5, 5],
  ],
  ['the upright part of a bent line', bend(), [above(4)], [0, 0, 4, 0, 0, 10]],
  [
    'of separate lines only what is drawn',
    new LineSegments(lineThrough([0, 0, 5], [0, 0, 9], [9, 0, 0], [9, 0, 1])),
    [above(2)],
    [0, 0, 5, 0, 0, 9],
  ],
])('a section leaves %s', (_what, object, planes, expected) => {
  const left = keptBox(object, new Box3().setFromObject(object), planes)
  // An empty box holds infinities, so null stands for it; adding 0 turns a rounded -0 into 0,
  // which toEqual tells apart.
  expect(
    left.isEmpty() ? null : [...left.min, ...left.max].map((value) => Math.round(value * 1e6) / 1e6 + 0),
  ).toEqual(expected)
})
