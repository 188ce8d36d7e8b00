/*
 * Checks which length or angle the taps on a plan are read as, and whether that reading counts as
 * unsure. Scenes of lines on the ground, some with meshes, go together with the tapped places into
 * `tappedDistance` or `tappedAngle`, and both give the measured value first and the doubt second.
 * Coordinates count as pixels, so the offset of a tap from a corner is how far the finger misses
 * it. Many cases come in pairs that differ in one thing, which shows what the doubt hangs on.
 */
import { BoxGeometry, BufferGeometry, Line, Mesh, MeshBasicMaterial, PlaneGeometry, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { type Place, tappedAngle, tappedDistance } from '../../../tests/support/tapped_points.ts'
import { createBoundsTrees } from './bounds_trees.ts'

// The ray tests of lines come with the bounds trees.
createBoundsTrees().scheduleBoundsTreeBuild(new Mesh())

function line(...places: Place[]): Line {
  const drawn = new Line(new BufferGeometry().setFromPoints(places.map(([x, z]) => new Vector3(x, 0, z))))
  drawn.userData['objectType'] = 'Curve'
  return drawn
}

const cornersOf = (halfWidth: number, halfHeight: number): [Place, Place, Place, Place] => [
  [-halfWidth, -halfHeight],
  [halfWidth, -halfHeight],
  [halfWidth, halfHeight],
  [-halfWidth, halfHeight],
]

function outline(halfWidth: number, halfHeight: number): Line {
  const corners = cornersOf(halfWidth, halfHeight)
  return line(...corners, corners[0])
}

/**
 * Each side is a line of its own with two points, so only their equal ends, not a shared object,
 * tell that the sides belong together.
 */
function looseLines(halfWidth: number, halfHeight: number): Line[] {
  const corners = cornersOf(halfWidth, halfHeight)
  return corners.map((corner, side) => line(corner, corners[(side + 1) % 4]!))
}

/** Divided as finely as a mesh for calculations. */
function floor(width: number, height: number): Mesh {
  const mesh = new Mesh(new PlaneGeometry(width, height, 30, 20), new MeshBasicMaterial())
  mesh.geometry.rotateX(Math.PI / 2)
  return mesh
}

/** A house with walls of 9 pixels. */
const house = [outline(150, 100), outline(141, 91)]
const looseHouse = [...looseLines(150, 100), ...looseLines(141, 91)]
const filledHouse = [...house, floor(282, 182)]

const nearInner: Place = [-144, -95]

test.each([
  ['the outer length, with one finger nearer to the inner corner', nearInner, [153, -103], 300],
  ['the clear width, with one finger nearer to the outer corner', [-147, -97], [138, -88], 282],
  ['the clear height', [-139, -89], [-139, 93], 182],
  ['the diagonal', [-152, -103], [151, 102], 360.56],
  ['the thickness of a wall, both fingers on the same side of it', [20, -101], [24, -95], 9],
] as const)('walls that a finger covers whole: %s', (_case, from, to, length) => {
  for (const plan of [house, looseHouse, filledHouse]) expect(tappedDistance(plan, from, to)[0]).toBe(length)
})

test('a distance is unsure where another one is about as likely, and only there', () => {
  const room = [outline(150, 100)]
  expect(tappedDistance(room, [-143, -95], [144, -107])).toEqual([300, false])
  expect(tappedDistance([...room, floor(300, 200)], [-143, -95], [144, -107])).toEqual([300, false])
  const letter = new Mesh(new BoxGeometry(8, 1, 8), new MeshBasicMaterial())
  letter.position.set(-137, 0, -89)
  expect(tappedDistance([...room, letter], [-148, -98], [149, -102])).toEqual([300, false])
  expect(tappedDistance(house, [-153, -103], [153, -103])).toEqual([300, false])
  // Both fingers come down inside the wall, 5.7 from the outer corners and 7.1 from the inner
  // ones, so 300 and 282 compete.
  expect(tappedDistance(house, [-146, -96], [146, -96])[1]).toBe(true)
})

test('a distance is unsure where the fingers reach another outline as well, however near they came to one', () => {
  // Each finger is about 1 from an outer corner. Corners inset by 5 are some 8 away and raise the
  // doubt; inset by 10 they are some 15 away and do not.
  const [from, to]: [Place, Place] = [
    [-151, -100],
    [150, -101],
  ]
  expect(tappedDistance([outline(150, 100), outline(145, 95)], from, to)).toEqual([300, true])
  expect(tappedDistance([outline(150, 100), outline(140, 90)], from, to)).toEqual([300, false])
})

test('a distance is unsure where the fingers hit two corners that people rarely measure between', () => {
  const room = (left: number, right: number) =>
    line([left, -95], [right, -95], [right, 95], [left, 95], [left, -95])
  const plan = [outline(150, 100), room(-145, -3), room(3, 145)]
  // These taps hit a corner of the house and one of the right room exactly, about 153 apart, but
  // the width of the left room wins: -3 - (-145) = 142.
  expect(tappedDistance(plan, [-150, -100], [3, -95])).toEqual([142, true])
  expect(tappedDistance(plan, [-148, -99], [1, -94])).toEqual([142, false])
})

test('the end of a line is found among many small corners, and is unsure there: any of them may be meant', () => {
  // Squeezes the given number of corners into x 96 to 104 and z -4 to 4, around the second tap;
  // the line's end at 107 is 7 away from that tap.
  const zigzag = (corners: number) =>
    line(
      ...Array.from(
        { length: corners },
        (_, at): Place => [96 + 4 * ((at % 2) + at / corners), 4 - (8 * at) / corners],
      ),
    )
  const tapped = (corners: number) =>
    tappedDistance([line([0, 0], [107, 0]), zigzag(corners)], [-3, 0], [100, 1])
  expect([3, 60, 300].map(tapped)).toEqual([
    [107, false],
    [107, true],
    [expect.any(Number), true],
  ])
})

test('from the corner of a slab to the end of a line the distance lies in the drawing, whatever is below that corner', () => {
  // The slab reaches from y 55 to 65, and the outline lies at y 0. From a corner of the slab to
  // the far corner of the outline it would be at least 305, the root of 300² + 55².
  const slab = new Mesh(new BoxGeometry(100, 10, 200), new MeshBasicMaterial())
  slab.position.set(-100, 60, 0)
  const plan = [slab, outline(150, 100)]
  expect(tappedDistance(plan, [-148, -102], [152, -97])).toEqual([300, false])
  expect(tappedDistance(plan, [152, -97], [-148, -102])).toEqual([300, false])
})

test('a distance from or to a place on a face is unsure', () => {
  const scene = [floor(400, 300), line([0, 0], [60, 0])]
  expect(tappedDistance(scene, [100, 60], [58, 3])[1]).toBe(true)
  expect(tappedDistance(scene, [58, 3], [100, 60])[1]).toBe(true)
})

test('between two walls one measures square to them, also with the end of another line close by', () => {
  const plan = [outline(150, 100), line([-145, 20], [-110, 20])]
  expect(tappedDistance(plan, [-148, 2], [151, -5])).toEqual([300, false])
})

test('loose lines that meet are measured as one outline, also across it', () => {
  // In the loose house the two tapped corners share no line, but a side through one meets a side
  // through the other, for instance at (150, -100).
  for (const plan of [house, looseHouse])
    expect(tappedDistance(plan, [-149, -105], [148, 96])).toEqual([360.56, false])
})

test('between two short lines it is unsure whether they or their ends are meant', () => {
  // The lines are 12 long and the fingers about 2 from an end of each: square it is 72, between
  // those ends 72.11. At a length of 120 the ends are over 50 away.
  const short = [line([0, -6], [0, 6]), line([72, -2], [72, 10])]
  expect(tappedDistance(short, [1, 4], [73, 8])).toEqual([72, true])
  const long = [line([0, -60], [0, 60]), line([72, -56], [72, 64])]
  expect(tappedDistance(long, [1, 4], [73, 8])).toEqual([72, false])
})

test('from one outline to another it is unsure whether one measures square or between their ends', () => {
  const beside = [line([0, -60], [0, 9.5]), line([55, -9.5], [55, 60])]
  expect(tappedDistance(beside, [-4, 5], [59, -4])[1]).toBe(true)
})

test('a corner is found beside a bend that is drawn in hundreds of steps', () => {
  // The steps are under 0.1 long. The second finger is about 2.5 from the bend but 8 from the
  // corner at (100, 0), which must win all the same.
  const bend = Array.from({ length: 400 }, (_, step): Place => {
    const angle = (step / 400) * (Math.PI / 2)
    return [100 - 20 * Math.sin(angle), 20 * (1 - Math.cos(angle))]
  })
  expect(tappedDistance([line([100, -100], ...bend)], [98, -97], [93, 4])).toEqual([100, false])
})

test('across a circle a distance is unsure, and between straight lines that end in round corners it is not', () => {
  const arc = (x: number, z: number, radius: number, from: number, to: number) =>
    Array.from({ length: to - from + 1 }, (_, step): Place => {
      const angle = ((from + step) * Math.PI) / 60
      return [x + radius * Math.cos(angle), z + radius * Math.sin(angle)]
    })
  expect(tappedDistance([line(...arc(0, 0, 90, 0, 120))], [-87, 3], [92, 1])[1]).toBe(true)
  const corners = [arc(80, 80, 10, 0, 30), arc(-80, 80, 10, 30, 60), arc(-80, -80, 10, 60, 90)]
  const rounded = line(...corners.flat(), ...arc(80, -80, 10, 90, 120), [90, 80])
  expect(tappedDistance([rounded], [-87, 3], [92, 1])).toEqual([180, false])
})

test('to no place in particular on a line a distance is never sure', () => {
  // The tap is on the line, a third of the way along it and far from both ends. Square from the
  // corner one would miss the line, before its start.
  const slanting = line([0, 0], [90, 150])
  expect(tappedDistance([outline(150, 100), slanting], [-150, -100], [30, 50])[1]).toBe(true)
})

test('from the end of a line to another one a distance is unsure where a third one lies as near', () => {
  const [upper, lower, lowest] = [
    line([-60, 0], [0, 0]),
    line([-60, -30], [-4, -30]),
    line([-60, -35], [60, -35]),
  ]
  expect(tappedDistance([upper, lower, lowest], [-6, 1], [-14, -30])[1]).toBe(true)
  expect(tappedDistance([upper, lowest], [-6, 1], [-14, -30])).toEqual([35, false])
})

test('a second tap on the same place is taken for the same point', () => {
  expect(tappedDistance(house, [20, -98], [22, -97])).toEqual([0, false])
})

test('the sides of an angle run along the walls, whichever of their lines the fingers are nearest to', () => {
  for (const plan of [house, looseHouse, filledHouse]) {
    expect(tappedAngle(plan, [-149, 10], [-144, -94], [20, -99])).toEqual([90, false])
    expect(tappedAngle(plan, [-144, 94], [-147, -97], [149, -99])[0]).toBe(90)
  }
  // The second tap is the vertex: atan(200 / 300) is 33.7 degrees. With the third tap partway up a
  // side, atan(120 / 300) gives 21.8, but no corner is there to confirm it.
  expect(tappedAngle([outline(150, 100)], [150, -100], [-150, -100], [150, 100])).toEqual([33.7, false])
  expect(tappedAngle([outline(150, 100)], [150, -100], [-150, -100], [150, 20])).toEqual([21.8, true])
})
