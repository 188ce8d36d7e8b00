/*
 * Checks when a parallel view leaves out what stands before a focused box, and when that comes
 * back. A fresh app is built before each test with a wide wall some 490 units before a chair of 1
 * by 1 by 1, seen from the front. Hits are faked, so a test decides what hides the chair, while
 * scene bounds and navigation are the real ones. The outcome is read from clip space: what was
 * left out falls outside the near and far planes after the clip range has been updated.
 */
import { Box3, Group, Plane, Vector3 } from 'three'
import { beforeEach, expect, test } from 'vitest'
import { createFakeUi } from '../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import type { App } from '../app.ts'
import { normalizeNamedView } from '../base/view/named_view_record.ts'
import { createSceneBounds } from '../display/scene_bounds.ts'
import { createNavigation } from './index.ts'

let app: App
/**
 * Read by the faked hits at each call, so a test can take the wall away after the setup. Its box
 * stays in the scene bounds even then.
 */
let isWallThere: boolean
const wall = new Box3(new Vector3(-500, -500, 0), new Vector3(500, -490, 300))
const chair = new Box3(new Vector3(0, 0, 0), new Vector3(1, 1, 1))

beforeEach(() => {
  const { app: recording } = createRecordingApp()
  app = { ...recording, ui: createFakeUi() }
  Object.assign(app.ui.viewport, { clientWidth: 400, clientHeight: 800 })
  Object.assign(app.ui.canvas, { ownerDocument: new EventTarget() })
  app.session.views.orbitControls.domElement = app.ui.canvas
  app.session.opened.currentModel = new Group()
  app.session.opened.objectRecords = [wall, chair].map((box) => ({ box, object: new Group() })) as never
  // Uncovering asks the display for the visible bounds, to see how far the camera has to step
  // back, so these come from the two records above.
  Object.assign(app.display, createSceneBounds(app))
  Object.assign(app.navigation, createNavigation(app))
  app.opened.isVisibleInModel = () => true
  // Replaced after createNavigation, so that the assignment cannot overwrite it. Uncovering looks
  // the method up at each call and therefore meets the fake. The wall answers at each of the nine
  // probed places, well above the two that are needed.
  app.navigation.modelHitsAt = () => (isWallThere ? [{ point: new Vector3(0, -490, 0) }] : []) as never
  isWallThere = true
  app.navigation.frameViewPreset('front')
})

/** Whether the nearest of the wall lies between the planes of the view. */
function showsWall(camera = app.session.views.activeCamera) {
  app.navigation.updateCameraClipRange()
  // Projected depth runs from -1 at the near plane to 1 at the far one. The point is on the wall's
  // front face, at y = -500.
  return Math.abs(new Vector3(0, -500, 0).project(camera).z) < 1
}

test.each<[string, change: () => void]>([
  ['it is moved', () => app.session.views.activeCamera.position.setX(0.1)],
  ['it is zoomed', () => Object.assign(app.session.views.activeCamera, { zoom: 1.1 })],
  ['something is shown or hidden', () => app.navigation.coverFocus()],
  ['a cut goes', () => Object.assign(app.session.display.sectionPlaneState, { enabled: false })],
  ['a cut is moved', () => app.session.display.sectionClippingPlanes.splice(0, 1, new Plane())],
])('what was focused is seen without the wall before it, until %s', (_, change) => {
  const { sectionPlaneState, sectionClippingPlanes } = app.session.display
  sectionPlaneState.enabled = true
  // Keeps what has z >= -5, so neither box is cut. It is there because the planes count in the
  // remembered sight only while the cut is enabled, and two of the rows change them.
  sectionClippingPlanes.push(new Plane(new Vector3(0, 0, 1), 5))
  expect(showsWall()).toBe(true)
  app.navigation.frameCameraToBox(chair)
  // Asked twice because the check itself drops a remembered sight that no longer fits: the answer
  // must not change with the second update.
  expect([showsWall(), showsWall()]).toEqual([false, false])
  const { target } = app.session.views.orbitControls
  // Cloned, since the controls change their target in place. Covering again may move the camera
  // along its sight, but must not shift what it turns around.
  const before = target.clone()
  change()
  expect([showsWall(), showsWall()]).toEqual([true, true])
  expect(target).toEqual(before)
})

test('where nothing hides what was focused, nothing is left out', () => {
  isWallThere = false
  app.navigation.frameCameraToBox(chair)
  expect(showsWall()).toBe(true)
})

test('a panel right before a selected object hides it, too', () => {
  const [object, panel] = [new Group(), new Group()]
  const before = new Vector3(0, -0.01, 0)
  // The panel is 0.01 before the chair, whose diagonal is about 1.73. With nothing selected, the
  // tolerated room is 0.05 * 1.73, about 0.087, so the panel does not count. With the object
  // selected it is 0.001 * 1.73, about 0.0017, and the panel hides it.
  app.navigation.modelHitsAt = () =>
    [
      { point: before, object: panel },
      { point: new Vector3(), object },
    ] as never
  const isPanelLeftOut = () => {
    // Framed anew at each call, because the selection is taken into account only while the view is
    // brought to a box.
    app.navigation.frameCameraToBox(chair)
    app.navigation.updateCameraClipRange()
    return Math.abs(before.clone().project(app.session.views.activeCamera).z) > 1
  }
  expect(isPanelLeftOut()).toBe(false)
  app.session.opened.selectedMembers.add(object)
  expect(isPanelLeftOut()).toBe(true)
})

test('one of the four views shows what was focused in it until it is moved', () => {
  const { front } = app.session.views.quadViewCameras
  // The probes need the rectangle of this view's element; without an element there are no hits,
  // and nothing would be left out.
  app.views.quadViewInputElement = () => app.ui.canvas
  const draw = () => app.navigation.resizeQuadViewCamera('front', 200, 300)
  draw()
  expect(showsWall(front)).toBe(true)
  app.navigation.fitQuadViewToBounds('front', chair)
  draw()
  expect(showsWall(front)).toBe(false)
  app.session.views.quadViewControls.front.target.x += 0.1
  draw()
  expect(showsWall(front)).toBe(true)
})

/**
 * The camera stands between wall and chair, at y = -2. The wall is seen only if the camera steps
 * back out of the model.
 */
const fromInside = { projection: 'orthographic', position: [0, -2, 0], target: [0, 0, 0] }

test.each([
  ['of the file shows also what lies behind its camera', { source: 'rhino' }, true],
  ['that was saved shows all', { isFocusUncovered: false }, true],
  ['that was saved with something focused shows it again', { isFocusUncovered: true }, false],
  ['of an earlier version looks as it did', {}, false],
])('a parallel view %s', (_, record, isWhole) => {
  app.navigation.applyNamedView(normalizeNamedView({ ...fromInside, ...record }))
  expect(showsWall()).toBe(isWhole)
  // The flag must survive being read back from the view, so that saving it again gives the same
  // picture.
  expect(app.navigation.currentCameraAsNamedView().isFocusUncovered).toBe(!isWhole)
})
