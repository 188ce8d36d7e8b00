import { BoxGeometry, Mesh, MeshBasicMaterial, type Vector3 } from 'three'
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
