/*
 * Turns labels with `turnToReader` for readers on both sides of the drawing plane, with and
 * without a mirroring owner, and checks in world directions how the text ends up. A second test
 * checks the directions that `labelBasis` gives a text before any turn.
 */
import { Matrix4, Quaternion, Vector3 } from 'three'
import { expect, test } from 'vitest'
import type { AnnotationRecord } from '../../base/model/decoded_objects.ts'
import { labelBasis, turnToReader } from './dimension_reading.ts'

const front = { x: new Vector3(1, 0, 0), y: new Vector3(0, 1, 0), z: new Vector3(0, 0, 1), perspective: true }
/**
 * Half a turn about y: x and z both change sign, so the camera's axes stay right-handed.
 */
const behind = { ...front, x: new Vector3(-1, 0, 0), z: new Vector3(0, 0, -1) }
const mirror = new Matrix4().makeScale(-1, 1, 1)

test.each([
  ['from the front', front, new Matrix4()],
  ['from behind', behind, new Matrix4()],
  ['in a mirrored block', front, mirror],
  ['in a mirrored block from behind', behind, mirror],
])('dimensions drawn in any direction are read upright and not mirrored %s', (_, view, owner) => {
  for (let degrees = 0; degrees < 360; degrees += 15) {
    const along = new Matrix4().makeRotationZ((degrees * Math.PI) / 180)
    const basis = { x: new Vector3(), y: new Vector3(), z: new Vector3() }
    along.extractBasis(basis.x, basis.y, basis.z)
    const rotation = new Quaternion()
    const side = turnToReader(rotation, basis, owner, view)

    const shown = new Matrix4().makeRotationFromQuaternion(rotation).premultiply(owner)
    const [letters, up] = [new Vector3(), new Vector3()]
    shown.extractBasis(letters, up, new Vector3())
    // At 90 degrees `up` lies level, and rounding may leave it just below zero.
    expect(up.dot(view.y)).toBeGreaterThan(-1e-9)
    // Upright texts run upwards, as on paper.
    expect(letters.dot(view.x) + 1e-6 * letters.dot(view.y)).toBeGreaterThan(0)
    // `cross` overwrites `letters`, so this must follow the check that reads them.
    expect(letters.cross(up).dot(view.z)).toBeCloseTo(1)
    expect(side * basis.y.transformDirection(owner).dot(up)).toBeCloseTo(1)
  }
})

test('the text of an angle runs along its arc', () => {
  const plane = { origin: [1, 1, 0], xAxis: [0, 1, 0], yAxis: [-1, 0, 0], zAxis: [0, 0, 1] }
  // From origin to text is (0, 5, 0); crossed with z that gives (5, 0, 0), hence x.x of 1 below.
  const angle = { kind: 'DimAngular', plane, textPoint: [1, 6, 0] } as AnnotationRecord
  expect(labelBasis(angle)!.x.x).toBe(1)
  // Bases are kept by record, so a changed kind needs a new object.
  expect(labelBasis({ ...angle, kind: 'DimLinear' })!.x.y).toBe(1)
  expect(labelBasis({ ...angle, plane: null })).toBeNull()
})
