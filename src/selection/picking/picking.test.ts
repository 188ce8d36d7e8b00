/*
 * Checks what a tap means, from single rules up to whole taps. Some tests hand made-up hits to the
 * functions that choose or order them, others shoot rays straight down at flat lines and points to
 * try the thin raycasts, and one looks at which geometries get bounds trees. The last groups build
 * a small scene and tap in it, so that sight, locks and the search beside a surface work together
 * with the choice.
 */
import {
  BoxGeometry,
  BufferAttribute,
  BufferGeometry,
  Group,
  type Intersection,
  Line,
  LineSegments,
  Mesh,
  MeshBasicMaterial,
  type Object3D,
  Points,
  Raycaster,
  Vector3,
} from 'three'
import { describe, expect, test } from 'vitest'
import { createSceneApp } from '../../../tests/support/scene_app.ts'
import { createSectionScene } from '../../display/section/section_scene.ts'
import { choosePickedHit, sketchesBeforeWalls } from '../../navigation/core/pick_choice.ts'
import { raycastLine, raycastPoints } from '../core/thin_raycast.ts'
import { collectBoundsTreeCandidates } from './bounds_trees.ts'

/**
 * The cast hides that all other fields are missing: a rule that reads more, such as
 * `distanceToRay`, needs it added by the test.
 */
const hit = (object: Object3D, distance: number) =>
  ({ object, distance, point: new Vector3() }) as Intersection

// With the surface at 100 and a radius of 1, twelve radii end at 112: the line still wins at 111
// and loses at 113.
test.each([
  ['just behind a surface', 101, 'line'],
  ['within twelve radii', 111, 'line'],
  ['far behind it', 113, 'mesh'],
])('a line %s', (_place, distance, chosen) => {
  const [mesh, line] = [new Mesh(), new Line()]
  const picked = choosePickedHit([hit(mesh, 100), hit(line, distance)], 1, () => false)
  expect(picked?.object).toBe(chosen === 'line' ? line : mesh)
})

test('a text wins over a line, and of equals the nearer one', () => {
  const [mesh, line, text, farText] = [new Mesh(), new Line(), new Mesh(), new Mesh()]
  // Both texts lie behind the mesh and the line, so distance alone would choose neither; the
  // callback is what makes these plain meshes texts.
  const hits = [hit(mesh, 100), hit(line, 101), hit(text, 102), hit(farText, 103)]
  expect(choosePickedHit(hits, 1, (object) => object === text || object === farText)?.object).toBe(text)
  expect(choosePickedHit([], 1, () => false)).toBeNull()
})

test('what was sketched on a wall is hit before the wall, whatever it wears, and not through a thin one', () => {
  const wall = new Mesh()
  const sketch = new Mesh()
  // The mark sits on the material kept in `userData`, not on the one the mesh wears now.
  sketch.userData['tavikOriginalMaterial'] = new MeshBasicMaterial({ userData: { tavikIsSketch: true } })
  const nearest = (apart: number) =>
    sketchesBeforeWalls([hit(wall, 20_000), hit(sketch, 20_000 + apart)])[0]!.object
  expect(nearest(0.001)).toBe(sketch)
  expect(nearest(1)).toBe(wall)
})

/**
 * Four corners of a 10 by 5 rectangle, divided by the scale that the parent group multiplies in
 * again: in the world they stand in the same place for each scale. As segments they are two lines,
 * at y = 0 and y = 5.
 */
function thinObject(kind: new (geometry: BufferGeometry) => LineSegments | Points, scale: number) {
  const geometry = new BufferGeometry()
  const positions = [0, 0, 0, 10, 0, 0, 0, 5, 0, 10, 5, 0].map((value) => value / scale)
  geometry.setAttribute('position', new BufferAttribute(new Float32Array(positions), 3))
  const object = new kind(geometry)
  const instance = new Group().add(object)
  instance.scale.setScalar(scale)
  // Nothing is drawn here that would update the matrices, and a raycast would miss the scale of
  // the group.
  instance.updateMatrixWorld(true)
  return object
}

function shoot(x: number, y: number, radius: number) {
  const raycaster = new Raycaster(new Vector3(x, y, 100), new Vector3(0, 0, -1))
  raycaster.params.Line.threshold = radius
  raycaster.params.Points.threshold = radius
  return raycaster
}

// The upper line is at y = 5: a ray at 5.9 passes it at 0.9 and hits, one at 6.1 passes at 1.1 and
// must not. Index 2 is the first point of that second segment.
test.each([1, 25.4, 0.001])('the pick radius holds in a block inserted at %d', (scale) => {
  const lines = thinObject(LineSegments, scale) as LineSegments
  const hits: Intersection[] = []
  raycastLine.call(lines, shoot(4, 5.9, 1), hits)
  expect(hits).toHaveLength(1)
  expect(hits[0]).toMatchObject({ index: 2, object: lines })
  expect(hits[0]!.point.distanceTo(new Vector3(4, 5, 0))).toBeLessThan(1e-4)
  expect(hits[0]!.distance).toBeCloseTo(100)
  // Hits are added to the same array, so a length that stays 1 means that this ray added none.
  raycastLine.call(lines, shoot(4, 6.1, 1), hits)
  expect(hits).toHaveLength(1)

  const points = thinObject(Points, scale) as Points
  const pointHits: Intersection[] = []
  raycastPoints.call(points, shoot(10.5, 5, 1), pointHits)
  raycastPoints.call(points, shoot(8, 5, 1), pointHits)
  expect(pointHits.map(({ index }) => index)).toEqual([3])
})

// The finger at (4, 6) is √2 from the corner, the nearest place of the curve. About 300 of the
// 1000 steps lie within its radius of 3, yet fewer than 60 hits may come back, and step 500, which
// starts at the corner, must be one of them.
test('a fine curve is hit once where a finger can not tell its steps apart, at the nearest one and at its corners', () => {
  const steps = 1000
  // Runs up to a corner at (5, 5) and down again.
  const points = Array.from({ length: steps + 1 }, (_, at) => {
    const x = (10 * at) / steps
    return new Vector3(x, 5 - Math.abs(5 - x), 0)
  })
  const curve = new Line(new BufferGeometry().setFromPoints(points))
  const hits: Intersection[] = []
  raycastLine.call(curve, shoot(4, 6, 3), hits)
  expect(hits.length).toBeLessThan(60)
  const nearest = Math.min(...hits.map(({ distanceToRay }) => distanceToRay!))
  expect(nearest).toBeCloseTo(Math.SQRT2)
  expect(hits.map(({ index }) => index)).toContain(steps / 2)
})

// The draw range takes the first two entries of the index, points 3 and 0. Point 1 at (10, 0) is
// the third entry and not drawn. The hit names the point, 3, and not its place in the index, 0.
test('a thinned cloud is hit only where it is drawn', () => {
  const points = thinObject(Points, 1) as Points
  points.geometry.setIndex([3, 0, 1, 2])
  points.geometry.setDrawRange(0, 2)
  const hits: Intersection[] = []
  raycastPoints.call(points, shoot(10, 5, 1), hits)
  raycastPoints.call(points, shoot(10, 0, 1), hits)
  expect(hits.map(({ index }) => index)).toEqual([3])
})

test('trees go to the largest meshes first, until the budget is crossed', () => {
  const withTriangles = (count: number) => {
    const geometry = new BufferGeometry()
    geometry.setAttribute('position', new BufferAttribute(new Float32Array(9), 3))
    // Only the number of indices counts as size here, so their values can all stay zero.
    geometry.setIndex(new BufferAttribute(new Uint16Array(count * 3), 1))
    return geometry
  }
  const [large, middle, small] = [withTriangles(3000), withTriangles(2000), withTriangles(1000)]
  const root = new Group()
  for (const geometry of [small, large, middle, large, new BoxGeometry()]) root.add(new Mesh(geometry))
  // After 3000 triangles the budget of 4000 is not used up, so the 2000 still go in and cross it;
  // then it ends. The geometry that two meshes share is listed once.
  expect(collectBoundsTreeCandidates(root, 4000)).toEqual([large, middle])
  // All three together take 6000 of 9000: the box is left out although there is room for it.
  expect(collectBoundsTreeCandidates(root, 9000)).toEqual([large, middle, small])
})

// Both are equally far along the ray, and the worse one is listed first, so neither distance nor
// order can give the right answer.
test('of two lines in a drawing the one closer to the finger', () => {
  const [near, far] = [new Line(), new Line()]
  const hits = [
    { ...hit(far, 100), distanceToRay: 5 },
    { ...hit(near, 100), distanceToRay: 1 },
  ]
  expect(choosePickedHit(hits, 10, () => false)?.object).toBe(near)
})

// The axis runs inside the bar from x = -50 to 50 and sticks out up to 90 on both sides. Over the
// bar the axis is dropped as hidden; beside the bar no surface is hit at all, and the search
// beside a surface has to find it.
describe('a finger means what it sees', () => {
  const panel = new Mesh(new BoxGeometry(60, 2, 60).translate(150, 0, 0))
  const bar = new Mesh(new BoxGeometry(100, 20, 20))
  const axis = new Line(new BufferGeometry().setFromPoints([new Vector3(-90, 0, 0), new Vector3(90, 0, 0)]))
  axis.name = 'axis'
  bar.name = 'bar'
  panel.name = 'panel'

  test.each([
    ['on a bar', 0, 0, 'bar'],
    ['just beside it, with its axis closer than a line may be', 0, 15, 'bar'],
    ['farther beside it', 0, 24, 'bar'],
    ['on the axis where that sticks out', 80, 0, 'axis'],
    ['just beside a panel', 190, 0, 'panel'],
    ['beside everything', 0, 60, undefined],
  ])('%s', (_place, x, z, expected) => {
    const { app, pointerAt } = createSceneApp(bar, axis, panel)
    expect(app.selection.pickObjectAt(pointerAt(x, z))?.name).toBe(expected)
  })

  test('through a locked bar its axis can be reached', () => {
    const { app, pointerAt } = createSceneApp(bar, axis)
    // Replacing the method afterwards works because picking asks `opened` at each call. A locked
    // bar is dropped from the hits and also no longer hides its axis.
    app.opened.isEffectivelyLocked = (object) => object === bar
    expect(app.selection.pickObjectAt(pointerAt(0, 0))?.name).toBe('axis')
  })
})

// The model reaches from x = -60 to 60. At x = 20 it lies behind the plane, so only the lines of
// the frame count; at x = 75 there is none behind, and the whole face of the plane can be tapped.
test.each([
  ['through the frame, on the model', 20, 20, false],
  ['on a line of the frame', 20, 92, true],
  ['just outside of it', 20, 105, true],
  ['through the frame, beside the model', 75, 75, true],
])('a tap %s', (_place, x, z, isPlane) => {
  const { app, pointerAt } = createSceneApp(new Mesh(new BoxGeometry(120, 20, 400)))
  const { sectionPlaneHandle: handle } = app.session.display
  const scene = createSectionScene(app)
  scene.createSectionObjects()
  // This is 40 in front of the model's face at y = -10; a plane behind that face would be refused
  // as covered.
  handle.position.y = -50
  handle.rotation.x = Math.PI / 2
  handle.scale.set(200, 200, 1)
  scene.updateSectionPlaneMarker()
  scene.showSectionPlane(true)
  // Rays meet objects where their world matrices put them, and no frame is drawn to bring those up
  // to date.
  app.session.shell.scene.updateMatrixWorld()
  Object.assign(app.session.display, { sectionPlanePlaced: true })
  expect(app.selection.pickSectionPlane(pointerAt(x, z))).toBe(isPlane)
})
