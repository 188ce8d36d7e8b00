/*
 * Opens files with saved cameras in a navigation built on a recording app, and checks where the
 * perspective camera ends up. A saved view that shows the model well keeps its position; otherwise
 * the model is framed from the same side, or from the iso side where that one is of no use. Before
 * each test the app gets a cube of 10 as its visible bounds and its only object. Tests that need
 * other contents change these before they call `open`, which applies the view at once.
 */
import { Box3, BoxGeometry, type BufferGeometry, CylinderGeometry, Group, Mesh, Vector3 } from 'three'
import { beforeEach, expect, test } from 'vitest'
import { viewRecord } from '../../tests/support/decoded_records.ts'
import { createFakeUi } from '../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import type { App } from '../app.ts'
import type { PointTuple } from '../base/model/decoded_objects.ts'
import { viewDirections } from '../base/view/view_directions.ts'
import { createSceneBounds } from '../display/scene_bounds.ts'
import { createNavigation } from './index.ts'

let app: App
const building = new Box3(new Vector3(0, 0, 0), new Vector3(10, 10, 10))
const middle = building.getCenter(new Vector3())

// The picture is upright, 400 by 800, so its aspect is 0.5 and the lens angle of the file counts
// across the width. Navigation is built after the scene bounds are in place.
beforeEach(() => {
  const { app: recording } = createRecordingApp()
  app = { ...recording, ui: createFakeUi() }
  Object.assign(app.ui.viewport, { clientWidth: 400, clientHeight: 800 })
  Object.assign(app.opened, { isVisibleInModel: () => true })
  Object.assign(app.display, createSceneBounds(app))
  Object.assign(app.navigation, createNavigation(app))
  Object.assign(app.ui.canvas, { ownerDocument: new EventTarget() })
  const state = app.session.display
  app.session.views.orbitControls.domElement = app.ui.canvas
  state.visibleBounds.copy(building)
  state.visibleBoundsStale = false
  app.session.views.perspectiveCamera.aspect = 0.5
  app.session.opened.objectRecords = [recordOf(new BoxGeometry(10, 10, 10), middle)]
})

/**
 * The box is taken after the move, so it lies around `at`: a cube of 10 at the middle reaches from
 * 0 to 10.
 */
function recordOf(geometry: BufferGeometry, at: Vector3) {
  const object = new Mesh(geometry)
  object.position.copy(at)
  return { object, box: new Box3().setFromObject(object) } as never
}

/**
 * A parallel view stands first in the list, so the right one has to be found by its projection and
 * not by its place. The result is false when the file has no usable view.
 */
function open(
  cameraLocation: PointTuple,
  targetPoint: PointTuple,
  cameraUp: PointTuple = [0, 0, 1],
  name = 'Perspective',
): boolean {
  const model = new Group()
  const parallel = { cameraLocation: [0, 0, 50] as PointTuple, isPerspectiveProjection: false }
  const view = viewRecord(name, { cameraLocation, targetPoint, cameraUp })
  model.userData = { views: [viewRecord('Top', parallel), view] }
  app.session.opened.currentModel = model
  return app.navigation.applyFilePerspectiveView()
}

// Names that stand for no preset fall back to the first perspective view. The camera is level and
// 30 away from the middle, so nothing moves it aside.
test.each(['Perspective', '透视', 'Prospettica'])(
  'a saved view that shows the model well is kept, also when its name is %s',
  (name) => {
    expect(open([5, -25, 5], middle.toArray(), [0, 0, 1], name)).toBe(true)
    const { position } = app.session.views.perspectiveCamera
    expect(position.distanceTo(new Vector3(5, -25, 5))).toBeLessThan(1e-9)
  },
)

// The last column is camera minus target, as 5 - 200 = -195 in the first row. Its z is above 0 in
// these rows, so the side is kept while the target becomes the middle.
test.each<[string, PointTuple, PointTuple, PointTuple]>([
  ['looks past the model', [5, -25, 9], [200, -20, 5], [-195, -5, 4]],
  ['shows a corner of it', [12, -8, 16], [9, 1, 9], [3, -9, 7]],
  ['shows it as a speck', [5, -900, 305], middle.toArray(), [0, -905, 300]],
])('a saved view that %s gives way to the whole model from that side', (_how, from, to, side) => {
  expect(open(from, to)).toBe(true)
  const { perspectiveCamera, orbitControls } = app.session.views
  expect(orbitControls.target).toEqual(middle)
  const direction = perspectiveCamera.position.clone().sub(middle).normalize()
  expect(direction.distanceTo(new Vector3(...side).normalize())).toBeLessThan(1e-6)
})

// Both tops have a box diagonal of about 14.1, more than half of the model's 17.3, so they are
// checked on their own by their vertices. Box corners reach 7.07 from the middle, the round rim
// only 5.
test.each([
  ['a table top that is cut off', new BoxGeometry(10, 10, 0.1), false],
  [
    'a round one, of which only the box is cut off',
    new CylinderGeometry(5, 5, 0.1).rotateX(Math.PI / 2),
    true,
  ],
])('many small parts do not outvote %s', (_which, top, isKept) => {
  // Their diagonal of about 7.1 is below the 8.7 that makes a part large. The top holds just 8 of
  // the 1608 box corners.
  const small = Array.from({ length: 200 }, () => recordOf(new BoxGeometry(5, 5, 1), middle))
  app.session.opened.objectRecords = [recordOf(top, middle), ...small]
  // Across the picture lies a diagonal of the box.
  const above: PointTuple = [6, 6, 23]
  open(above, middle.toArray())
  const { position } = app.session.views.perspectiveCamera
  expect(position.distanceTo(new Vector3(...above)) < 1e-9).toBe(isKept)
})

// In the first row the camera moves from y = 5 to 4.9975, a hair against its up vector. An up
// vector with z below 0 mirrors the camera about the target, from y = 6 to 4. Without these steps
// the world's up would leave the turn open or put the picture on its head.
test.each<[string, PointTuple, PointTuple]>([
  ['straight down', [5, 5, 30], [0, 1, 0]],
  ['a little past straight down', [5, 6, 30], [0, 0.99, -0.04]],
  ['past straight down and past the drawing', [105, 6, 30], [0, 0.99, -0.04]],
])('a drawing seen %s has the same side on top as in the file', (_how, from, up) => {
  open(from, [from[0], 5, 5], up)
  const { perspectiveCamera } = app.session.views
  const screenUp = new Vector3(0, 1, 0).applyQuaternion(perspectiveCamera.quaternion)
  expect(screenUp.dot(new Vector3(0, 1, 0))).toBeGreaterThan(0.98)
})

// The sheet has no thickness, and the view rises 1 over 15, a slope of about 0.07 where 0.15 is
// needed.
test('a drawing that was left looking along its sheet is seen from the usual side', () => {
  const sheet = new Box3(new Vector3(0, 0, 0), new Vector3(10, 10, 0))
  app.session.display.visibleBounds.copy(sheet)
  open([5, -10, 1], [5, 5, 0])
  const { perspectiveCamera, orbitControls } = app.session.views
  const side = perspectiveCamera.position.clone().sub(orbitControls.target).normalize()
  expect(side.distanceTo(viewDirections.iso.direction as Vector3)).toBeLessThan(1e-6)
})

// The target lies past the model, so the view is framed anew. Its side has z = -35, and the iso
// direction takes its place.
test('nobody is shown a model from below', () => {
  open([5, -25, -30], [200, -20, 5])
  expect(app.session.views.perspectiveCamera.position.z).toBeGreaterThan(middle.z)
})

// Camera and target on one spot give no direction. The lens is reset before that is found out, so
// the 45 degrees are back although the call returns false.
test('a file without a usable view leaves the choice to the page, and the lens of the former file is gone', () => {
  const { perspectiveCamera } = app.session.views
  open([5, -25, 5], middle.toArray())
  expect(perspectiveCamera.fov).not.toBe(45)
  expect(open([1, 1, 1], [1, 1, 1])).toBe(false)
  expect(perspectiveCamera.fov).toBe(45)
})

// The stray point lies 300 above the line of sight and the model about 300 below it, so together
// they could pass for a filled picture. Outside the visible bounds, the point is not counted.
test('a saved view of a model as a speck beside something that strayed far away is not kept', () => {
  app.session.opened.objectRecords.push(recordOf(new BoxGeometry(0, 0, 0), new Vector3(5, 5, 605)))
  open([5, -700, 305], [5, 5, 305])
  expect(app.session.views.orbitControls.target).toEqual(middle)
})
