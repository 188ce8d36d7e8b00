import { Box3, type Camera, Group, Vector3 } from 'three'
import { beforeEach, expect, test, vi } from 'vitest'
import { createFakeUi } from '../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import type { App } from '../app.ts'
import { orthographicVisibleHeight, setOrthographicVisibleHeight } from '../base/view/camera_math.ts'
import { viewDirections } from '../base/view/view_directions.ts'
import { VIEW_KEYS } from '../base/view/view_keys.ts'
import { createNavigation } from './index.ts'

let app: App

beforeEach(() => {
  const { app: recording } = createRecordingApp()
  app = { ...recording, ui: createFakeUi() }
  Object.assign(app.ui.viewport, { clientWidth: 400, clientHeight: 800 })
  Object.assign(app.navigation, createNavigation(app))
  Object.assign(app.ui.canvas, { ownerDocument: new EventTarget() })
  app.session.navigation.orbitControls.domElement = app.ui.canvas
  const { navigation, loading } = app.session
  loading.currentModel = new Group()
  navigation.visibleBounds.set(new Vector3(0, 0, 0), new Vector3(10, 20, 30))
  navigation.visibleBoundsStale = false
  for (const view of VIEW_KEYS) app.navigation.resizeQuadViewCamera(view, 200, 300)
})

test('every view shows the whole model from its side', () => {
  const { quadViewCameras, quadViewControls } = app.session.navigation
  for (const view of VIEW_KEYS) {
    const camera = quadViewCameras[view]
    const { target } = quadViewControls[view]
    expect(target).toEqual(new Vector3(5, 10, 15))
    const side = camera.position.clone().sub(target).normalize()
    expect(side.distanceTo(viewDirections[view].direction as Vector3)).toBeLessThan(1e-6)
    for (const corner of [new Vector3(0, 0, 0), new Vector3(10, 20, 30)]) {
      const { x, y, z } = corner.project(camera)
      expect(Math.max(Math.abs(x), Math.abs(y), Math.abs(z))).toBeLessThan(1)
    }
  }
})

test('a cell of another shape shows as much of the model along its shorter side, and the same again when turned back', () => {
  const { front } = app.session.navigation.quadViewCameras
  const before = orthographicVisibleHeight(front)!
  const arrow = {
    id: 'a',
    type: 'arrow',
    color: '#ff0000',
    screenQuadView: 'front',
    x1: 0.3,
    y1: 0.6,
  } as const
  app.session.field.markupRecords.push({ ...arrow }, { ...arrow, screenQuadView: 'top' })
  app.navigation.resizeQuadViewCamera('front', 400, 150)
  expect(orthographicVisibleHeight(front)).toBeCloseTo((before * 200) / 300)
  // As many model units from the middle as before.
  const [marked, elsewhere] = app.session.field.markupRecords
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
  app.ui.toolbar.getBoundingClientRect = covering(300) as never
  const state = app.session.navigation
  return Object.assign(state, { quadViewActive: true, activeQuadView: 'front' })
}

test('a view that is enlarged fills the screen, whatever lies over that: a picture may be taken of it', () => {
  const state = showFourViews()
  const height = orthographicVisibleHeight(state.quadViewCameras.front)!
  app.navigation.maximizeQuadView('front')
  expect(orthographicVisibleHeight(state.activeCamera)).toBeCloseTo((height * 800) / 600)
})

test('what was drawn over one of the four views points at the same place when it is enlarged, or saved and brought back', () => {
  const state = showFourViews()
  app.navigation.resizeQuadViewCamera('front', 300, 200)
  /** Where a point of the model shows, as fractions of the view. */
  const placeIn = (camera: Camera) => {
    const { x, y } = new Vector3(10, 0, 30).project(camera)
    return { x1: expect.closeTo((1 + x) / 2), y1: expect.closeTo((1 - y) / 2) }
  }
  const { x: across, y: upward } = new Vector3(10, 0, 30).project(state.quadViewCameras.front)
  const arrow = { id: 'a', type: 'arrow', color: '', x1: (1 + across) / 2, y1: (1 - upward) / 2 } as const
  app.field.addMarkups([{ ...arrow, screenQuadView: 'front' }])
  const saved = app.navigation.currentCameraAsNamedView()
  const stored = structuredClone(app.session.field.markupRecords)
  app.session.field.markupRecords[0]!.drawnIn = { ...saved, view: 'front' }
  const showsAsMuchAs = (camera: Camera) => ({
    orthographicVisibleHeight: expect.closeTo(orthographicVisibleHeight(camera)!),
  })

  app.navigation.maximizeQuadView('front')
  const placeAndView = (camera: Camera) => [{ ...placeIn(camera), drawnIn: showsAsMuchAs(camera) }]
  expect(app.session.field.markupRecords).toMatchObject(placeAndView(state.activeCamera))
  // The phone is turned while it is.
  const { clientWidth: width, clientHeight: height } = app.ui.viewport
  Object.assign(app.ui.viewport, { clientWidth: height, clientHeight: width })
  app.field.moveMarkupsWithView(width / height, height / width)
  app.field.returnEnlargedMarkups()
  Object.assign(app.ui.viewport, { clientWidth: width, clientHeight: height })
  expect(app.session.field.markupRecords).toMatchObject(placeAndView(state.quadViewCameras.front))
  app.navigation.applyViewPreset('top')
  app.navigation.applyNamedView(saved)
  app.field.restoreMarkups(stored, saved.aspect, 'snapshot')
  expect(app.session.field.markupRecords).toMatchObject([placeIn(state.activeCamera)])
})

test('linked views take over place and scale, but leave each other their side', () => {
  const state = app.session.navigation
  app.session.shell.displaySettings.quadViewsLinked = true
  state.quadViewStates.right.initialized = false
  const rightTarget = state.quadViewControls.right.target.clone()
  setOrthographicVisibleHeight(state.quadViewCameras.top, 30, 200 / 300)
  state.quadViewControls.top.target.set(1, 2, 3)

  app.navigation.syncLinkedQuadViews('top')
  const { front, iso } = state.quadViewControls
  expect(orthographicVisibleHeight(state.quadViewCameras.front)).toBeCloseTo(30)
  expect(front.target).toEqual(new Vector3(1, 2, 3))
  expect(iso.target).toEqual(new Vector3(1, 2, 3))
  const toCamera = state.quadViewCameras.front.position.clone().sub(front.target).normalize()
  expect(toCamera.y).toBeCloseTo(-1)
  expect(state.quadViewControls.right.target).toEqual(rightTarget)
})

test('with nothing to see the views fit a unit cube', () => {
  const state = app.session.navigation
  state.visibleBounds.makeEmpty()
  expect(app.navigation.fitQuadViewToBounds('top')).toBe(true)
  expect(state.quadViewControls.top.target).toEqual(new Vector3())
  expect(app.navigation.fitQuadViewToBounds('top', new Box3())).toBe(false)
})
