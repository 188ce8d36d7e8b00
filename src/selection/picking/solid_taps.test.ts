/*
 * Checks which length two taps on panels, plates and bars are taken to measure, and whether that
 * length counts as unsure. Each scene is built from meshes in plain units, then `tappedDistance`
 * gets the scene and two places as x and z and gives back the length with a flag that is true for
 * an unsure one. The places lie beside the edges and corners they mean, as a finger does, so the
 * expected length comes from the solids and not from the places. Several tests tap one scene
 * twice, to hold the border between sure and unsure from both sides.
 */
import {
  BoxGeometry,
  BufferGeometry,
  CylinderGeometry,
  DoubleSide,
  ExtrudeGeometry,
  Line,
  Matrix4,
  Mesh,
  MeshBasicMaterial,
  Path,
  Shape,
  Vector2,
  Vector3,
} from 'three'
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js'
import { expect, test } from 'vitest'
import { type Place, tappedDistance } from '../../../tests/support/tapped_points.ts'
import { createBoundsTrees } from './bounds_trees.ts'

// The ray tests come with the bounds trees.
createBoundsTrees().scheduleBoundsTreeBuild(new Mesh())

function placed(geometry: BufferGeometry, x: number): Mesh {
  // Both sides, so that a ray hits a face whichever way it winds.
  const mesh = new Mesh(geometry, new MeshBasicMaterial({ side: DoubleSide }))
  // The shift stays in the mesh and out of the vertices, so world points come out right only if
  // the mesh's matrix is applied.
  mesh.position.x = x
  return mesh
}

/** Plates of 100 × 200 whose upper edge lies 60 farther to the right, with joints of 2 between them. */
const leaning = [-102, 0, 102].map((x) =>
  placed(new BoxGeometry(100, 4, 200).applyMatrix4(new Matrix4().makeShear(0, 0, 0, 0, 0.3, 0)), x),
)

// The shear moves x by 0.3 × z, which is 30 at either end. The leaning edge is thus √(60² + 200²)
// = 208.81 long, and the short diagonal from (20, -100) to (-20, 100) is √(40² + 200²) = 203.96.
test.each([
  ['the lower edge', [-84, -96], [23, -97], 100],
  ['a leaning edge', [-85, -104], [-16, 104], 208.81],
  ['the short diagonal', [24, -104], [-24, 105], 203.96],
  ['the joint between two corners', [17, -96], [24, -103], 2],
] as const)('leaning plates are measured from corner to corner: %s', (_case, from, to, length) => {
  expect(tappedDistance(leaning, from, to)).toEqual([length, false])
})

/** A plate of 2, upright. */
function plate(outline: Shape, curveSegments?: number): BufferGeometry {
  // The turn takes the outline's y to z with its sign kept, and the depth to y from 0 down to -2.
  // Places can therefore be read straight off the outline's numbers.
  return new ExtrudeGeometry(outline, { depth: 2, bevelEnabled: false, curveSegments }).rotateX(Math.PI / 2)
}

const shape = (...corners: readonly Place[]) => new Shape(corners.map(([x, z]) => new Vector2(x, z)))

test('panels are measured, and not the lines on the ground before them that show at the same place', () => {
  const outlines = [-152, -50, 52].map((left) => {
    const corners = [
      [0, -90],
      [100, -90],
      [100, -30],
      [0, -30],
      [0, -90],
    ].map(([x, y]) => new Vector3(left + x!, y, -100))
    // These lines share x and z with the panels' edges at z = -100 and differ from them only in
    // height.
    return Object.assign(new Line(new BufferGeometry().setFromPoints(corners)), {
      userData: { objectType: 'Curve' },
    })
  })
  const panels = [-102, 0, 102].map((x) => placed(new BoxGeometry(100, 4, 200), x))
  const scene = [...outlines, ...panels]
  expect(tappedDistance(scene, [-54, -103], [53, -96])).toEqual([100, false])
  expect(tappedDistance(scene, [-54, -103], [-47, 104])).toEqual([200, false])
  expect(tappedDistance(scene, [5, -97], [9, 96])).toEqual([200, false])
})

test('the edge of a plate is found beside a hole with hundreds of steps', () => {
  const outline = shape([-30, -80], [30, -80], [30, 80], [-30, 80])
  outline.holes.push(new Path().absarc(0, 0, 16, 0, 2 * Math.PI))
  const plates = [-61, 0, 61].map((x) => placed(plate(outline, 200), x))
  // The first finger is 8 from the plate's edge but only about 6 from the rim of the hole, and the
  // edge must still win.
  expect(tappedDistance(plates, [-22, 3], [24, -2])).toEqual([60, false])
})

test('a distance is unsure where the fingers came right to the end of a round pin, however near the edge behind it', () => {
  const pins = [-50, 50].flatMap((x) =>
    [-29, 29].map((z) => new CylinderGeometry(2.5, 2.5, 8, 24).rotateX(Math.PI / 2).translate(x, 0, z)),
  )
  // Merged into one mesh, pins and bar are a single object, so they can't be told apart by object.
  // The bar ends at z = ±25, the pins at ±33.
  const bar = placed(mergeGeometries([new BoxGeometry(300, 10, 50), ...pins]), 0)
  expect(tappedDistance([bar], [52, 25], [52, -33])[1]).toBe(true)
  expect(tappedDistance([bar], [51, 33], [51, -33])[1]).toBe(true)
  expect(tappedDistance([bar], [0, 26], [3, -29])).toEqual([50, false])
})

test('from above the joint between thin panels is measured, though each of them is thinner than the joint is wide', () => {
  const panels = [-88, 0, 88].map((x) => placed(new BoxGeometry(80, 200, 6), x))
  expect(tappedDistance(panels, [40, 3], [48, 3])).toEqual([8, false])
  expect(tappedDistance(panels, [40, 1], [43, 0])[1]).toBe(true)
})

test('a narrow post is measured, and not the way to the wall far behind it', () => {
  const wall = placed(new BoxGeometry(100, 5, 190).translate(0, 40, 0), 53.5)
  // The wall begins at x = 3.5, only 1 beyond the post's edge at 2.5, and the second finger at 4
  // is nearer to the wall.
  expect(tappedDistance([placed(new BoxGeometry(5, 5, 200), 0), wall], [-2, 20], [4, 22])).toEqual([5, false])
})

test('a tapered panel is about as wide as it is where it was tapped, and not as far as to the next one', () => {
  const panels = [-132, 0, 132].map((x) =>
    placed(plate(shape([-60, -100], [60, -100], [65, 100], [-60, 100])), x),
  )
  const [width, isUnsure] = tappedDistance(panels, [-62, 3], [65, -2])
  // The right edge runs from 60 to 65, so halfway up it is at 62.5, and 60 + 62.5 = 122.5. The
  // next panel would give 132.
  expect(width).toBeCloseTo(122.5, 0)
  expect(isUnsure).toBe(true)
})

test('across a round edge a distance is unsure, and between straight ones that end in round corners it is not', () => {
  const disc = new Shape().absarc(0, 0, 90, 0, 2 * Math.PI)
  expect(tappedDistance([placed(plate(disc, 32), 0)], [-87, 3], [92, 1])[1]).toBe(true)
  // `rounded` is declared below and read only when this runs, so the first call has to come after
  // that declaration.
  const corner = (x: number, z: number, quarter: number) =>
    rounded.absarc(x, z, 10, (quarter * Math.PI) / 2, ((quarter + 1) * Math.PI) / 2)
  const rounded = new Shape()
  // The quarters must follow one another counterclockwise, since each arc is joined to the end of
  // the last by a straight line. These lines are the sides at ±90.
  corner(80, 80, 0)
  corner(-80, 80, 1)
  corner(-80, -80, 2)
  corner(80, -80, 3)
  expect(tappedDistance([placed(plate(rounded), 0)], [-87, 3], [92, 1])).toEqual([180, false])
})

test('within a solid one rather measures an edge from end to end than to another corner beside it', () => {
  const roof = shape([-60, -60], [60, -60], [60, 40], [26, 34], [20, 30], [-60, 40])
  // The finger is about 2 from the corner (26, 34) and 5 from (20, 30), yet the latter ends the
  // edge that starts at (-60, 40): √(80² + 10²) = 80.62.
  expect(tappedDistance([placed(plate(roof), 0)], [-60, 40], [24, 33])).toEqual([80.62, true])
})

test('from so far that a finger covers dozens of panels a distance is unsure', () => {
  const panels = Array.from({ length: 3600 }, (_, index) => {
    const panel = placed(new BoxGeometry(1.2, 0.1, 1.2), 1.25 * ((index % 60) - 30))
    panel.position.z = 1.25 * (Math.floor(index / 60) - 30)
    return panel
  })
  expect(tappedDistance(panels, [-31, 2], [30, -3])[1]).toBe(true)
})

test('a panel that shows small is as wide as it is, not as far as from its corner to the panel above', () => {
  const panels = [-22, 0, 22].flatMap((x) =>
    [-31, 31].map((z) => placed(new BoxGeometry(20, 1, 60).translate(0, 0, z), x)),
  )
  // The fingers lie on either side of the joint from z = -1 to 1. Corner to corner across it would
  // be √(20² + 2²), about 20.1.
  expect(tappedDistance(panels, [-10, -3], [10, 2])[0]).toBe(20)
})

test('between the edge of a wall and its window one measures the wall, and not over the joint beside it', () => {
  const outline = shape([-40, -100], [40, -100], [40, 100], [-40, 100])
  outline.holes.push(shape([-20, -46], [20, -46], [20, 46], [-20, 46]))
  const walls = [-81.5, 0, 81.5].map((x) => placed(plate(outline), x))
  // The neighbour's edge at -41.5 is nearer to the first finger than the wall's own at -40, but
  // would give 21.5.
  expect(tappedDistance(walls, [-44, -3], [-26, -4])).toEqual([20, true])
})

test('from afar the width of a wall is unsure where the fingers came as close to its window', () => {
  const outline = shape([-20, -50], [20, -50], [20, 50], [-20, 50])
  outline.holes.push(shape([-10, -23], [10, -23], [10, 23], [-10, 23]))
  const walls = [-41, 0, 41].map((x) => placed(plate(outline), x))
  // The second finger is 5 from the wall's edge and 5 from the window's.
  expect(tappedDistance(walls, [-16, 1], [15, -2])).toEqual([40, true])
  expect(tappedDistance(walls, [-19, 1], [22, -2])).toEqual([40, false])
})

test('the width of a window is sure where the edges of its wall lie clearly farther from the fingers', () => {
  const outline = shape([-40, -100], [40, -100], [40, 100], [-40, 100])
  outline.holes.push(shape([-28.5, -46], [28.5, -46], [28.5, 46], [-28.5, 46]))
  expect(tappedDistance([placed(plate(outline), 0)], [-28, 3], [28, -4])).toEqual([57, false])
})

test('where a narrow joint crosses a wide one it is unsure which of them is measured', () => {
  const panelsBeside = (joint: number) =>
    [-50 - joint / 2, 50 + joint / 2].flatMap((x) =>
      [-101, 101].map((z) => placed(new BoxGeometry(100, 4, 200).translate(0, 0, z), x)),
    )
  expect(tappedDistance(panelsBeside(4), [-4, 3], [5, 1])).toEqual([4, true])
  // Now both joints are 2 wide, so whichever is meant, the length is the same.
  expect(tappedDistance(panelsBeside(2), [-4, 3], [5, 1])).toEqual([2, false])
})

test('over parts that touch a distance is unsure where the fingers came nearer to one that is much shorter', () => {
  const row = [
    [13, -23.5],
    [34, 0],
    [13, 23.5],
  ].map(([width, x]) => placed(new BoxGeometry(width, 4, 100), x!))
  // At ±23 the fingers are 6 from the middle part's ends at ±17 and 7 from the row's ends at ±30.
  expect(tappedDistance(row, [-23, 50], [23, 50])).toEqual([60, true])
  expect(tappedDistance(row, [-28, 50], [28, 50])).toEqual([60, false])
})

test('the width of a small block is unsure where the fingers reach a much longer edge of the building beside it', () => {
  const building = [0, 40].map((x) => placed(new BoxGeometry(40, 4, 100), x))
  const block = placed(new BoxGeometry(14, 4, 20).translate(0, 0, 68), 0)
  // At z = 54 the fingers are midway between the building's edge at 50 and the block's at 58.
  expect(tappedDistance([...building, block], [-13, 54], [13, 54])).toEqual([14, true])
  expect(tappedDistance([...building, block], [-7, 60], [7, 60])).toEqual([14, false])
})

test('a distance that the fingers hardly reach is unsure where they came close to another one', () => {
  const panels = [-33, 0, 33].map((x) => placed(new BoxGeometry(32, 1, 80), x))
  // The diagonal is √(32² + 80²) = 86.16, but its corners are 8 and about 9 from the fingers, and
  // straight across would be 80.
  expect(tappedDistance(panels, [8, -40], [-7, 42])).toEqual([86.16, true])
  expect(tappedDistance(panels, [14, -40], [-14, 42])).toEqual([86.16, false])
})

test('from a corner within a plate to an edge a distance is unsure where two edges are nearer to the fingers', () => {
  const stepped = shape([-60, 30], [0, 30], [0, 60], [60, 60], [60, -60], [-12, -60], [-12, -30], [-60, -30])
  // The fingers are 6 and 8 from the edges at z = ±30, but 10 and about 9 from the inner corners.
  expect(tappedDistance([placed(plate(stepped), 0)], [-8, 24], [-16, -22])[1]).toBe(true)
})
