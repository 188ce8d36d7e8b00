/*
 * Draws curves on surfaces through the whole app, with taps as a finger would make them, and
 * measures the points of the result. One helper turns places in the model into taps and returns
 * the drawn points, and another measures how far these lie above the outermost surface. The tests
 * then check that the curve stays on what is seen, keeps smooth, and crosses holes and joints
 * without falling through.
 */
import {
  BoxGeometry,
  type BufferGeometry,
  CylinderGeometry,
  DoubleSide,
  type Line,
  type Mesh,
  MeshStandardMaterial,
  type Object3D,
  PlaneGeometry,
  Raycaster,
  RingGeometry,
  SphereGeometry,
  Vector3,
} from 'three'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { editedLayers, polysurface } from '../../../tests/support/edited_model.ts'
import { createWholeApp, stubPage } from '../../../tests/support/whole_app.ts'
import { bendAt, leastBend } from '../../base/geometry/bends.ts'
import type { Point3 } from '../../base/geometry/points.ts'
import { readLineWorldPoints } from '../../base/model/drawn_geometry.ts'

beforeEach(stubPage)
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/**
 * Takes over an edited object with its records and swaps in another shape. The material has two
 * sides, so rays also hit faces that point away, as on the dome that is inside out.
 */
function surface(geometry: BufferGeometry): Mesh {
  const mesh = polysurface(1)
  mesh.geometry = geometry
  mesh.material = new MeshStandardMaterial({ side: DoubleSide })
  return mesh
}

/** Taps these places of a model one after the other, seen from the front, the right and above, and finishes the curve. */
function drawOn(objects: readonly Object3D[], ...places: Point3[]): Vector3[] {
  const { app, openModel } = createWholeApp(() => {})
  const { navigation, views, edit, session } = app
  const model = openModel(editedLayers, ...objects)
  navigation.frameViewPreset('iso')
  // Pixels depend on the view, so whatever the change of view left waiting has to run before
  // places are projected.
  vi.runAllTimers()
  edit.startDrawingTool('interp-on-surface')
  for (const place of places) {
    const { x, y } = views.projectToLayerPixels(place)!
    session.shell.runningTool!.takeTap({ clientX: x, clientY: y, pointerId: 1, pointerType: 'touch' })
  }
  session.shell.runningTool!.finish!()
  // The given objects come first among the children, so the new curve is at the index that equals
  // their count.
  return readLineWorldPoints(model.children[objects.length] as Line)
}

/** How far a curve runs above what is seen from outside, between its points as well; below 0 it is hidden. */
function heightsAbove(surfaces: readonly Object3D[], points: readonly Vector3[], center: Vector3): number[] {
  const middles = points.slice(1).map((point, step) => point.clone().lerp(points[step]!, 0.5))
  return [...points, ...middles].map((point) => {
    // The ray starts 100 outside the point and looks back, so a hit at 100 means that the point
    // lies on the surface. A hit at 102 puts it 2 above, and one at 97 puts it 3 below, hidden.
    const outwards = point.clone().sub(center).setLength(100)
    const [hit] = new Raycaster(point.clone().add(outwards), outwards.normalize().negate()).intersectObjects([
      ...surfaces,
    ])
    return hit!.distance - 100
  })
}

const onDome = (...direction: Point3) => new Vector3(...direction).setLength(1000).toArray()
/**
 * An open tube, turned from the y axis to lie along z.
 */
const shellOf = (radius: number) =>
  surface(new CylinderGeometry(radius, radius, 3000, 96, 1, true).rotateX(Math.PI / 2))

// The center tells which way is outwards. For the floor it lies 3000 below, so that outwards means
// roughly up for floor and dome alike. The two shells of the thin sheet are 3 apart: a curve that
// slipped to the inner one would measure about -3 and fail.
test.each<[string, Object3D[], Point3[], center?: Point3]>([
  [
    'dome',
    [surface(new SphereGeometry(1000, 96, 48))],
    [onDome(0.8, -1, 0), onDome(0, -1, 1), onDome(0.3, -0.2, 1), onDome(1, 0.3, 0.6)],
  ],
  [
    'dome that was drawn inside out',
    [surface(new SphereGeometry(1000, 96, 48).scale(-1, 1, 1))],
    [onDome(0.8, -1, 0), onDome(0.3, -0.2, 1)],
  ],
  [
    'thin sheet',
    [shellOf(1500), shellOf(1497)],
    [
      [0, -1500, -500],
      [1500 * Math.SQRT1_2, -1500 * Math.SQRT1_2, 400],
    ],
  ],
  [
    'floor and up a dome that stands on it',
    [surface(new PlaneGeometry(6000, 6000)), surface(new SphereGeometry(1000, 96, 48))],
    [[1300, -1300, 0], onDome(0.1, -0.2, 1)],
    [0, 0, -3000],
  ],
  [
    'box and over its edge',
    [surface(new BoxGeometry(1000, 1000, 1000))],
    [
      [100, -100, 500],
      [200, -500, 100],
    ],
  ],
])('a curve on surfaces lies on a %s all the way, and is seen', (_, surfaces, places, center = [0, 0, 0]) => {
  const points = drawOn(surfaces, ...places)
  const heights = heightsAbove(surfaces, points, new Vector3(...center))
  expect(Math.min(...heights)).toBeGreaterThan(-1e-3)
  // It cuts short where a floor and a wall meet.
  expect(Math.max(...heights)).toBeLessThan(3)
  for (const place of places)
    expect(Math.min(...points.map((point) => point.distanceTo(new Vector3(...place))))).toBeLessThan(3)
})

// The straight way between the first two places passes x 0 at about y -171, well inside the hole
// of radius 300, so there is no surface to follow there.
test('on a flat surface it is smooth, also across a hole', () => {
  const ring = surface(new RingGeometry(300, 1500, 48))
  const points = drawOn([ring], [-800, -400, 0], [600, 0, 0], [700, 700, 0])
  const bends = points.slice(2).map((point, index) => bendAt(points[index]!, points[index + 1]!, point))
  expect(Math.max(...points.map(({ z }) => Math.abs(z)))).toBeLessThan(1e-6)
  // Some bend must be there, or the curve would be a straight line, but each must stay below the
  // least bend that counts as a corner.
  expect([Math.max(...bends) > 0.01, Math.max(...bends) < leastBend]).toEqual([true, true])
})

// Each panel is 1500 wide and set 758 from the middle, which leaves a gap from -8 to 8. The wall
// shows through it 200 behind, and a curve that followed the wall would leave z 0.
test('on panels it passes over the joint between them, and leaves out the wall behind', () => {
  const panel = (x: number) => surface(new PlaneGeometry(1500, 3000)).translateX(x)
  const wall = surface(new PlaneGeometry(4000, 4000)).translateZ(-200)
  const points = drawOn([panel(-758), panel(758), wall], [-700, -400, 0], [700, 400, 0])
  expect(Math.max(...points.map(({ z }) => Math.abs(z)))).toBeLessThan(1e-6)
})
