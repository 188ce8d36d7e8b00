/*
 * Covers the turntable's three parts: the step about an axis, the limits on speed, and the box
 * that is framed before turning.
 */
import { Box3, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { boxToTurn, clampAutoOrbitSpeed, rotateAboutAxis } from './turntable_turn.ts'

const target = new Vector3(10, 10, 0)
const camera = new Vector3(11, 10, 5)
const up = new Vector3(0, 0, 1)

// The camera stands 1 unit beside the axis and turns 60 * 0.1 = 6 degrees, so y drops by sin 6°
// while the height stays. The opposite turn must lead back.
test('clockwise is as seen from above', () => {
  const turned = rotateAboutAxis(camera, target, up, 0.1, 60, 'clockwise')
  expect(turned.y).toBeCloseTo(10 - Math.sin((6 * Math.PI) / 180))
  expect(turned.z).toBe(5)
  expect(rotateAboutAxis(turned, target, up, 0.1, 60, 'counterclockwise').distanceTo(camera)).toBeLessThan(
    1e-12,
  )
})

test('a stall turns no farther than a tenth of a second, a clock that runs backwards not at all', () => {
  // Flattened first, because the camera's height of 5 would otherwise count in the angle from its
  // starting direction, +X.
  const angle = (seconds: number) =>
    rotateAboutAxis(camera, target, up, seconds, 25, 'clockwise')
      .sub(target)
      .setZ(0)
      .angleTo(up.clone().set(1, 0, 0))
  expect((angle(2) * 180) / Math.PI).toBeCloseTo(2.5)
  expect(angle(-1)).toBe(0)
})

test.each([
  [0, 1],
  [100, 60],
  [Number.NaN, 25],
])('a speed of %d becomes %d', (given, speed) => {
  expect(clampAutoOrbitSpeed(given)).toBe(speed)
})

// Half sizes 40 and 30 give a radius of 50, so the front shows 100. Seen from a corner, a square
// of side 70.7 also looks 100 wide.
test('what is framed for turning looks as wide as the model will from its widest side', () => {
  const wall = new Box3(new Vector3(0, 0, 0), new Vector3(80, 60, 30))
  const fromFront = boxToTurn(wall, up, new Vector3(0, -1, 0.5)).getSize(new Vector3())
  expect([fromFront.x, fromFront.z]).toEqual([100, 30])
  const fromCorner = boxToTurn(wall, up, new Vector3(1, -1, 0)).getSize(new Vector3())
  expect(fromCorner.x * Math.SQRT2).toBeCloseTo(100)
})
