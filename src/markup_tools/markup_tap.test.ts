/*
 * Taps on a box in a test scene and looks at the point that is handed to the text dialog. The
 * helper joins the real plane, place and face functions to the scene's app, starts a text tool and
 * sends one tap. The cases differ in where the plane comes from, how the box is turned and which
 * way the plane faces.
 */
import { BoxGeometry, Mesh } from 'three'
import { expect, test } from 'vitest'
import { createSceneApp, sceneView } from '../../tests/support/scene_app.ts'
import type { MarkupPlane, MarkupRecord } from '../base/markup/markup_record.ts'
import { worldMarkupPlane } from '../mark_list/core/markup_plane.ts'
import { createMarkupPlaces } from '../mark_list/markup_places.ts'
import { sampleMeshFace } from '../measure/core/face_angle.ts'
import { createMarkupPlanes } from './markup_planes.ts'
import { createMarkupTap } from './markup_tap.ts'

/** Taps where a text in a plane shall stand, in front of a box; that may be turned about its upright axis. */
function placeInPlane(plane: Partial<MarkupPlane>, { turn = 0, x = 30 } = {}) {
  // The box is 40 deep around the origin, so unturned its front face lies at y = -20.
  const box = new Mesh(new BoxGeometry(100, 40, 200))
  box.rotation.z = turn
  const { app, calls, pointerAt } = createSceneApp(box)
  const layer = { clientWidth: sceneView.width, clientHeight: sceneView.height }
  Object.assign(app.ui, { markupLayer: layer })
  Object.assign(app.markupTools, createMarkupPlanes(app))
  Object.assign(app.measure, { sampleMeshFace })
  const placing = {
    mode: 'text',
    anchorMode: 'plane',
    plane: { ...worldMarkupPlane('world-xz'), ...plane },
  }
  // The tap is sent directly below, so the tool's own handlers can be empty.
  app.session.shell.runningTool = { ...placing, takeTap() {}, cancel() {} }

  expect(createMarkupTap(app, createMarkupPlaces(app)).placeMarkupAtTap(pointerAt(x, 70))).toBe(true)
  const [, options] = calls.find(([name]) => name === 'markupTools.openMarkupTextDialog')!
  return (options as { point: MarkupRecord }).point
}

test('a text in a plane has its size from the view in which it was placed, not from the one beside the keyboard', () => {
  expect(placeInPlane({})).toMatchObject({ anchorMode: 'plane', planeWorldUnitsPerPixel: 1 })
})

test.each([
  ['of the world lies on what was tapped', 'world-xz', -20],
  ['of the view goes before what stands there', 'viewport', -20],
  ['that the user chose stays there', 'workplane', 0],
] as const)('a text in a plane %s', (_, source, depth) => {
  // A depth of 0 lies in the middle of the box: a chosen plane is kept even where the model covers
  // it.
  expect(placeInPlane({ source }).worldPoint!.map(Math.round)).toEqual([30, depth, 70])
})

test('a text whose plane runs into the wall that was tapped ends before it', () => {
  const [x, y] = placeInPlane({}, { turn: -Math.PI / 4, x: -30 }).worldPoint!
  // The wall's normal is (-0.71, -0.71) and the wall is 20 from the middle. The text's right
  // corner, 120 further along x, must just touch it: the text starts at about (-90, -58), its
  // corner lies at (30, -58), and (58 - 30) × 0.71 is 20.
  const distanceFromMiddle = (-(x + 120) - y) * Math.SQRT1_2
  expect(distanceFromMiddle).toBeCloseTo(20)
})

test('a text in a plane that is seen from behind can be read', () => {
  const { xAxis, zAxis } = placeInPlane({ xAxis: [-1, 0, 0], zAxis: [0, 1, 0] }).plane!
  // Both axes are reversed together, a half turn about the upright one; reversing one alone would
  // mirror the text.
  expect([xAxis[0], zAxis[1]]).toEqual([1, -1])
})
