/*
 * Fills sheets with hundreds of holes, enough that `fillPolygon` divides them first, and checks
 * the result by area instead of by exact triangles. `sheet` yields the flat coordinates and hole
 * starts that both tested functions take, and `areaOf` adds up the triangles that come back. Other
 * cases cover the size of the pieces, a coordinate that can't be used, and holes that touch.
 */
import { expect, test } from 'vitest'
import { dividePolygon } from './divided_polygon.ts'
import { fillPolygon } from './polygon_filling.ts'

type Point = [x: number, y: number]

const square: Point[] = [
  [-3, -3],
  [3, -3],
  [3, 3],
  [-3, 3],
]
const slot = square.map(([x, y]): Point => [x * 1.6, y / 5])
/**
 * Twenty-four corners on a radius of 4, 15 degrees apart.
 */
const circle = Array.from({ length: 24 }, (_, step): Point => {
  const angle = (step * Math.PI) / 12
  return [4 * Math.cos(angle), 4 * Math.sin(angle)]
})

/** A sheet with rows of 30 holes every 10 units, turned and with each second row shifted. */
function sheet(hole: readonly Point[], rows: number, { turn = 0, shift = 0 }) {
  const [width, height] = [310, rows * 10]
  const outline: Point[] = [
    [0, 0],
    [width, 0],
    [width, height],
    [0, height],
  ]
  const rings = [outline]
  for (let row = 0; row < rows; row++) {
    for (let column = 0; column < 30; column++) {
      // Even shifted by 5, the last centre lies at 300.125 and a slot reaches 4.8 farther, to
      // 304.925, so it stays inside the width of 310.
      const [left, bottom] = [column * 10 + 5.125 + (row % 2) * shift, row * 10 + 5]
      rings.push(hole.map(([x, y]) => [x + left, y + bottom]))
    }
  }
  const flat = rings.flat().flatMap(([x, y]) => {
    return [x * Math.cos(turn) - y * Math.sin(turn), x * Math.sin(turn) + y * Math.cos(turn)]
  })
  // Counted in corners, not in coordinates: squares begin at 4, 8, 12 and so on.
  const holes = rings.slice(1).map((_, index) => outline.length + index * hole.length)
  return { flat, holes }
}

function areaOf(flat: readonly number[], triangles: readonly number[]): number {
  let area = 0
  for (let at = 0; at < triangles.length; at += 3) {
    const [a, b, c] = [0, 1, 2].map((corner) => {
      const point = triangles[at + corner]! * 2
      return [flat[point]!, flat[point + 1]!] as Point
    }) as [Point, Point, Point]
    // Without a sign, so triangles that overlap count twice instead of cancelling out.
    area += Math.abs((b[0] - a[0]) * (c[1] - a[1]) - (c[0] - a[0]) * (b[1] - a[1])) / 2
  }
  return area
}

const holes = { square, slot, circle }
const areas = { square: 36, slot: 6 * 1.6 * 1.2, circle: 12 * 16 * Math.sin(Math.PI / 12) }

test.each(
  (['square', 'slot', 'circle'] as const).flatMap((hole) =>
    [{}, { turn: 0.3 }, { shift: 5 }, { turn: 2, shift: 3.3 }].map((layout) => ({ hole, ...layout })),
  ),
)('a perforated sheet is filled between its holes: $hole, turned by $turn, shifted by $shift', (given) => {
  const { flat, holes: starts } = sheet(holes[given.hole], 20, given)
  const triangles = fillPolygon(flat, starts)
  expect(areaOf(flat, triangles) / (310 * 200 - 600 * areas[given.hole])).toBeCloseTo(1, 9)
  // With every corner in use, the walls of the holes meet the sheet everywhere.
  expect(new Set(triangles).size).toBe(flat.length / 2)
  // A polygon with n corners and h holes takes n + 2h - 2 triangles, here with 600 holes.
  expect(triangles.length / 3).toBe(flat.length / 2 + 2 * (600 - 1))
})

test.each([{}, { turn: 0.3 }])('more holes give more pieces, not larger ones (%j)', (layout) => {
  // From 600 holes to 2,400: the largest piece may grow by less than half.
  const largest = [20, 80].map((rows) => {
    const { flat, holes: starts } = sheet(circle, rows, layout)
    return Math.max(...dividePolygon(flat, starts).map((piece) => piece.length))
  })
  expect(largest[1]! / largest[0]!).toBeLessThan(1.5)
})

test.each([Number.NaN, Number.POSITIVE_INFINITY, 1.7e308])('a corner at %f does no harm', (value) => {
  const { flat, holes: starts } = sheet(circle, 10, {})
  // An even index, so this is the x of a corner in the middle of the list. 1.7e308 is finite here
  // but becomes infinite as a 32-bit number.
  flat[flat.length / 2] = value
  expect(fillPolygon(flat, starts)).toBeInstanceOf(Array)
})

test('a row of holes that touch each other is filled around, too', () => {
  const diamond: Point[] = [
    [-5, 0],
    [0, -4],
    [5, 0],
    [0, 4],
  ]
  // Each diamond is 10 wide, as wide as the spacing, so neighbours in a row share a corner point.
  // Each covers 10 × 8 / 2 = 40.
  const { flat, holes: starts } = sheet(diamond, 10, {})
  expect(areaOf(flat, fillPolygon(flat, starts)) / (310 * 100 - 300 * 40)).toBeCloseTo(1, 6)
})
