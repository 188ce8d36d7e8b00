/*
 * Runs the real navigation, scene bounds and mark list on a recording app and checks the cameras
 * of the four views as they are fitted, resized, enlarged, linked and saved. The modules meet in
 * the app's session: the tests set bounds, targets and markups there and read the results from it.
 * Markups are kept as fractions of their view, so whenever a view changes shape or scale they have
 * to move along to stay on the same point of the model. The expected numbers start from cells of
 * 200 by 300 and a model of 10 by 20 by 30.
 */
import { Box3, type Camera, Group, Vector3 } from 'three'
import { beforeEach, expect, test, vi } from 'vitest'
import { createFakeUi } from '../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import type { App } from '../app.ts'
import { orthographicVisibleHeight, setOrthographicVisibleHeight } from '../base/view/camera_math.ts'
import { viewDirections } from '../base/view/view_directions.ts'
import { VIEW_KEYS } from '../base/view/view_keys.ts'
import { createSceneBounds } from '../display/scene_bounds.ts'
import { createMarkList } from '../mark_list/index.ts'
import { createNavigation } from './index.ts'

let app: App

beforeEach(() => {
  const { app: recording } = createRecordingApp()
  app = { ...recording, ui: createFakeUi() }
  Object.assign(app.ui.viewport, { clientWidth: 400, clientHeight: 800 })
  // Assigned into the objects the app already has, so whoever took hold of app.display or
  // app.navigation before gets the real functions too.
  Object.assign(app.display, createSceneBounds(app))
  Object.assign(app.navigation, createNavigation(app))
  Object.assign(app.markList, createMarkList(app))
  Object.assign(app.ui.canvas, { ownerDocument: new EventTarget() })
  app.session.views.orbitControls.domElement = app.ui.canvas
  const { display, opened } = app.session
  opened.currentModel = new Group()
  // Set by hand, because the model is an empty group with nothing to measure; the flag below marks
  // the bounds as current.
  display.visibleBounds.set(new Vector3(0, 0, 0), new Vector3(10, 20, 30))
  display.visibleBoundsStale = false
  // Comes after the bounds, because this first sizing also fits the views: the tests find them
  // aimed at the middle of the model without a further call.
  for (const view of VIEW_KEYS) app.navigation.resizeQuadViewCamera(view, 200, 300)
})

test('every view shows the whole model from its side', () => {
  const { quadViewCameras, quadViewControls } = app.session.views
  for (const view of VIEW_KEYS) {
    const camera = quadViewCameras[view]
    const { target } = quadViewControls[view]
    expect(target).toEqual(new Vector3(5, 10, 15))
    const side = camera.position.clone().sub(target).normalize()
    // From the target towards the camera is the side from which the view looks.
    expect(side.distanceTo(viewDirections[view].direction as Vector3)).toBeLessThan(1e-6)
    for (const corner of [new Vector3(0, 0, 0), new Vector3(10, 20, 30)]) {
      const { x, y, z } = corner.project(camera)
      // Below 1 in z as well, so the corners also lie between the near and the far plane.
      expect(Math.max(Math.abs(x), Math.abs(y), Math.abs(z))).toBeLessThan(1)
    }
  }
})

test('a cell of another shape shows as much of the model along its shorter side, and the same again when turned back', () => {
  const { front } = app.session.views.quadViewCameras
  const before = orthographicVisibleHeight(front)!
  const arrow = {
    id: 'a',
    type: 'arrow',
    color: '#ff0000',
    screenQuadView: 'front',
    x1: 0.3,
    y1: 0.6,
  } as const
  // Two copies that differ in their view: the one in front has to move, the one in top must not.
  app.session.markList.markupRecords.push({ ...arrow }, { ...arrow, screenQuadView: 'top' })
  app.navigation.resizeQuadViewCamera('front', 400, 150)
  // The shorter side was the width of 200 and is now the height of 150. It showed 200 / 300 of the
  // old height in model units, and that is what the new height has to show.
  expect(orthographicVisibleHeight(front)).toBeCloseTo((before * 200) / 300)
  // As many model units from the middle as before.
  const [marked, elsewhere] = app.session.markList.markupRecords
  // With h as the old visible height, the width grows from 2h/3 to 16h/9, so 0.2 left of the
  // middle shrinks by 3/8 to 0.075 and x1 becomes 0.425. The height falls from h to 2h/3, so 0.1
  // below the middle grows by 3/2 to 0.15 and y1 becomes 0.65.
  expect(marked).toMatchObject({
    x1: expect.closeTo(0.5 - (0.2 * 3) / 8),
    y1: expect.closeTo(0.5 + 0.1 * 1.5),
  })
  expect(elsewhere).toMatchObject({ x1: 0.3, y1: 0.6 })
  app.navigation.resizeQuadViewCamera('front', 200, 300)
  expect(orthographicVisibleHeight(front)).toBeCloseTo(before)
})

/** The cells are wider than the single view is. */
function showFourViews() {
  vi.stubGlobal('document', { querySelectorAll: () => [] })
  vi.stubGlobal('window', globalThis)
  // Never calls back, so work put off to the next frame does not run in these tests.
  vi.stubGlobal('requestAnimationFrame', () => 0)
  app.navigation.setAxisGizmoActive = () => {}
  const covering = (top: number) => () => ({
    left: 0,
    top,
    right: 400,
    bottom: 800,
    width: 400,
    height: 800 - top,
  })
  app.ui.canvas.getBoundingClientRect = covering(0) as never
  // The toolbar lies over the canvas from 300 down to 800, which leaves 300 of its 800 pixels
  // free.
  app.ui.toolbar.getBoundingClientRect = covering(300) as never
  const state = app.session.views
  // Hands back the session's own object, not a copy, so later reads of the active camera see what
  // enlarging has changed.
  return Object.assign(state, { quadViewActive: true, activeQuadView: 'front' })
}

test('a view that is enlarged fills the screen, whatever lies over that: a picture may be taken of it', () => {
  const state = showFourViews()
  const height = orthographicVisibleHeight(state.quadViewCameras.front)!
  app.navigation.maximizeQuadView('front')
  // The cell showed 2/3 of its height across. To keep that width at the viewport's aspect of 1/2
  // the height has to be 4/3 of what it was, which is 800 / 600. The part under the toolbar counts
  // as well.
  expect(orthographicVisibleHeight(state.activeCamera)).toBeCloseTo((height * 800) / 600)
})

test('what was drawn over one of the four views points at the same place when it is enlarged, or saved and brought back', () => {
  const state = showFourViews()
  app.navigation.resizeQuadViewCamera('front', 300, 200)
  /** Where a point of the model shows, as fractions of the view. */
  const placeIn = (camera: Camera) => {
    const { x, y } = new Vector3(10, 0, 30).project(camera)
    // Projected values run from -1 to 1 with y upwards, markups from 0 to 1 with y downwards,
    // hence the minus for y.
    return { x1: expect.closeTo((1 + x) / 2), y1: expect.closeTo((1 - y) / 2) }
  }
  const { x: across, y: upward } = new Vector3(10, 0, 30).project(state.quadViewCameras.front)
  const arrow = { id: 'a', type: 'arrow', color: '', x1: (1 + across) / 2, y1: (1 - upward) / 2 } as const
  app.markList.addMarkups([{ ...arrow, screenQuadView: 'front' }])
  // Front is the active one of the four here, so without arguments its camera is the one saved.
  const saved = app.navigation.currentCameraAsNamedView()
  // A deep copy from before the enlarging, so that moving the live records can't reach it.
  const stored = structuredClone(app.session.markList.markupRecords)
  // The record of the view it was drawn in has to follow too: its visible height is compared with
  // that of the camera after each move.
  app.session.markList.markupRecords[0]!.drawnIn = { ...saved, view: 'front' }
  const showsAsMuchAs = (camera: Camera) => ({
    orthographicVisibleHeight: expect.closeTo(orthographicVisibleHeight(camera)!),
  })

  app.navigation.maximizeQuadView('front')
  const placeAndView = (camera: Camera) => [{ ...placeIn(camera), drawnIn: showsAsMuchAs(camera) }]
  expect(app.session.markList.markupRecords).toMatchObject(placeAndView(state.activeCamera))
  // The phone is turned while it is.
  const { clientWidth: width, clientHeight: height } = app.ui.viewport
  Object.assign(app.ui.viewport, { clientWidth: height, clientHeight: width })
  // From an aspect of 0.5 to one of 2. The way back to the small cell has to come out right
  // although the screen changed shape in between.
  app.markList.moveMarkupsWithView(width / height, height / width)
  app.markList.returnEnlargedMarkups()
  Object.assign(app.ui.viewport, { clientWidth: width, clientHeight: height })
  expect(app.session.markList.markupRecords).toMatchObject(placeAndView(state.quadViewCameras.front))
  // Looks elsewhere first, so that the saved view really has to bring the camera back.
  app.navigation.applyViewPreset('top')
  app.navigation.applyNamedView(saved)
  app.markList.restoreMarkups(stored, saved.aspect, 'snapshot')
  expect(app.session.markList.markupRecords).toMatchObject([placeIn(state.activeCamera)])
})

test('linked views take over place and scale, but leave each other their side', () => {
  const { session } = app
  session.shell.displaySettings.quadViewsLinked = true
  // A view that isn't initialized is passed over by the linking, so its target has to stay where
  // it was.
  session.navigation.quadViewStates.right.initialized = false
  const rightTarget = session.views.quadViewControls.right.target.clone()
  setOrthographicVisibleHeight(session.views.quadViewCameras.top, 30, 200 / 300)
  session.views.quadViewControls.top.target.set(1, 2, 3)

  app.navigation.syncLinkedQuadViews('top')
  const { front, iso } = session.views.quadViewControls
  expect(orthographicVisibleHeight(session.views.quadViewCameras.front)).toBeCloseTo(30)
  expect(front.target).toEqual(new Vector3(1, 2, 3))
  expect(iso.target).toEqual(new Vector3(1, 2, 3))
  const toCamera = session.views.quadViewCameras.front.position.clone().sub(front.target).normalize()
  // The front view looks from the negative y side; taking over the top view's target and scale
  // must not turn it.
  expect(toCamera.y).toBeCloseTo(-1)
  expect(session.views.quadViewControls.right.target).toEqual(rightTarget)
})

test('with nothing to see the views fit a unit cube', () => {
  const state = app.session.views
  app.session.display.visibleBounds.makeEmpty()
  expect(app.navigation.fitQuadViewToBounds('top')).toBe(true)
  expect(state.quadViewControls.top.target).toEqual(new Vector3())
  // Without a box, empty bounds fall back to a cube around the origin and the fit succeeds. An
  // empty box that is handed in is refused instead.
  expect(app.navigation.fitQuadViewToBounds('top', new Box3())).toBe(false)
})
