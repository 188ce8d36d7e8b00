/*
 * Checks the triangles built from outlines, curves, axes and corners by their counts, their areas
 * and the side they face. The shapes are small enough to work the expected numbers out by hand.
 * Input that spans no surface has to give null.
 */
import { Triangle, Vector3 } from 'three'
import { expect, test } from 'vitest'
import {
  coneSurface,
  cornerSurface,
  extrudedSurface,
  loftSurface,
  outlineSurface,
  revolvedSurface,
  type SurfaceShape,
  sweptSurface,
  withFrontTowards,
} from './surface_shapes.ts'

const at = (x: number, y: number, z = 0) => new Vector3(x, y, z)
const line = (count: number, place: (step: number) => Vector3) =>
  Array.from({ length: count }, (_, step) => place(step))

/**
 * Areas add up without a sign, so triangles that overlap or cover a bay make the sum too large.
 */
function area(shape: SurfaceShape | null): number {
  let sum = 0
  const { vertices, triangles } = shape!
  for (let i = 0; i < triangles.length; i += 3) {
    const corner = (index: number) => vertices[triangles[i + index]!]!
    sum += new Triangle(corner(0), corner(1), corner(2)).getArea()
  }
  return sum
}

test('an outline is filled, and its bays are left out', () => {
  const square = [at(0, 0), at(4, 0), at(4, 4), at(0, 4), at(0, 0)]
  const filled = outlineSurface(square)!
  expect([filled.vertices.length, filled.triangles.length / 3, area(filled)]).toEqual([5, 4, 16])
  // An L at height 7: a strip of 9 by 1 and one of 1 by 8 make 17.
  const angle = [at(0, 0, 7), at(9, 0, 7), at(9, 1, 7), at(1, 1, 7), at(1, 9, 7), at(0, 9, 7), at(0, 0, 7)]
  expect(area(outlineSurface(angle))).toBeCloseTo(17, 6)
  expect(outlineSurface([at(0, 0), at(1, 0), at(0, 0)])).toBeNull()
})

test('who makes a surface sees its front, and a closed wall has it outside', () => {
  const room = [at(0, 0), at(2, 0), at(2, 3), at(0, 3), at(0, 0)]
  const places = { above: at(1, 1, 9), below: at(1, 1, -9), beside: at(9, 1, 1) }
  const frontsSeen = (shape: SurfaceShape, eye: Vector3) => {
    const corners = shape.triangles.map((index) => shape.vertices[index]!)
    const isSeen = (_: unknown, face: number) => {
      const [a, b, c] = corners.slice(3 * face, 3 * face + 3)
      // The direction has to run from the eye to the triangle, hence the negation.
      return new Triangle(a, b, c).isFrontFacing(eye.clone().sub(a!).negate())
    }
    return Array.from({ length: corners.length / 3 }, isSeen)
  }
  // Both ways round are tried, as the order of the corners must not decide which side is the
  // front.
  for (const outline of [room, [...room].reverse()]) {
    const floor = outlineSurface(outline)!
    for (const eye of [places.above, places.below])
      expect(frontsSeen(withFrontTowards(eye, floor), eye)).toEqual([true, true, true, true])
    const walls = withFrontTowards(places.beside, extrudedSurface(outline, at(0, 0, 2))!)
    // From x = 9 only the wall at x = 2 shows its outside, and that is two triangles.
    expect(frontsSeen(walls, places.beside).filter(Boolean)).toHaveLength(2)
    expect(frontsSeen(walls, at(1, 1, 1))).not.toContain(true)
  }
})

test('surfaces between curves', () => {
  const short = line(5, (x) => at(x, 0))
  const long = line(40, (x) => at((x * 4) / 39, 3))
  const loft = loftSurface([short, long])!
  // Both curves count with the 40 points of the longer list: 2 * 40 vertices, and two triangles in
  // each of 39 gaps.
  expect([loft.vertices.length, loft.triangles.length / 3]).toEqual([80, 78])
  expect(area(loft)).toBeCloseTo(12, 6)
  expect(loftSurface([short, [at(1, 1), at(1, 1)]])).toBeNull()

  expect(area(extrudedSurface(short, at(0, 0, 2)))).toBeCloseTo(8, 6)
  expect(extrudedSurface(short, at(0, 0))).toBeNull()
  const room = [at(0, 0), at(2, 0), at(2, 3), at(0, 3), at(0, 0)]
  // The walls are 2 + 3 + 2 + 3 = 10 long and 2.5 high.
  expect(area(extrudedSurface(room, at(0, 0, 2.5)))).toBe(25)
  // The path starts away from the curve; only its way of 5 counts, so the area is 4 * 5.
  expect(area(sweptSurface(short, [at(9, 9), at(9, 9, 5)]))).toBeCloseTo(20, 6)
})

test('surfaces around a point and an axis', () => {
  const square = [at(0, 0), at(2, 0), at(2, 2), at(0, 2), at(0, 0)]
  expect(coneSurface(square, at(1, 1, 3))!.triangles).toHaveLength(12)
  // An open curve gets no triangle from its end back to its start; index 3 is the tip.
  expect(coneSurface(square.slice(0, 3), at(1, 1, 3))!.triangles).toEqual([0, 1, 3, 1, 2, 3])

  const pole = line(10, (z) => at(2, 0, z))
  const tube = revolvedSurface(pole, at(0, 0), at(0, 0, 1))!
  // 10 points in 32 positions give 320 vertices, and 9 * 32 fields of two triangles give 576.
  expect([tube.vertices.length, tube.triangles.length / 3]).toEqual([320, 576])
  // The tube has 32 flat sides, each a chord of the circle of radius 2 wide and 9 high, so its
  // area is slightly below that of a true cylinder.
  expect(area(tube)).toBeCloseTo(32 * 2 * 2 * Math.sin(Math.PI / 32) * 9, 4)
  // Two equal points give the axis no direction.
  expect(revolvedSurface(pole, at(0, 0), at(0, 0))).toBeNull()
})

test('three corners make a triangle, four two of them', () => {
  const corners = [at(2, 1), at(5, 1), at(5, 4), at(2, 4)]
  expect(cornerSurface(corners)!.triangles).toEqual([0, 1, 2, 0, 2, 3])
  expect(cornerSurface(corners.slice(0, 3))!.triangles).toEqual([0, 1, 2])
  expect(cornerSurface(corners.slice(0, 2))).toBeNull()
})
