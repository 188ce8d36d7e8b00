/*
 * Tests the single view through the assembled navigation: the camera swap between free and fixed
 * presets, turning and damping, and the framing of a box. It also covers the private OrbitControls
 * fields that the code relies on and the bounds of a drawing with texts alone. Each test gets a
 * fresh app with an upright 400 × 800 viewport, whose recorded calls show what the user was told.
 */
import { Box3, Group, Vector3 } from 'three'
import { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import { beforeEach, expect, test } from 'vitest'
import { createFakeUi } from '../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import type { App } from '../app.ts'
import { createSceneBounds } from '../display/scene_bounds.ts'
import { internalsOf, setOrbitControlsUpAxis } from '../views/orbit_internals.ts'
import { createNavigation } from './index.ts'

let app: App
let calls: ReturnType<typeof createRecordingApp>['calls']

beforeEach(() => {
  const recording = createRecordingApp()
  calls = recording.calls
  app = { ...recording.app, ui: createFakeUi() }
  Object.assign(app.ui.viewport, { clientWidth: 400, clientHeight: 800 })
  Object.assign(app.display, createSceneBounds(app))
  Object.assign(app.navigation, createNavigation(app))
  // Without a current model frameViewPreset returns before it frames anything or shows a message.
  app.session.opened.currentModel = new Group()
  Object.assign(app.ui.canvas, { ownerDocument: new EventTarget() })
  // The controls listen on the canvas already, so nothing waits for the end of an event.
  app.session.views.orbitControls.domElement = app.ui.canvas
})

test('the library still has the private fields that navigation depends on', () => {
  // These fields are not part of the library's public interface, so an update could rename them
  // without notice; this test would then fail first.
  const internals = internalsOf(new OrbitControls(app.session.views.perspectiveCamera))
  for (const field of [
    '_quat',
    '_quatInverse',
    '_sphericalDelta',
    '_panOffset',
    '_scale',
    '_performCursorZoom',
    '_pointers',
    '_pointerPositions',
    '_controlActive',
    'state',
    '_onPointerMove',
    '_onPointerUp',
  ]) {
    expect(internals).toHaveProperty(field)
  }
  // The library writes -1 for a control that is in no gesture.
  expect(internals.state).toBe(-1)
})

test('the top view shows the model as large as the free view did, and back again', () => {
  const { navigation, session } = app
  const { perspectiveCamera, orthographicCamera, orbitControls } = session.views
  // The distance to the origin is √(36 + 64) = 10. With a field of view of 45° the visible height
  // there is 2 · 10 · tan 22.5° ≈ 8.284, which the parallel camera must take over.
  perspectiveCamera.position.set(0, -6, 8)
  navigation.applyViewPreset('top')
  expect(session.views.activeCamera).toBe(orthographicCamera)
  expect(orthographicCamera.top - orthographicCamera.bottom).toBeCloseTo(8.284, 3)
  // The swap copies the free camera's position, (0, -6, 8); only this call moves it onto the axis,
  // at the same distance of 10.
  navigation.keepFixedViewAligned()
  expect(orthographicCamera.position.distanceTo(new Vector3(0, 0, 10))).toBeLessThan(1e-9)
  expect(orbitControls.enableRotate).toBe(false)

  navigation.applyViewPreset('iso')
  expect(session.views.activeCamera).toBe(perspectiveCamera)
  expect(perspectiveCamera.position.distanceTo(orbitControls.target)).toBeCloseTo(10)
})

test('applying the same preset again leaves the camera alone', () => {
  const { perspectiveCamera } = app.session.views
  perspectiveCamera.position.set(1, 2, 3)
  // With no preset given, the current one supplies the control mapping and the step that places
  // the camera is left out.
  app.navigation.applyViewPreset()
  expect(perspectiveCamera.position).toEqual(new Vector3(1, 2, 3))
})

test('a drag turns about the axis that was set last', () => {
  const { orbitControls, perspectiveCamera } = app.session.views
  perspectiveCamera.position.set(10, 0, 0)
  perspectiveCamera.up.set(0, 1, 0)
  // Setting the camera's up vector is not enough, since the controls work out their turning axis
  // from it when they are constructed.
  setOrbitControlsUpAxis(orbitControls, perspectiveCamera.up)
  internalsOf(orbitControls)._sphericalDelta.theta = 0.5
  orbitControls.update()
  expect(perspectiveCamera.position.y).toBeCloseTo(0)
  expect(Math.abs(perspectiveCamera.position.z)).toBeGreaterThan(1)
})

test.each([16, 50, 200])(
  'with a frame every %i ms the view comes to where the finger turned it in half a second',
  (frameMs) => {
    const { navigation, session } = app
    const { orbitControls, perspectiveCamera } = session.views
    perspectiveCamera.position.set(0, -10, 0)
    orbitControls.enableDamping = true
    // Sets the time from which the next frame is measured. It comes before the turn is entered, or
    // this step would already use up part of it.
    navigation.stepOrbit(1000)
    const start = orbitControls.getAzimuthalAngle()
    internalsOf(orbitControls)._sphericalDelta.theta = 0.5
    // Each step covers 1 − 0.92^frames of what is left. At 200 ms that is 12 frames and about
    // 0.63, so three steps leave some 5 % and turn by about 0.475. Steps of 50 ms end at the same
    // angle.
    for (let time = frameMs; time <= 600; time += frameMs) navigation.stepOrbit(1000 + time)
    expect(orbitControls.getAzimuthalAngle() - start).toBeGreaterThan(0.45)
  },
)

test.each(['iso', 'front'] as const)('framing in %s puts the whole box into the picture', (preset) => {
  const box = new Box3(new Vector3(1000, 2000, 0), new Vector3(9000, 2300, 3000))
  app.navigation.frameViewPreset(preset, box)
  const { activeCamera, orbitControls } = app.session.views
  // Projecting uses the inverse of the camera's world matrix, which has to be brought up to date
  // after the move.
  activeCamera.updateMatrixWorld()
  // Near and far affect only the projected depth; the x and y measured below do not depend on
  // them.
  activeCamera.near = 1
  activeCamera.far = 1e6
  activeCamera.updateProjectionMatrix()
  expect(orbitControls.target.distanceTo(box.getCenter(new Vector3()))).toBeLessThan(1e-6)
  // The three bits of i choose between min and max on x, y and z: 5 is binary 101 and gives max x,
  // min y, max z.
  const corners = [0, 1, 2, 3, 4, 5, 6, 7].map((i) =>
    new Vector3(
      i & 1 ? box.max.x : box.min.x,
      i & 2 ? box.max.y : box.min.y,
      i & 4 ? box.max.z : box.min.z,
    ).project(activeCamera),
  )
  const reach = Math.max(...corners.map(({ x, y }) => Math.max(Math.abs(x), Math.abs(y))))
  expect(reach).toBeLessThan(1)
  // A camera that is much too far away would also show the whole box, so a lower bound is needed.
  expect(reach).toBeGreaterThan(0.5)
})

test('nothing visible: the camera stays and the user is told', () => {
  const before = app.session.views.activeCamera.position.clone()
  // With no box given the whole model is meant, and its visible bounds are empty. The message is
  // shown before any preset is applied, which is why the camera keeps its place.
  app.navigation.frameViewPreset('iso')
  expect(calls).toContainEqual(['shell.showToast', '当前没有可见物件可供显示全部'])
  expect(app.session.views.activeCamera.position).toEqual(before)
})

test('a drawing of nothing but texts is framed too', () => {
  const member = new Group()
  Object.assign(app.opened, { isVisibleInModel: () => true })
  Object.assign(app.opened, { isSessionRemoved: () => false })
  app.session.opened.logicalAnnotations = [
    { members: [member], bounds: new Box3(), anchor: new Vector3(5, 5, 0), worldSpan: 0 } as never,
  ]
  // Bounds worked out before the annotation was added must not be reused.
  app.display.invalidateVisibleBounds()
  const box = app.display.currentVisibleBounds()
  // The text has neither bounds nor span, so its anchor (5, 5, 0) is widened by 1 to each side,
  // which gives the camera a box with a size.
  expect([box.min.toArray(), box.max.toArray()]).toEqual([
    [4, 4, -1],
    [6, 6, 1],
  ])
})
