/*
 * Measures shapes of known size with computeMinimumBox and compares the labelled sides. Some
 * shapes are turned by the rotation of the object, whose matrix then offers the frame; others have
 * the turn in their stored corners, where the frame has to be found from faces or points. Further
 * tests cover sides marked as approximate and what is left out of the box.
 */
import {
  BoxGeometry,
  BufferGeometry,
  CylinderGeometry,
  Euler,
  Group,
  Line,
  Mesh,
  PlaneGeometry,
  SphereGeometry,
  Vector3,
} from 'three'
import { expect, test } from 'vitest'
import { computeMinimumBox } from './minimum_box.ts'

const anything = () => true
/**
 * By label: a side without extent is missing from the result rather than 0, and objects with
 * nothing to measure make this throw.
 */
const sizesOf = (...objects: Parameters<typeof computeMinimumBox>[0]) =>
  Object.fromEntries(
    computeMinimumBox(objects, anything)!.dimensions.map(({ label, value }) => [label, value]),
  )

/**
 * Moved away from the origin but not turned; a test that needs a turn sets it itself.
 */
function turnedBox(...size: [number, number, number]) {
  const box = new Mesh(new BoxGeometry(...size))
  box.position.set(5000, -200, 30)
  return box
}

test('a box that stands as the world does gets its own sides, the upright one as height', () => {
  const sizes = sizesOf(turnedBox(1200, 40, 3000))
  expect(sizes['长']).toBeCloseTo(1200, 2)
  expect(sizes['宽']).toBeCloseTo(40, 2)
  expect(sizes['高']).toBeCloseTo(3000, 2)
})

test('a turned box, and one whose corners were stored turned', () => {
  const box = turnedBox(1200, 40, 3000)
  box.rotation.set(0.3, -0.2, 0.9)
  expect(
    Object.values(sizesOf(box))
      .toSorted((a, b) => a - b)
      .map((size) => Math.round(size * 100)),
  ).toEqual([4000, 120_000, 300_000])
  box.updateMatrixWorld()
  // The turn now lies in the corners, and the matrix is the identity. Corners are stored as 32-bit
  // floats, so the sizes are compared in whole units.
  const baked = new Mesh(box.geometry.clone().applyMatrix4(box.matrixWorld))
  expect(
    Object.values(sizesOf(baked))
      .toSorted((a, b) => a - b)
      .map((size) => Math.round(size)),
  ).toEqual([40, 1200, 3000])
})

test.each([4e-4, 4e-6])(
  'a panel that stands %d rad out of true is not measured thicker than it is',
  (turn) => {
    // In the world's frame these turns add 1.2 or 0.012 to the thickness, over the side of 3000.
    // The smaller one rounds to the same axis numbers as the world's axes, so collectFrames drops
    // the frame of the faces as known.
    const panel = new Mesh(new BoxGeometry(1200, 3000, 40).rotateX(turn))
    const sizes = Object.values(sizesOf(panel)).toSorted((a, b) => a - b)
    expect(sizes.map((size) => Number(size.toFixed(2)))).toEqual([40, 1200, 3000])
  },
)

test('a tilted panel without a thickness is framed along its edges', () => {
  const panel = new Mesh(new PlaneGeometry(1200, 3000))
  panel.rotation.set(0.4, 0.5, 0.6)
  panel.position.set(3e4, 2e4, 1e4)
  panel.updateMatrixWorld()
  const baked = new Mesh(panel.geometry.clone().applyMatrix4(panel.matrixWorld))
  const sizes = Object.values(sizesOf(baked)).toSorted((a, b) => a - b)
  expect(sizes).toHaveLength(2)
  expect(sizes[0]).toBeCloseTo(1200, 1)
  expect(sizes[1]).toBeCloseTo(3000, 1)
})

test.each([
  ['level', new Vector3(3000, 0, 0), { 长: 3000 }],
  ['upright', new Vector3(0, 0, 3000), { 高: 3000 }],
])('of a line that is %s only the length is told', (_, end, sizes) => {
  expect(sizesOf(new Line(new BufferGeometry().setFromPoints([new Vector3(), end])))).toEqual(sizes)
})

test('a turned outline is framed along its sides, also where it is closed and has corners cut off', () => {
  const corners = [
    [0, 100],
    [0, 2900],
    [100, 3000],
    [1200, 3000],
    [1200, 0],
    [100, 0],
    [0, 100],
  ].map(([x, y]) => new Vector3(x, y, 0).applyEuler(new Euler(0.3, 0.2, 0.5)))
  // A line has no faces to take a frame from, so its sides have to be found from the points.
  const outline = new Line(new BufferGeometry().setFromPoints(corners))
  expect(sizesOf(outline)).toEqual({ 长: expect.closeTo(3000, 2), 宽: expect.closeTo(1200, 2) })
})

test('only the side is unsure that has a column of 30 facets between two of them, not between two corners', () => {
  // The facets are 12° apart. Across two corners the column is 300 wide; across two flat facets it
  // is about 298.4, and there the corner normals lean 6° off the axis, which axesBentBeyond counts
  // as bending further out.
  const column = new Mesh(new CylinderGeometry(150, 150, 3000, 30).rotateX(Math.PI / 2).rotateZ(0.05))
  column.userData['objectType'] = 'Extrusion'
  const approximate = () =>
    computeMinimumBox([column], anything)!.dimensions.map(({ isApproximate }) => isApproximate)
  expect(approximate()).toEqual([false, true, false])
  column.userData['objectType'] = 'Mesh'
  expect(approximate()).toEqual([false, false, false])
})

test('a tube of few facets is as wide as the rims that the file knows', () => {
  const tube = new Mesh(new CylinderGeometry(300, 300, 2500, 24).rotateX(Math.PI / 2).rotateZ(0.05))
  // Three places on the circle, the first repeated to close it. They span just 450 along X, and
  // the drawn facets lie about 594.9 apart, so the full 600 has to come from the bend.
  const rim = [0, 1, 2, 3].flatMap((third) => {
    const angle = (third * 2 * Math.PI) / 3
    return [300 * Math.cos(angle), 300 * Math.sin(angle), 1250]
  })
  tube.geometry.userData['tavikFileEdges'] = {
    count: 0,
    positions: { array: Float32Array.from(rim) },
    edges: [4, 600 * Math.PI, 300, 2],
  }
  tube.userData['objectType'] = 'Extrusion'
  expect(sizesOf(tube)).toEqual({
    长: expect.closeTo(600, 2),
    宽: expect.closeTo(600, 2),
    高: expect.closeTo(2500, 2),
  })
})

test('a turned façade of thousands of panels is framed along them', () => {
  // Rows of 100 panels, 70 of them, make 100 by 210. At 36 corners each, collectPoints takes one
  // in 21 of the 252,000, while the best frames are measured with all.
  const panels = Array.from({ length: 7000 }, (_, number) => {
    const geometry = new BoxGeometry(1, 0.04, 3).translate(number % 100, 0, 3 * Math.floor(number / 100))
    return new Mesh(geometry.rotateZ(0.4).translate(500, 300, 0))
  })
  const sizes = sizesOf(...panels)
  expect(sizes['长']).toBeCloseTo(100, 2)
  expect(sizes['宽']).toBeCloseTo(0.04, 3)
  expect(sizes['高']).toBeCloseTo(210, 2)
})

test('hidden parts and overlays are not measured; with nothing else there is no box', () => {
  const group = new Group()
  const hidden = new Mesh(new SphereGeometry(100))
  hidden.visible = false
  const overlay = new Mesh(new SphereGeometry(100))
  overlay.userData.tavikEdgeOverlay = true
  group.add(turnedBox(1, 2, 3), hidden, overlay)
  const box = computeMinimumBox([group], ({ visible }) => visible)!
  expect(box.edges).toHaveLength(12)
  expect(box.dimensions.map(({ value }) => Math.round(value * 1000))).toEqual([2000, 1000, 3000])
  // The callback refuses the hidden sphere, the overlay goes by its mark, and the last mesh has no
  // positions.
  expect(
    computeMinimumBox([hidden, overlay, new Mesh(new BufferGeometry())], ({ visible }) => visible),
  ).toBeNull()
})
