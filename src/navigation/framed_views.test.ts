/*
 * Checks that a framed view fits its box anew when the viewport changes shape, and merely keeps
 * its scale along the shorter side once it was moved or drawn over. Every test starts in an 800 ×
 * 400 viewport; turnTo sets a new size and lets navigation follow it, and farthest measures how
 * far the box's corners reach.
 */
import { Box3, Group, Vector3 } from 'three'
import { beforeEach, expect, test } from 'vitest'
import { createFakeUi } from '../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import type { App } from '../app.ts'
import { boxCorners } from '../base/geometry/box_corners.ts'
import type { ViewKey } from '../base/view/view_keys.ts'
import { createSceneBounds } from '../display/scene_bounds.ts'
import { createMarkList } from '../mark_list/index.ts'
import { createNavigation } from './index.ts'

let app: App
const street = new Box3(new Vector3(0, 0, 0), new Vector3(900, 30, 100))

beforeEach(() => {
  const { app: recording } = createRecordingApp()
  app = { ...recording, ui: createFakeUi() }
  Object.assign(app.ui.canvas, { ownerDocument: new EventTarget(), clientWidth: 400, clientHeight: 800 })
  const { views, opened } = app.session
  views.orbitControls.domElement = app.ui.canvas
  opened.currentModel = new Group()
  opened.objectRecords = [{ box: street, object: new Group() }] as never
  Object.assign(app.display, createSceneBounds(app))
  // The methods are copied into the existing object, since the modules took hold of app.navigation
  // while they were being created.
  Object.assign(app.navigation, createNavigation(app))
  Object.assign(app.markList, createMarkList(app))
  app.opened.isVisibleInModel = () => true
  turnTo(800, 400)
})

function turnTo(clientWidth: number, clientHeight: number) {
  Object.assign(app.ui.viewport, { clientWidth, clientHeight })
  app.navigation.followViewport(clientWidth, clientHeight)
}

/** Half the width and height of the picture are 1. */
function farthest() {
  const { activeCamera: camera } = app.session.views
  const places = [...boxCorners(street)].map((corner) => corner.project(camera))
  return Math.max(...places.flatMap(({ x, y }) => [Math.abs(x), Math.abs(y)]))
}

test.each<ViewKey>(['front', 'iso'])(
  'what was framed from %s is whole after every turn of the phone',
  (view) => {
    app.navigation.frameViewPreset(view)
    const before = farthest()
    turnTo(400, 800)
    expect(farthest()).toBeLessThan(1)
    // The lower bound rules out a camera that shows the whole box only because it stands far away.
    expect(farthest()).toBeGreaterThan(0.6)
    turnTo(800, 400)
    expect(farthest()).toBeCloseTo(before)
  },
)

test('a view that was moved since, or drawn over, shows the same along its shorter side', () => {
  app.navigation.frameViewPreset('front')
  const { activeCamera, orbitControls } = app.session.views
  // Camera and target move together, so direction and distance stay, yet the sight is no longer
  // the noted one.
  for (const point of [activeCamera.position, orbitControls.target]) point.x += 50
  turnTo(400, 800)
  expect(farthest()).toBeGreaterThan(1.5)

  app.navigation.frameViewPreset('front')
  app.session.markList.markupRecords.push({ id: 'a', type: 'arrow', color: '' })
  const framed = farthest()
  // The record drawn after the framing prevents a new fit, so the wider picture shows more and the
  // box takes up less of it.
  turnTo(800, 400)
  expect(farthest()).toBeLessThan(framed)
})
