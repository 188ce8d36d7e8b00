/*
 * Checks fitCircle on point lists whose circle is known. Arcs in a tilted plane must give back
 * their radius, span and center; lists that are no clean arc must be refused with the right
 * reason; and points rounded to 32-bit floats must pass once their storage tolerance is given.
 */
import { Matrix4, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { fitCircle } from './circle_fit.ts'
import type { Point3 } from './points.ts'
import { distanceBetween } from './polyline.ts'

/**
 * Turns about a slanted axis, so that the arcs lie in no coordinate plane.
 */
const turned = new Matrix4().makeRotationAxis(new Vector3(3, 1, 2).normalize(), 1.1)

/** Points on an arc around (100, 50, 0) of the turned plane, `steps` apart. */
function arc(radius: number, spanDegrees: number, steps: number): Point3[] {
  // One point more than steps: a full circle ends where it began, up to rounding.
  return Array.from({ length: steps + 1 }, (_, step) => {
    const angle = ((spanDegrees * step) / steps) * (Math.PI / 180)
    const place = new Vector3(100 + radius * Math.cos(angle), 50 + radius * Math.sin(angle), 0)
    return place.applyMatrix4(turned).toArray()
  })
}
const pickedPoint: Point3 = [0, 0, 0]

test.each([
  ['a circle of 32 steps', 937, 360, 32],
  ['a circle of 24 steps, 15° each', 12.5, 360, 24],
  ['a quarter', 0.25, 90, 12],
  ['an arc of 20°', 5000, 20, 6],
  ['an arc of 3°', 20_000, 3, 6],
])('%s', (_, radius, span, steps) => {
  const fit = fitCircle(arc(radius, span, steps), { pickedPoint })
  if (!fit.ok) throw new Error(fit.reason)
  // Compared as a ratio, so that radii from 0.25 to 20,000 are held to the same relative
  // exactness.
  expect(fit.radius / radius).toBeCloseTo(1, 9)
  expect(fit.spanDegrees).toBeCloseTo(span, 6)
  expect(fit.isRough).toBe(span < 15)
  const center = new Vector3(100, 50, 0).applyMatrix4(turned).toArray()
  expect(distanceBetween(fit.center, center) / radius).toBeLessThan(1e-8)
  expect(distanceBetween(fit.edgePoint, fit.center)).toBeCloseTo(radius, 6)
})

const quarter = arc(100, 90, 12)
/** Rises by 0.4 above its chord, with points that are off by 0.002. */
const unevenArc = Array.from({ length: 9 }, (_, step): Point3 => {
  // Nine points 1.25° apart span 10°, and every second one lies 0.002 further out.
  const radius = 100 + 0.002 * (step % 2)
  const angle = (step * Math.PI) / 144
  return [radius * Math.cos(angle), radius * Math.sin(angle), 0]
})
/**
 * Corners and middles of the sides, all in one plane and evenly spaced, but √2 and 1 away from the
 * center.
 */
const square = [0, 1, 2, 3].flatMap((side): Point3[] => {
  const [x, y] = [
    [0, 0],
    [2, 0],
    [2, 2],
    [0, 2],
  ][side]!
  const [nextX, nextY] = [
    [2, 0],
    [2, 2],
    [0, 2],
    [0, 0],
  ][side]!
  return [
    [x!, y!, 0],
    [(x! + nextX!) / 2, (y! + nextY!) / 2, 0],
  ]
})

// Each list breaks one rule. Twenty steps are 18° each, while 15° passes above; one point taken
// out of 32 steps leaves a gap of 22.5°; the reversed quarter runs back over its own points.
test.each([
  ['samples_too_sparse', arc(100, 360, 20)],
  ['samples_too_sparse', arc(100, 360, 32).toSpliced(16, 1)],
  ['insufficient_arc_span', unevenArc],
  ['insufficient_points', arc(100, 20, 4)],
  ['inconsistent_curve_order', [...quarter, ...quarter.toReversed().slice(1, 6)]],
  ['radial_residual_exceeded', square],
  ['degenerate_plane', Array.from({ length: 8 }, (_, x): Point3 => [x, 0, 0])],
  ['non_planar_curve', quarter.map(([x, y, z], step): Point3 => [x, y, z + step])],
])('%s: no circle', (reason, points) => {
  expect(fitCircle(points, { pickedPoint })).toEqual({ ok: false, reason })
})

test.each([100, 6])(
  'a hole with a radius of %d mm counts as round 100 m from the origin, where points are stored less exactly',
  (radius) => {
    const points = arc(radius, 360, 64).map(([x, y, z]) =>
      [x + 1e5, y + 1e5, z].map(Math.fround),
    ) as unknown as Point3[]
    expect(fitCircle(points, { pickedPoint })).toMatchObject({ ok: false })
    // Near 100,000 neighboring 32-bit floats are 2^-7 ≈ 0.008 apart; the tolerance given is about
    // 0.024.
    const fit = fitCircle(points, { pickedPoint, storageTolerance: 2 * 2 ** -23 * 1e5 })
    expect(fit.ok && fit.radius).toBeCloseTo(radius, 2)
  },
)
