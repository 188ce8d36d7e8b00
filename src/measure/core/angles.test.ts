/*
 * Checks the angle between three points and between two faces, from the reading of the number to
 * the sampling of a clicked triangle. Besides the degrees, the tests look at the drawn paths and
 * the label's place, which must stay finite where directions or planes are parallel.
 */
import { BoxGeometry, type Intersection, Mesh, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { formatAngle } from '../../base/geometry/formats.ts'
import type { Point3 } from '../../base/geometry/points.ts'
import { distanceBetween } from '../../base/geometry/polyline.ts'
import { measureFaceAngle, sampleMeshFace } from './face_angle.ts'
import { measureThreePointAngle } from './three_point_angle.ts'

// One decimal, without a trailing zero and without a minus before 0.
test.each([
  [89.96, '90°'],
  [45.25, '45.3°'],
  [-0.01, '0°'],
])('%d° reads %s', (degrees, text) => {
  expect(formatAngle(degrees)).toBe(text)
})

test('three points: the arc lies between the legs and carries the label in its middle', () => {
  const angle = measureThreePointAngle([
    [10, 0, 0],
    [0, 0, 0],
    [0, 4, 0],
  ])!
  expect(angle.degrees).toBeCloseTo(90, 10)
  // 13 points are 12 steps, so the seventh is the middle. It lies 1.28 from the corner at 45°,
  // about 0.905 along both axes.
  expect(angle.paths[2]).toHaveLength(13)
  const middle = 1.28 * Math.SQRT1_2
  expect(distanceBetween(angle.labelAnchor, [middle, middle, 0])).toBeLessThan(1e-12)
})

// Opposite legs have a cross product of zero and so span no plane, yet the arc still needs a
// direction to bulge in.
test('three points: half a turn is an angle, a leg without length is none', () => {
  const straight = measureThreePointAngle([
    [1, 0, 0],
    [0, 0, 0],
    [-1, 0, 0],
  ])!
  expect(straight.degrees).toBeCloseTo(180, 10)
  expect(straight.paths[2]!.flat().every(Number.isFinite)).toBe(true)
  expect(
    measureThreePointAngle([
      [1, 0, 0],
      [1, 0, 0],
      [2, 0, 0],
    ]),
  ).toBeNull()
})

const face = (point: Point3, normal: Point3) => ({
  point,
  normal: new Vector3(...normal).normalize().toArray(),
})
const floor = face([3, 0, 0], [0, 0, 1])

// The two slopes have the same normal, 45° from the floor's. Only the picked points tell them
// apart: seen from the shared edge at x = 0, one goes down and away from the floor's point, the
// other up above it.
test.each([
  ['a wall that stands on the floor', face([0, 5, 2], [1, 0, 0]), 90],
  ['the same wall looked at from behind', face([0, 5, 2], [-1, 0, 0]), 90],
  ['a slope that falls away from the edge', face([-1, 0, -1], [-1, 0, 1]), 135],
  ['a slope that rises over the floor', face([1, 0, 1], [-1, 0, 1]), 45],
  ['the same plane', face([0, 4, 0], [0, 0, 1]), 0],
  ['a plane that rounding has tilted', face([0, 4, 0], [1e-5, 0, 1]), 5.73e-4],
  ['a ceiling', face([3, 0, 2.5], [0, 0, -1]), 0],
  ['a wall far away from the edge that it would share', face([3.001, 0, 50], [1, 0, 0.5]), 63.4349],
])('between the floor and %s', (_, other, degrees) => {
  const angle = measureFaceAngle([floor, other])
  expect(angle.degrees).toBeCloseTo(degrees, 4)
  expect([...angle.paths.flat(2), ...angle.labelAnchor].every(Number.isFinite)).toBe(true)
})

test('the face of a mirrored object is sampled where it stands', () => {
  const box = new Mesh(new BoxGeometry(2, 2, 2))
  box.scale.x = -1
  box.position.x = 10
  // Nothing renders here, so the world matrix has to be brought up to date by hand.
  box.updateMatrixWorld()
  const [a, b, c] = [0, 1, 2].map((corner) => box.geometry.index!.getX(corner))
  // The box's first triangle lies on its side at x = 1; mirrored and moved by 10 it stands at x =
  // 9.
  const hit = { object: box, face: { a, b, c }, point: new Vector3(9, 0, 0) } as unknown as Intersection
  const sample = sampleMeshFace(hit)
  expect(sample).toMatchObject({ ok: true, worldPoint: [9, 0, 0] })
  expect(sample.ok && Math.abs(sample.worldNormal[0])).toBeCloseTo(1)
  // Three equal corners span no triangle, so there is no normal to be had.
  expect(
    sampleMeshFace({ ...hit, face: { a: a!, b: a!, c: a!, normal: new Vector3(), materialIndex: 0 } }).ok,
  ).toBe(false)
})
