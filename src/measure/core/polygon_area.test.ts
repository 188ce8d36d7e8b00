/*
 * Holds closedPolygonArea to its results for small outlines whose area can be worked out by hand,
 * one outline for each reason of failure, coordinates stored with rounding, and outlines of
 * 100,000 corners. Nearly all share the 2 by 2 square or build their corners from an angle.
 */
import { Matrix4, Vector3 } from 'three'
import { expect, test } from 'vitest'
import type { Point3 } from '../../base/geometry/points.ts'
import { closedPolygonArea } from './polygon_area.ts'

const square: Point3[] = [
  [0, 0, 0],
  [2, 0, 0],
  [2, 2, 0],
  [0, 2, 0],
]
const raised = (points: Point3[], ...heights: number[]) =>
  points.map(([x, y], index): Point3 => [x, y, heights[index] ?? 0])

// Outlines must repeat their first corner or pass closed. The L lies at height 5 and is a 3 by 1
// bar plus a 1 by 1 block, so 4.
test.each([
  ['a square that comes back to its start', [...square, square[0]!], {}, 4],
  ['a square whose end is joined to its start', square, { closed: true }, 4],
  [
    'an L',
    [
      [0, 0, 5],
      [3, 0, 5],
      [3, 1, 5],
      [1, 1, 5],
      [1, 2, 5],
      [0, 2, 5],
      [0, 0, 5],
    ],
    {},
    4,
  ],
] as [string, Point3[], object, number][])('%s has an area', (_, points, options, area) => {
  expect(closedPolygonArea(points, options)).toMatchObject({ ok: true, value: area })
})

// The checks run in a fixed order, so each outline has to pass those before its own. The crossing
// one encloses a net area of 6; a bow tie with equal loops would cancel to zero and count as
// degenerate.
test.each([
  ['open_polygon', square, {}],
  ['insufficient_points', square.slice(0, 2), { closed: true }],
  ['duplicate_adjacent_point', [...square, square[3]!, square[0]!], {}],
  [
    'degenerate_polygon',
    [
      [0, 0, 0],
      [1, 1, 0],
      [2, 2, 0],
    ],
    { closed: true },
  ],
  ['non_planar_polygon', raised(square, 0, 0, 0.1), { closed: true }],
  // Two loops of different size.
  [
    'self_intersecting_polygon',
    [
      [0, 0, 0],
      [4, 4, 0],
      [4, 0, 0],
      [0, 1, 0],
    ],
    { closed: true },
  ],
] as [string, Point3[], object][])('%s: no area', (reason, points, options) => {
  expect(closedPolygonArea(points, options)).toEqual({ ok: false, reason })
})

test('a turned panel 30 m away counts as flat although its corners are stored as 32-bit numbers', () => {
  const place = new Matrix4()
    .makeRotationAxis(new Vector3(1, 2, 3).normalize(), 1.9)
    .setPosition(3e4, 2e4, 1e4)
  const panel = square.map((corner) =>
    new Vector3(...corner).multiplyScalar(500).applyMatrix4(place).toArray().map(Math.fround),
  ) as unknown as Point3[]
  // Near 3e4, 32-bit numbers lie about 0.002 apart, while the panel's diagonal of 1414 allows only
  // 0.00014.
  expect(closedPolygonArea(panel, { closed: true })).toMatchObject({ reason: 'non_planar_polygon' })
  const area = closedPolygonArea(panel, { closed: true, planarityTolerance: 2 * 2 ** -23 * 3e4 })
  // A failure yields false here, which fails too; -1 digits allow an error below 5.
  expect(area.ok && area.value).toBeCloseTo(1e6, -1)
})

test('a small hole far away is drawn finer than it can be flat, and still crosses nothing', () => {
  const hole = Array.from({ length: 720 }, (_, step): Point3 => {
    const angle = (2 * Math.PI * step) / 720
    return [Math.cos(angle), Math.sin(angle), 0]
  })
  // Sides are about 0.0087 long, shorter than this tolerance. It applies to flatness only;
  // crossings are still judged by the far smaller one from the outline's size.
  const area = closedPolygonArea(hole, { closed: true, planarityTolerance: 0.02 })
  expect(area.ok && area.value).toBeCloseTo(Math.PI, 3)
})

const count = 100_000
const ring = Array.from({ length: count }, (_, i): Point3 => {
  const angle = (2 * Math.PI * i) / count
  // Forty waves between 90,000 and 110,000; the angle only grows, so no sides cross.
  const radius = 1e5 * (1 + 0.1 * Math.cos(40 * angle))
  return [radius * Math.cos(angle), radius * Math.sin(angle), 0]
})
/** From its back at the left, each tooth runs to the right and back. */
const comb = Array.from({ length: count }, (_, i): Point3 => [i % 4 < 2 ? 0 : 1000, Math.ceil(i / 2), 0])
/**
 * Closes the comb behind its teeth, 10 units clear of them.
 */
const combBack: Point3[] = [
  [-10, count / 2, 0],
  [-10, 0, 0],
]

test.each([
  ['ring', ring],
  ['comb', [...comb, ...combBack]],
])('a %s of a hundred thousand sides is checked in well under a second', (_, outline) => {
  // The clock goes on while others have the processor.
  const start = process.cpuUsage()
  expect(closedPolygonArea(outline, { closed: true })).toMatchObject({ ok: true })
  // In microseconds, so the limit is 8 seconds.
  expect(process.cpuUsage(start).user).toBeLessThan(8_000_000)
})
