/*
 * Checks when the view moves by itself after objects are switched on. Each test starts from a
 * front view fitted to one small visible thing, makes others visible, waits for the deferred check
 * and then asks whether the camera holds them. The view should move when the old content is tiny
 * beside the new, and stay otherwise.
 */
import { Box3, Group, type Object3D, Vector3 } from 'three'
import { beforeEach, expect, test } from 'vitest'
import { createFakeUi } from '../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import type { App } from '../app.ts'
import { createSceneBounds } from '../display/scene_bounds.ts'
import { isAnythingInSight } from './core/sight.ts'
import { createNavigation } from './index.ts'

const thingAt = (x: number) => ({
  object: new Group(),
  box: new Box3(new Vector3(x, 0, 0), new Vector3(x + 10, 10, 10)),
})
const ground = thingAt(0)
/**
 * They stretch the whole from x 0 to 410, a diagonal of about 410. A tenth of that is 41, more
 * than the ground's 17.3, so the ground counts as a speck.
 */
const houses = [100, 200, 300, 400].map(thingAt)
let app: App
let shown: Set<Object3D>

beforeEach(async () => {
  const { app: recording } = createRecordingApp()
  app = { ...recording, ui: createFakeUi() }
  Object.assign(app.ui.canvas, { ownerDocument: new EventTarget(), clientWidth: 400, clientHeight: 800 })
  Object.assign(app.ui.viewport, { clientWidth: 400, clientHeight: 800 })
  app.session.views.orbitControls.domElement = app.ui.canvas
  app.session.opened.currentModel = new Group()
  app.session.opened.objectRecords = [ground, ...houses] as never
  Object.assign(app.display, createSceneBounds(app))
  Object.assign(app.navigation, createNavigation(app))
  app.navigation.modelHitsAt = () => []
  shown = new Set([ground.object])
  app.opened.isVisibleInModel = (object) => shown.has(object!)
  app.navigation.followViewport(400, 800)
  // Fits the ground alone, as nothing else is in `shown` yet.
  app.navigation.frameViewPreset('front')
})

async function switchOn(things: readonly { object: Object3D }[]) {
  const objects = things.map(({ object }) => object)
  for (const object of objects) shown.add(object)
  app.display.invalidateVisibleBounds()
  app.navigation.keepModelInSight(objects)
  // The check runs in a microtask queued by the call above, so it is over when this resumes.
  await Promise.resolve()
}

function isSeen(thing: { object: Object3D; box: Box3 }): boolean {
  const { activeCamera: camera } = app.session.views
  camera.updateMatrixWorld()
  return isAnythingInSight(camera, [thing])
}

test('what is switched on is shown where the view holds no more than a speck beside it', async () => {
  expect(isSeen(houses[0]!)).toBe(false)
  await switchOn(houses)
  expect(houses.every(isSeen)).toBe(true)
})

test.each([
  ['looks at a part of the model', () => app.navigation.frameCameraToBox(thingAt(2).box.expandByScalar(-4))],
  ['looks at a selected object', () => app.session.opened.selectedMembers.add(ground.object)],
])('the view stays with who %s', async (_name, look) => {
  look()
  await switchOn(houses)
  expect(isSeen(houses[0]!)).toBe(false)
})

test('the view stays where it holds a good part of the model', async () => {
  // One house gives a diagonal of about 111 and a limit of 11.1, which the ground's 17.3 exceeds.
  await switchOn(houses.slice(0, 1))
  expect(isSeen(houses[0]!)).toBe(false)
})
