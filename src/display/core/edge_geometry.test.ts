/*
 * Checks which lines are found on a mesh: creases and rims in the first group, and in the second
 * the lines from which its silhouette is picked for a direction of view. The tests build small
 * geometries by hand or from three's shapes, hand them to the builders and mostly compare the
 * resulting lines as sorted texts. Positions and normals both hold six numbers for a line, so the
 * same offset finds the ends of a line and the normals of its two faces. The plate is shared by
 * both groups; a test that changes it must work on a clone.
 */
import {
  BoxGeometry,
  BufferAttribute,
  BufferGeometry,
  CylinderGeometry,
  ExtrudeGeometry,
  Mesh,
  Shape,
  SphereGeometry,
  Vector2,
  Vector3,
} from 'three'
import { describe, expect, test } from 'vitest'
import { buildFeatureEdges, normalScale, withoutShortLooseLines } from '../../base/geometry/feature_edges.ts'
import { edgesOf, findEdges } from '../../base/geometry/known_edges.ts'
import { buildMeshOutline } from '../../base/geometry/mesh_outline.ts'

function mesh(points: readonly number[][], triangles?: readonly number[][]): BufferGeometry {
  const geometry = new BufferGeometry()
  geometry.setAttribute('position', new BufferAttribute(new Float32Array(points.flat()), 3))
  if (triangles) geometry.setIndex(triangles.flat())
  return geometry
}

/** Lines as texts, so that they compare whatever their order and direction. */
function linesOf(positions: Float32Array): string[] {
  // Repeated lines stay in the list, so a line that a builder gives twice makes a comparison fail.
  const lines: string[] = []
  for (let at = 0; at < positions.length; at += 6) {
    const ends = [positions.slice(at, at + 3), positions.slice(at + 3, at + 6)]
    // Sorting the two ends makes a line from (2, 3, 0) to (0, 0, 0) read "0,0,0 2,3,0", the same
    // as its reverse.
    lines.push(ends.map(String).sort().join(' '))
  }
  return lines.sort()
}

const corners = [
  [0, 0, 0],
  [2, 0, 0],
  [2, 3, 0],
  [0, 3, 0],
]
/**
 * Both triangles lie in one plane, are wound the same way and share the side from corner 0 to
 * corner 2.
 */
const plate = mesh(corners, [
  [0, 1, 2],
  [0, 2, 3],
])
/** A profile with five outer corners and an inner one, drawn into the depth. */
function angle(): BufferGeometry {
  const corners = [
    [0, 0],
    [4, 0],
    [4, 1],
    [1, 1],
    [1, 4],
    [0, 4],
  ].map(([x, y]) => new Vector2(x, y))
  // Bevels are on by default in three and would add edges. Without them there are 6 edges in
  // front, 6 at the back and 6 along the depth, 18 in all.
  return new ExtrudeGeometry(new Shape(corners), { depth: 5, bevelEnabled: false })
}

/**
 * Written in the order that `linesOf` sorts into, both within a line and between lines; other
 * orders would not compare equal.
 */
const plateRim = ['0,0,0 0,3,0', '0,0,0 2,0,0', '0,3,0 2,3,0', '2,0,0 2,3,0']
const diagonal = '0,0,0 2,3,0'

describe('feature edges', () => {
  test.each([
    ['a cube whose faces have corners of their own', new BoxGeometry(1, 1, 1), 12],
    ['the same without an index list', new BoxGeometry(1, 1, 1).toNonIndexed(), 12],
    ['a cube far from the origin', new BoxGeometry(1, 1, 1).translate(5000, -2000, 8000), 12],
  ])('%s shows its twelve edges', (_, geometry, count) => {
    expect(buildFeatureEdges(geometry).positions.length / 6).toBe(count)
  })

  test('a plate shows its rim, and the line between its faces when it has two', () => {
    expect(linesOf(buildFeatureEdges(plate).positions)).toEqual(plateRim)
    // One triangle for each face: indices 0 to 2 belong to face 0 and 3 to 5 to face 1, which
    // makes the diagonal a border between faces.
    const faces = [0, 1].map((face) => ({ faceIndex: face, start: face * 3, count: 3 }))
    expect(linesOf(buildFeatureEdges(plate, faces as never).positions)).toEqual(
      [...plateRim, diagonal].sort(),
    )
  })

  test('neighbours wound against each other have a crease between them', () => {
    // The second triangle runs 0, 3, 2 instead of 0, 2, 3, so its normal points to -z while that
    // of the first points to +z, though both are flat.
    const turned = mesh(corners, [
      [0, 1, 2],
      [0, 3, 2],
    ])
    expect(linesOf(buildFeatureEdges(turned).positions)).toContain(diagonal)
  })

  test('exact outlines of faces replace the creases of their triangles', () => {
    const outlined = plate.clone()
    const positions = new Float32Array([0, 0, 0, 2, 0, 0, 2, 0, 0, 2, 3, 0])
    // The group covers all six indices, thus both triangles, and owns all twelve numbers of
    // `positions`, which are two lines.
    const group = { start: 0, count: 6, edgeStart: 0, edgeCount: 12 }
    outlined.userData = { tavikBrepTrimEdges: { positions, groups: [group] } }
    expect(linesOf(buildFeatureEdges(outlined).positions)).toEqual(['0,0,0 2,0,0', '2,0,0 2,3,0'])

    // Now only the first triangle has exact outlines. Its two lines and the three sides of the
    // other triangle make five.
    outlined.userData = { tavikBrepTrimEdges: { positions, groups: [{ ...group, count: 3 }] } }
    expect(linesOf(buildFeatureEdges(outlined).positions)).toHaveLength(5)

    // Four indices are no whole number of triangles; the result is then the plain rim, as if there
    // were no exact outlines.
    outlined.userData = { tavikBrepTrimEdges: { positions, groups: [{ ...group, count: 4 }] } }
    expect(linesOf(buildFeatureEdges(outlined).positions)).toEqual(plateRim)
  })

  test('a plate that lies there several times, also turned over, has the rim of one', () => {
    // The third triangle repeats the first, and the last is the second one wound backwards.
    // Counted as they come, each rim side would belong to two triangles and no longer look like a
    // border.
    const stack = mesh(corners, [
      [0, 1, 2],
      [0, 2, 3],
      [0, 1, 2],
      [3, 2, 0],
    ])
    expect(linesOf(buildFeatureEdges(stack).positions)).toEqual(plateRim)
    expect(linesOf(buildMeshOutline(stack).positions)).toEqual(plateRim)
  })

  test('a broken index or coordinate costs its triangle, not the mesh', () => {
    // Corner 4 has no valid x, and index 99 lies beyond the five corners. Both bad triangles use
    // the side from 0 to 1, which must still count as a rim.
    const broken = mesh(
      [...corners, [Number.NaN, 0, 0]],
      [
        [0, 1, 2],
        [0, 2, 3],
        [0, 1, 4],
        [0, 1, 99],
      ],
    )
    expect(linesOf(buildFeatureEdges(broken).positions)).toEqual(plateRim)
    expect(linesOf(buildMeshOutline(broken).positions)).toEqual(plateRim)
  })

  test.each([
    ['a cube', new BoxGeometry(1, 1, 1), 12, 0],
    ['an angle', angle(), 17, 1],
  ])('the order of normals tells the ridges of %s from its valleys', (_, geometry, ridges, valleys) => {
    const { positions, normals } = buildFeatureEdges(geometry)
    // A new vector each time, because `sub` and `cross` below change the one they are called on.
    const vectorAt = (values: ArrayLike<number>, at: number) => new Vector3().fromArray(values, at)
    const turns = Array.from({ length: positions.length / 6 }, (_line, line) => {
      const along = vectorAt(positions, line * 6 + 3).sub(vectorAt(positions, line * 6))
      // Swapping the two normals or the two ends alone would flip this sign, so a builder must
      // keep their orders matched. The length of the normals doesn't matter.
      const across = vectorAt(normals!, line * 6).cross(vectorAt(normals!, line * 6 + 3))
      return Math.sign(across.dot(along))
    })
    // A line with a turn of 0 is in neither count. For the angle, 17 and 1 account for all 18
    // edges; the valley is the one at the inner corner (1, 1).
    expect([1, -1].map((turn) => turns.filter((each) => each === turn).length)).toEqual([ridges, valleys])
  })

  test('only whole triangles of the drawn range count', () => {
    const part = plate.clone()
    // Five indices hold one whole triangle and two left over, so just its three sides remain. The
    // range of two further down holds none.
    part.setDrawRange(0, 5)
    expect(linesOf(buildFeatureEdges(part).positions)).toHaveLength(3)
    part.setDrawRange(3, 2)
    expect(buildFeatureEdges(part).positions).toHaveLength(0)
  })

  test('a ball has no edges, and shows its outline', () => {
    // Neighbouring facets turn by about 360 / 48 = 7.5 degrees around the ball and 180 / 32 = 5.6
    // from pole to pole, too little for a crease.
    const ball = new SphereGeometry(10, 48, 32)
    expect(buildFeatureEdges(ball).positions).toHaveLength(0)
    const shown = new Mesh(ball)
    // Even with `outline: false` the outline is expected, since the ball has no other lines to
    // show.
    findEdges(shown, { outline: false })
    const { isOutline, positions } = edgesOf(shown)
    expect([isOutline, positions.length > 0]).toEqual([true, true])
  })

  test.each([1, 5])('a tube of %i parts is seen between its ends, where nothing can be measured', (parts) => {
    // The tube stands along y, so a line whose ends differ in y runs along it. `positions` must
    // have none of these; they come only in `drawn`, from line number `outlineFrom` on, 24 for
    // each part.
    const { positions, drawn } = buildFeatureEdges(new CylinderGeometry(1, 1, 20, 24, parts))
    const alongLines = (lines: Float32Array) =>
      Array.from({ length: lines.length / 6 }, (_, line) => lines[line * 6 + 1] !== lines[line * 6 + 4])
    expect(alongLines(positions)).not.toContain(true)
    expect(alongLines(drawn!.positions).slice(drawn!.outlineFrom)).toEqual(Array(24 * parts).fill(true))
  })

  test('short lines go only when they touch no other', () => {
    const long = [0, 0, 0, 100, 0, 0]
    const touching = [100, 0, 0, 100, 1, 0]
    const loose = [50, 2, 0, 50, 3, 0]
    expect(withoutShortLooseLines([...long, ...touching, ...loose])).toEqual([0, 1])
  })
})

describe('mesh outline', () => {
  /** The lines that the graphics card would show from far away in a direction. */
  function shownFrom(geometry: BufferGeometry, view: readonly [number, number, number]): string[] {
    const { positions, normals } = buildMeshOutline(geometry)
    // Dividing by `normalScale` undoes the scale of the stored normals. The sign tells whether the
    // face turns toward the viewer; one direction serves for all lines, as from far away.
    const facing = (at: number) =>
      view.reduce((sum, value, axis) => sum + (value * normals[at + axis]!) / normalScale, 0)
    return linesOf(positions).length === 0
      ? []
      : linesOf(
          Float32Array.from(
            Array.from({ length: positions.length / 6 }, (_, line) => line * 6)
              .filter((at) => {
                // Three zeros in place of the second normal mean that no second face meets the
                // line, which then shows from everywhere.
                const isRim = normals.slice(at + 3, at + 6).every((value) => value === 0)
                return isRim || facing(at) * facing(at + 3) < 0
              })
              .flatMap((at) => [...positions.slice(at, at + 6)]),
          ),
        )
  }

  test('a closed cube shows six of its edges from a corner, never a diagonal of a face', () => {
    const cube = new BoxGeometry(1, 1, 1)
    // The twelve triangles also have six diagonals, which lie between faces of equal normals and
    // are left out.
    expect(buildMeshOutline(cube).positions.length / 6).toBe(12)
    // No part of the direction is zero, so no face is seen edge-on. Three faces look at the viewer
    // and three away, and six edges lie between the two kinds.
    expect(shownFrom(cube, [0.5, 0.6, 0.7])).toHaveLength(6)
  })

  test('triangles wound at random do not change the outline', () => {
    const cube = new BoxGeometry(1, 1, 1)
    const mixed = cube.clone()
    const index = [...cube.index!.array]
    // Swapping two corners reverses a triangle. Triangles 4 and 5 are a whole face of the box,
    // while 1 and 9 are each half of one, so both cases are covered.
    for (const triangle of [1, 4, 5, 9]) {
      const at = triangle * 3
      ;[index[at], index[at + 1]] = [index[at + 1]!, index[at]!]
    }
    mixed.setIndex(index)
    expect(shownFrom(mixed, [0.5, 0.6, 0.7])).toEqual(shownFrom(cube, [0.5, 0.6, 0.7]))
  })

  test('a mesh that has nothing to draw has no outline', () => {
    expect(buildMeshOutline(new BufferGeometry()).positions).toHaveLength(0)
  })

  test('an open plate shows its rim from every side', () => {
    expect(shownFrom(plate, [0, 0, 1])).toEqual(plateRim)
    expect(shownFrom(plate, [0, 0, -1])).toEqual(plateRim)
  })

  test('a side of three faces gives a line for each pair with the first', () => {
    const fan = mesh(
      [
        [0, 0, 0],
        [0, 0, 1],
        [1, 0, 0],
        [-1, 1, 0],
        [-1, -1, 0],
      ],
      [
        [0, 1, 2],
        [0, 1, 3],
        [0, 1, 4],
      ],
    )
    // Three faces could form three pairs here, but only first with second and first with third are
    // expected.
    const shared = linesOf(buildMeshOutline(fan).positions).filter((line) => line === '0,0,0 0,0,1')
    expect(shared).toHaveLength(2)
  })
})
