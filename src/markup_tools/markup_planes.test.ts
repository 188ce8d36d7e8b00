/*
 * Checks which plane drawing uses while a front view is active: first with the starting workplane,
 * then with one turned to face that view.
 */
import { expect, test } from 'vitest'
import { createSceneApp } from '../../tests/support/scene_app.ts'
import { worldXYWorkplane } from '../display/core/workplane_geometry.ts'
import { createMarkupPlanes } from './markup_planes.ts'

test('one draws on the workplane, and where a fixed view shows only its edge on the plane of the view', () => {
  const { app } = createSceneApp()
  const { views, display } = app.session
  const { drawingPlane } = createMarkupPlanes(app)
  views.singleViewPreset = 'front'
  expect(drawingPlane()).toMatchObject({ zAxis: [0, -1, 0], sourceLabel: '前视图平面' })
  const ground = worldXYWorkplane()
  // The normal now runs along the line of sight, so the workplane itself comes back.
  display.workplane = { ...ground, yAxis: [0, 0, 1], zAxis: [0, -1, 0], source: 'object' }
  expect(drawingPlane().sourceLabel).toBe('物件工作平面')
})
