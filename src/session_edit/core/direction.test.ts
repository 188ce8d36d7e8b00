/*
 * Turns lines, segments and meshes round and checks what is drawn afterwards, along with the
 * direction that a sample reports. One flat outline of four corners serves as curve, as pairs of
 * segments and as two triangles. The turned geometry is put back on an object before it is read,
 * since draw range, bends and mirroring only count together with the object.
 */
import { BufferAttribute, BufferGeometry, Line, LineSegments, Mesh, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { curveSidesOf } from '../../base/model/curve_sides.ts'
import { readLineWorldPoints } from '../../base/model/drawn_geometry.ts'
import { directionSampleOf, reversedGeometryOf } from './direction.ts'

const geometryOf = (...points: [number, number, number][]) =>
  new BufferGeometry().setAttribute('position', new BufferAttribute(new Float32Array(points.flat()), 3))

const corner = geometryOf([0, 0, 0], [4, 0, 0], [4, 3, 0], [0, 3, 0])
const placesOf = (line: Line) => readLineWorldPoints(line).map(({ x, y }) => [x, y])

// The range draws the second and third corner alone. The result holds copies of just these two, so
// it needs no draw range, while the mark in the user data is carried over.
test('a part of a curve that came apart turns round alone', () => {
  const part = new Line(corner.clone())
  part.geometry.setDrawRange(1, 2)
  part.geometry.userData = { tavikSharedCurveSegmentGeometry: true }
  part.geometry = reversedGeometryOf(part)!
  expect(placesOf(part)).toEqual([
    [4, 3],
    [4, 0],
  ])
  expect(part.geometry.getAttribute('position').count).toBe(2)
  expect(part.geometry.userData).toMatchObject({ tavikSharedCurveSegmentGeometry: true })
})

// Reversing all four corners would also swap the two segments, so each pair is swapped back into
// its old place.
test('separate segments keep their order', () => {
  const segments = new LineSegments(corner.clone())
  segments.geometry = reversedGeometryOf(segments)!
  expect(placesOf(segments)).toEqual([
    [4, 0],
    [0, 0],
    [0, 3],
    [4, 3],
  ])
})

test('the sides of a curve keep their numbers', () => {
  const line = new Line(corner.clone())
  // One bend: it starts at corner 1, has 2 steps, a length of 9 and a radius of 4. Turned round it
  // starts at 3 - 1 - 2 = 0, and a second turn brings it back to 1.
  line.geometry.userData = { tavikCurveBends: [1, 2, 9, 4] }
  const turned = new Line(reversedGeometryOf(line)!)
  expect(curveSidesOf(turned)).toEqual([
    { number: 1, start: 0, count: 3, bend: { start: 0, steps: 2, length: 9, radius: 4 } },
    { number: 0, start: 2, count: 2, bend: null },
  ])
  expect(curveSidesOf(new Line(reversedGeometryOf(turned)!))).toEqual(curveSidesOf(line))
})

test('a surface turns its front and its normals round', () => {
  const mesh = new Mesh(corner.clone().setIndex([0, 1, 2, 0, 2, 3]))
  mesh.geometry.computeVertexNormals()
  expect(directionSampleOf(mesh)).toEqual({
    origin: new Vector3(8 / 3, 1, 0),
    direction: new Vector3(0, 0, 1),
  })
  mesh.geometry = reversedGeometryOf(mesh)!
  expect(directionSampleOf(mesh)?.direction.z).toBe(-1)
  expect(mesh.geometry.getAttribute('normal').getZ(0)).toBe(-1)
  // Mirrored sideways it still looks down.
  mesh.scale.x = -1
  // The mirror flips the computed normal to +z; the negative determinant of the matrix flips it
  // back.
  expect(directionSampleOf(mesh)?.direction.z).toBe(-1)
})

test('a curve points from its start to its end, and a closed one along its first side', () => {
  // The detour over (9, 9) does not count: the direction is from first to last point, and the
  // origin lies at 0.55 of that way, 5.5 of 10.
  const { origin, direction } = directionSampleOf(new Line(geometryOf([0, 0, 0], [9, 9, 0], [10, 0, 0])))!
  expect([origin.x, direction.x]).toEqual([5.5, 1])
  const closed = new Line(geometryOf([0, 0, 0], [0, 10, 0], [10, 0, 0], [0, 0, 0]))
  expect(directionSampleOf(closed)).toMatchObject({ origin: { y: 5.5 }, direction: { x: 0, y: 1 } })
  // The closed curve now leaves its start towards (10, 0), formerly its last side.
  closed.geometry = reversedGeometryOf(closed)!
  expect(directionSampleOf(closed)).toMatchObject({ direction: { x: 1, y: 0 } })
})
