/*
 * Picks the same spot in the front view under three set-ups and compares the world point with x =
 * 30, the listed depth as y, and z = 70.
 */
import { Box3, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { createSceneApp } from '../../../tests/support/scene_app.ts'
import type { Point3 } from '../../base/geometry/points.ts'
import { worldXYWorkplane } from '../../display/core/workplane_geometry.ts'
import { createMarkupPlanes } from './markup_planes.ts'

const ground = worldXYWorkplane()
/**
 * Spans x and z at y = 7 with its normal along -y, so the front view looks straight at it, while
 * the ground lies edge-on.
 */
const wall = { ...ground, origin: [0, 7, 0], yAxis: [0, 0, 1], zAxis: [0, -1, 0] } as const

test.each<[string, workplane: typeof ground | typeof wall, last: Point3[], depth: number]>([
  ['before the model', ground, [], 10],
  ['as deep as the last point', ground, [[1, -50, 2]], -50],
  ['on the workplane that it sees', wall, [[1, -50, 2]], 7],
])('in the front view one draws %s', (_, workplane, points, depth) => {
  const { app, pointerAt } = createSceneApp()
  const { navigation, display, shell } = app.session
  const { drawingPlane, pickMarkupPlanePoint } = createMarkupPlanes(app)
  navigation.singleViewPreset = 'front'
  navigation.orbitControls.target.set(0, 40, 0)
  app.navigation.currentVisibleBounds = () => new Box3(new Vector3(0, 10, 0), new Vector3(90, 70, 90))
  display.workplane = workplane as typeof ground
  shell.runningTool = { mode: 'polyline', points, takeTap() {}, cancel() {} }
  const picked = pickMarkupPlanePoint(pointerAt(30, 70), drawingPlane())
  // Projection may leave small fractions, hence the rounding. A failed pick yields false and fails
  // the test as well.
  expect(picked.ok && picked.point.map(Math.round)).toEqual([30, depth, 70])
})
