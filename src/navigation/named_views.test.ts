/*
 * Applies named views on a recording app and reads back what the active camera, the orbit controls
 * and the preset in the session have become. The views come in by two roads: as records on a
 * model's userData, read by readFileNamedViews, or as stored views put through normalizeNamedView.
 * The viewport is 400 by 800, an aspect of 0.5, and the expected heights rest on that. A current
 * model has to be set before a view is applied, because applyNamedView turns back without one.
 */
import { Box3, Group, Vector3 } from 'three'
import { beforeEach, expect, test } from 'vitest'
import { viewRecord } from '../../tests/support/decoded_records.ts'
import { createFakeUi } from '../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import type { ViewportRecord } from '../base/model/decoded_document.ts'
import type { PointTuple } from '../base/model/decoded_objects.ts'
import { orthographicVisibleHeight } from '../base/view/camera_math.ts'
import { normalizeNamedView } from '../base/view/named_view_record.ts'
import { createSceneBounds } from '../display/scene_bounds.ts'
import { internalsOf } from '../views/orbit_internals.ts'
import { createMainView } from './main_view.ts'
import { createNamedViews } from './named_views.ts'
import { createUncovering } from './uncovering.ts'

let namedViews: ReturnType<typeof createNamedViews>
let mainView: ReturnType<typeof createMainView>
let app: ReturnType<typeof createRecordingApp>['app']

beforeEach(() => {
  app = { ...createRecordingApp().app, ui: createFakeUi() }
  Object.assign(app.ui.viewport, { clientWidth: 400, clientHeight: 800 })
  Object.assign(app.ui.canvas, { ownerDocument: new EventTarget() })
  app.session.views.orbitControls.domElement = app.ui.canvas
  app.session.display.modelBounds.copy(new Box3(new Vector3(0, 0, 0), new Vector3(30, 40, 0)))
  mainView = createMainView(app)
  namedViews = createNamedViews(app, mainView, createUncovering(app))
})

/**
 * Also gives the session a model. Used as the argument of applyNamedView it runs first, so the
 * model is there in time.
 */
function fileView(viewport: Partial<ViewportRecord>) {
  app.session.opened.currentModel = new Group()
  app.session.opened.currentModel.userData['namedViews'] = [viewRecord('平面', viewport)]
  return namedViews.readFileNamedViews()[0]!
}

test('a parallel view of the file shows as much as its frustum', () => {
  namedViews.applyNamedView(
    fileView({
      cameraLocation: [5, 5, 100],
      targetPoint: [5, 5, 0],
      // The near plane was at the camera.
      cameraAngle: 1.5706,
      isPerspectiveProjection: false,
      frustumSize: [20, 30],
    }),
  )
  // In a viewport half as wide as it is high, a frustum 20 wide needs a height of 20 / 0.5 = 40.
  // Keeping its own height of 30 would show only 15 of the 20.
  expect(orthographicVisibleHeight(app.session.views.activeCamera)).toBe(40)
})

test('in a saved view the tools go by the size of what shows, not of what was shown when the file was opened', () => {
  const { display, opened } = app.session
  const [slab, site] = [10, 5000].map((size) => new Box3(new Vector3(), new Vector3(size, size, 1)))
  const records = [slab, site].map((box) => ({ box, type: 'Mesh', object: new Group() }))
  Object.assign(opened, { objectRecords: records })
  // The slab is 10 units wide and the site 5000. With the site not visible, the working bounds
  // have to come down to the slab.
  app.opened.isVisibleInModel = (object) => object === records[0]!.object
  Object.assign(app.display, createSceneBounds(app))
  app.display.updateSceneBounds()
  namedViews.applyNamedView(fileView({ cameraLocation: [5, 5, 100], targetPoint: [5, 5, 0] }))
  expect(display.workingBounds).toEqual(slab)
})

/** A parallel view of a plan, as it comes back from storage. */
function storedPlan(changes: object = {}) {
  // Looks straight down from 90 units above the target, with y up on the screen.
  const plan = { projection: 'orthographic', position: [3, 4, 90], target: [3, 4, 0], up: [0, 1, 0] }
  // The changes are spread last, so a key given as undefined wipes out the plan's own value. The
  // row without an up relies on this.
  return normalizeNamedView({ ...plan, orthographicVisibleHeight: 30, ...changes })
}

// The third value is the up expected on the screen. The last row is off by 0.009 over a height of
// 90, a ten-thousandth of a radian, and names z as up, yet has to count as a plan with y on top.
test.each<[string, changes: object, up: number[]]>([
  ['as the top view shows it', {}, [0, 1, 0]],
  ['with the east on top', { up: [1, 0, 0] }, [1, 0, 0]],
  ['without a word on what was up', { up: undefined }, [0, 1, 0]],
  [
    'that an earlier version leaned a hair to the side',
    { position: [3, 4 - 0.009, 90], up: [0, 0, 1] },
    [0, 1, 0],
  ],
])('a plan %s stays a plan, also when a tool starts', (_, changes, up) => {
  app.session.opened.currentModel = new Group()
  namedViews.applyNamedView(storedPlan(changes))
  // Without a preset this renews the finger and mouse mapping and must leave the camera where the
  // view put it.
  mainView.applyViewPreset()
  const { activeCamera, orbitControls, singleViewPreset } = app.session.views
  expect([singleViewPreset, orbitControls.enableRotate]).toEqual(['top', false])
  expect(orthographicVisibleHeight(activeCamera)).toBe(30)
  expect(orbitControls.target.distanceTo({ x: 3, y: 4, z: 0 })).toBeLessThan(1e-9)
  // The camera's own y axis carried into the world is what really points up on the screen;
  // camera.up is just what lookAt was given to work with.
  const screenUp = new Vector3(0, 1, 0).applyQuaternion(activeCamera.quaternion)
  expect(screenUp.distanceTo(new Vector3(...up))).toBeLessThan(1e-9)
})

test('a parallel view from any other side turns freely, and stays parallel when a tool starts', () => {
  app.session.opened.currentModel = new Group()
  namedViews.applyNamedView(storedPlan({ position: [50, -50, 40], up: [0, 0, 1] }))
  mainView.applyViewPreset()
  const { activeCamera, orbitControls, singleViewPreset } = app.session.views
  expect([singleViewPreset, orbitControls.enableRotate]).toEqual(['iso', true])
  expect(orthographicVisibleHeight(activeCamera)).toBe(30)
  mainView.applyViewPreset('iso')
  // Asking for the preset by name goes back to perspective, for which the height is null. The
  // camera is read from the session again, because the one taken above is still the parallel one.
  expect(orthographicVisibleHeight(app.session.views.activeCamera)).toBeNull()
})

test.each(['orthographic', 'perspective'] as const)(
  'what a %s view showed on a wide screen is all there on an upright one',
  (projection) => {
    app.session.opened.currentModel = new Group()
    const view = {
      projection,
      position: [0, -50, 0],
      target: [0, 0, 0],
      fov: 45,
      orthographicVisibleHeight: 40,
    }
    namedViews.applyNamedView(normalizeNamedView({ ...view, aspect: 2 }))
    const { activeCamera } = app.session.views
    // Half the width seen at the target with an aspect of 2. Parallel: a height of 40 is 80 wide,
    // so 40. Perspective: from 50 away, half of 45 degrees gives 50 * tan(22.5°) = 20.7 of half
    // height, so 41.4 across.
    const halfWidth = projection === 'orthographic' ? 40 : 2 * 50 * Math.tan(Math.PI / 8)
    Object.assign(activeCamera, { aspect: 0.5 })
    activeCamera.updateProjectionMatrix()
    activeCamera.updateMatrixWorld()
    // A projected x of 1 is the very edge of the picture, so the old border still lies on the
    // border, neither cut off nor moved inwards.
    expect(Math.abs(new Vector3(halfWidth, 0, 0).project(activeCamera).x)).toBeCloseTo(1)
  },
)

test.each<[string, location: PointTuple, up: PointTuple]>([
  ['from the side', [0, -10, 10], [0, 1, 1]],
  ['from above, with the east on top', [0, 0, 10], [1, 0, 0]],
])('a view %s stays as it was saved, and turning it never tips the model over', (_, location, up) => {
  namedViews.applyNamedView(fileView({ cameraLocation: location, targetPoint: [0, 0, 0], cameraUp: up }))
  const { activeCamera, orbitControls } = app.session.views
  const screenUp = new Vector3(0, 1, 0).applyQuaternion(activeCamera.quaternion)
  // An up of [0, 1, 1] is square to the view direction [0, 1, -1], so it can show on the screen
  // unchanged once it is brought to length 1.
  expect(screenUp.distanceTo(new Vector3(...up).normalize())).toBeLessThan(1e-3)

  // Spherical takes radius, polar angle, azimuth: a turn of -0.5 up and down and 1 around, left
  // pending as a drag would leave it, for update() to carry out.
  internalsOf(orbitControls)._sphericalDelta.set(0, -0.5, 1)
  orbitControls.update()
  const right = new Vector3(1, 0, 0).applyQuaternion(activeCamera.quaternion)
  // A right axis without a z part is level, so the camera has not rolled.
  expect(right.z).toBeCloseTo(0)
})
