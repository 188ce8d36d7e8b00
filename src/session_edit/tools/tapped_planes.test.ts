import { BoxGeometry, Mesh, MeshBasicMaterial, Vector3 } from 'three'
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
  app.field.drawingPlane = () => ({ ...worldXYWorkplane(), source: 'workplane' }) as never
  const { notePoint, planeOf } = createTappedPlanes(app)
  const points: Vector3[] = []
  for (const tap of [pointerAt(-aside, aside), pointerAt(aside, -aside)]) {
    const picked = app.selection.pickToolPoint(tap) as ToolPoint
    notePoint(points, picked, tap)
    points.push(picked.point)
  }
  expect(points.map((point) => point.toArray().map(Math.round))).toEqual([
    [-100, -100, 100],
    [100, -100, -100],
  ])
  expect(planeOf(points).zAxis.map((part) => Math.round(part) + 0)).toEqual([0, -1, 0])
})

test('on a workplane whose front is turned away from the eye one draws as if it were turned to the eye', () => {
  const { app } = createSceneApp()
  const behind = { ...worldXYWorkplane(), xAxis: [-1, 0, 0], yAxis: [0, 0, 1], zAxis: [0, 1, 0] } as const
  const eye = { ...behind, xAxis: [1, 0, 0], zAxis: [0, -1, 0] }
  Object.assign(app.field, { drawingPlane: () => behind, currentViewMarkupPlane: () => eye })
  const corners = [new Vector3(0, 0, 0), new Vector3(4, 0, 3)]
  expect(createTappedPlanes(app).planeOf(corners).xAxis[0]).toBe(1)
})
