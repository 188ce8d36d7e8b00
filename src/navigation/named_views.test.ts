import { Box3, Group, Vector3 } from 'three'
import { beforeEach, expect, test } from 'vitest'
import { createFakeUi } from '../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import { createMainView } from './main_view.ts'
import { createNamedViews } from './named_views.ts'
import { internalsOf } from './orbit_internals.ts'

let views: ReturnType<typeof createNamedViews>
let app: ReturnType<typeof createRecordingApp>['app']

beforeEach(() => {
  app = { ...createRecordingApp().app, ui: createFakeUi() }
  Object.assign(app.ui.viewport, { clientWidth: 400, clientHeight: 800 })
  Object.assign(app.ui.canvas, { ownerDocument: new EventTarget() })
  app.session.navigation.orbitControls.domElement = app.ui.canvas
  app.session.navigation.modelBounds.copy(new Box3(new Vector3(0, 0, 0), new Vector3(30, 40, 0)))
  views = createNamedViews(app, createMainView(app), () => {})
})

function fileView(viewport: object) {
  app.session.loading.currentModel = new Group()
  app.session.loading.currentModel.userData['namedViews'] = [{ name: '平面', viewport }]
  return views.readFileNamedViews()[0]!
}

test.each([
  ['as much as its frustum', [20, 30], 40],
  ['the whole model when the file does not say', undefined, 100],
])('a parallel view of the file shows %s', (_, frustumSize, height) => {
  const view = fileView({
    cameraLocation: [5, 5, 100],
    targetPoint: [5, 5, 0],
    // The near plane was at the camera.
    cameraAngle: 1.5706,
    isPerspectiveProjection: false,
    frustumSize,
  })
  expect(view.orthographicVisibleHeight).toBe(height)
})

test('a parallel view of the file shows also what lies behind its camera', () => {
  const view = fileView({
    cameraLocation: [5, 20, 0],
    targetPoint: [5, 25, 0],
    isPerspectiveProjection: false,
  })
  expect(view.position[1]).toBeLessThan(0)
})

test.each<[string, location: number[], up: number[]]>([
  ['from the side', [0, -10, 10], [0, 1, 1]],
  ['from above, with the east on top', [0, 0, 10], [1, 0, 0]],
])('a view %s stays as it was saved, and turning it never tips the model over', (_, location, up) => {
  views.applyNamedView(fileView({ cameraLocation: location, targetPoint: [0, 0, 0], cameraUp: up }))
  const { activeCamera, orbitControls } = app.session.navigation
  const screenUp = new Vector3(0, 1, 0).applyQuaternion(activeCamera.quaternion)
  expect(screenUp.distanceTo(new Vector3(...up).normalize())).toBeLessThan(1e-3)

  internalsOf(orbitControls)._sphericalDelta.set(0, -0.5, 1)
  orbitControls.update()
  const right = new Vector3(1, 0, 0).applyQuaternion(activeCamera.quaternion)
  expect(right.z).toBeCloseTo(0)
})
