/*
 * Checks the scale that is stored with a text placed in a plane. The tap runs through the real
 * place and plane modules, and the recorded call of the dialog shows the point that they made.
 */
import { expect, test } from 'vitest'
import { createSceneApp, sceneView } from '../../../tests/support/scene_app.ts'
import { worldMarkupPlane } from '../core/markup_plane.ts'
import { createMarkupPlaces } from './markup_places.ts'
import { createMarkupPlanes } from './markup_planes.ts'
import { createMarkupTap } from './markup_tap.ts'

test('a text in a plane has its size from the view in which it was placed, not from the one beside the keyboard', () => {
  const { app, calls, pointerAt } = createSceneApp()
  const layer = { clientWidth: sceneView.width, clientHeight: sceneView.height }
  Object.assign(app.ui, { markupLayer: layer })
  Object.assign(app.field, createMarkupPlanes(app))
  const placing = { mode: 'text', anchorMode: 'plane', plane: worldMarkupPlane('world-xz') }
  app.session.shell.runningTool = { ...placing, takeTap() {}, cancel() {} }

  // True says that the tap was used, though the text itself is still to be typed. The dialog is
  // asked for within this call, so its options can be read at once.
  expect(createMarkupTap(app, createMarkupPlaces(app)).placeMarkupAtTap(pointerAt(30, 70))).toBe(true)
  const [, options] = calls.find(([name]) => name === 'field.openMarkupTextDialog')!
  const { point } = options as { point: object }
  expect(point).toMatchObject({ anchorMode: 'plane', planeWorldUnitsPerPixel: 1 })
})
