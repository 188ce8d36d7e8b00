import { Box3, Group, type Object3D, type OrthographicCamera, Vector3 } from 'three'
import { createPointing } from '../../src/navigation/pointing.ts'
import { createObjectLookups } from '../../src/open_model/object_lookups.ts'
import { createSelection } from '../../src/selection/index.ts'
import { createViews } from '../../src/views/index.ts'
import { createFakeUi } from './fake_elements.ts'
import { createRecordingApp } from './recording_app.ts'

/** The size of the view in pixels; in the front view one of them covers one model unit. */
export const sceneView = { width: 400, height: 800 }

/**
 * An app without a page that looks at a model from the front, with everything that finds and selects objects. The middle
 * of the view is the origin; X runs to the right, Z up, and the eye stands at negative Y.
 */
export function createSceneApp(...objects: Object3D[]) {
  const { app, calls } = createRecordingApp()
  const { width, height } = sceneView
  const rect = { left: 0, top: 0, width, height }
  Object.assign(app, { ui: Object.assign(createFakeUi(), { canvas: { getBoundingClientRect: () => rect } }) })
  Object.assign(app.views, createViews(app))
  Object.assign(app.navigation, createPointing(app))
  Object.assign(app.selection, createSelection(app), { renderSelectionDetails() {} })
  Object.assign(app.opened, createObjectLookups(app))
  Object.assign(app.display, {
    boxKeptBySection: (_: Object3D, box: Box3) => box,
    isKeptBySection: () => true,
    isLineKeptBySection: () => true,
    isHitKeptBySection: () => true,
    liesOnCut: () => false,
  })
  Object.assign(app.opened, { isSessionRemoved: () => false })

  const { views, opened } = app.session
  const camera: OrthographicCamera = views.orthographicCamera
  Object.assign(camera, {
    left: -width / 2,
    right: width / 2,
    top: height / 2,
    bottom: -height / 2,
    far: 5000,
  })
  camera.position.set(0, -1000, 0)
  camera.lookAt(new Vector3())
  camera.updateProjectionMatrix()
  views.activeCamera = camera

  const model = new Group()
  for (const object of objects) model.add(object)
  model.updateMatrixWorld()
  opened.currentModel = model
  app.display.currentVisibleBounds = () => new Box3().setFromObject(model)
  model.traverse((node) => {
    if ('isMesh' in node || 'isLine' in node || 'isPoints' in node || 'isSprite' in node)
      opened.renderableObjects.push(node)
  })

  /** The finger on the place where a point of the model shows. */
  const pointerAt = (x: number, z: number, pointerType = 'touch') => ({
    clientX: width / 2 + x,
    clientY: height / 2 - z,
    pointerId: 1,
    pointerType,
  })
  const toasts = () => calls.filter(([name]) => name === 'shell.showToast').map(([, text]) => text)
  return { app, calls, camera, pointerAt, toasts }
}
