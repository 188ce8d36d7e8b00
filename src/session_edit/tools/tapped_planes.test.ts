/*
 * Checks which plane `planeOf` gives for points that `notePoint` was told of before, with hits,
 * lines and view planes set by hand where a case needs them. A surface that the fingers mean wins
 * over the drawing plane; without one the drawing plane stays, turned to the eye.
 */
import {
  BoxGeometry,
  BufferGeometry,
  Float32BufferAttribute,
  Line,
  Mesh,
  MeshBasicMaterial,
  Vector3,
} from 'three'
import { expect, test } from 'vitest'
import { createSceneApp } from '../../../tests/support/scene_app.ts'
import { worldXYWorkplane } from '../../display/core/workplane_geometry.ts'
import type { ToolPoint } from '../../selection/records.ts'
import { createTappedPlanes } from './tapped_planes.ts'

test.each([
  ['on', 95],
  ['beside', 105],
])('between corners of a wall one draws on it, with the fingers %s it', (_, aside) => {
  const wall = new Mesh(new BoxGeometry(200, 200, 200), new MeshBasicMaterial())
  const { app, pointerAt } = createSceneApp(wall)
  app.markupTools.drawingPlane = () => ({ ...worldXYWorkplane(), source: 'workplane' }) as never
  const { notePoint, planeOf } = createTappedPlanes(app)
  const points: Vector3[] = []
  // The box ends at 100, so at 105 the fingers miss it. Only the place halfway between the
  // corners, (0, -100, 0), then still tells of the wall.
  for (const tap of [pointerAt(-aside, aside), pointerAt(aside, -aside)]) {
    const picked = app.selection.pickToolPoint(tap) as ToolPoint
    notePoint(points, picked, tap)
    points.push(picked.point)
  }
  expect(points.map((point) => point.toArray().map(Math.round))).toEqual([
    [-100, -100, 100],
    [100, -100, -100],
  ])
  // Adding 0 turns -0 into 0, for `toEqual` tells the two apart.
  expect(planeOf(points).zAxis.map((part) => Math.round(part) + 0)).toEqual([0, -1, 0])
})

test.each([
  ['before it', [0, -1, 0], [0, -1, 0]],
  ['above it', [0, 0, 1], [0, 0, 1]],
] as const)(
  'between corners of a façade that is drawn of lines, with the eye %s, one draws square to %s',
  (_, eye, normal) => {
    const { app } = createSceneApp()
    const ground = worldXYWorkplane()
    const outline = [0, 0, 0, 5, 0, 0, 5, 0, 3, 0, 0, 3, 0, 0, 0]
    const facade = new Line(
      new BufferGeometry().setAttribute('position', new Float32BufferAttribute(outline, 3)),
    )
    Object.assign(app.markupTools, {
      drawingPlane: () => ground,
      currentViewMarkupPlane: () => ({ ...ground, zAxis: eye }),
    })
    // With no mesh hit the normal must come from the lines, which all lie in y = 0.
    Object.assign(app.selection, { meshHitAt: () => null, seenCurvesNear: () => [{ object: facade }] })
    const { notePoint, planeOf } = createTappedPlanes(app)
    // Both are 3 high, so the ground fits them as well as the façade does. From above the façade
    // is seen edge-on and gives no normal.
    const points = [new Vector3(0, 0, 3), new Vector3(5, 0, 3)]
    for (const point of points)
      notePoint([], { point, snapped: true, snap: {} } as ToolPoint, { clientX: 0, clientY: 0, pointerId: 1 })
    expect(planeOf(points).zAxis.map((part) => part + 0)).toEqual(normal)
  },
)

test('on a workplane whose front is turned away from the eye one draws as if it were turned to the eye', () => {
  const { app } = createSceneApp()
  const behind = { ...worldXYWorkplane(), xAxis: [-1, 0, 0], yAxis: [0, 0, 1], zAxis: [0, 1, 0] } as const
  const eye = { ...behind, xAxis: [1, 0, 0], zAxis: [0, -1, 0] }
  Object.assign(app.markupTools, { drawingPlane: () => behind, currentViewMarkupPlane: () => eye })
  const corners = [new Vector3(0, 0, 0), new Vector3(4, 0, 3)]
  // No surface was noted and both corners have y = 0, so the drawing plane is kept.
  expect(createTappedPlanes(app).planeOf(corners).xAxis[0]).toBe(1)
})
