/*
 * Dresses a small scene for a capture and compares what is visible before, during and after.
 * `dressing` builds a world grid of one grid line and one axis, a workplane grid and a gizmo
 * handle, and the table runs it with different settings, with and without a workplane of its own.
 */
import { BufferGeometry, Group, Line, LineBasicMaterial, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { createRecordingApp } from '../../../tests/support/recording_app.ts'
import type { Point3 } from '../../base/geometry/points.ts'
import { createCaptureScene } from './capture_scene.ts'

const line = (...points: Point3[]) =>
  new Line(
    new BufferGeometry().setFromPoints(points.map((point) => new Vector3(...point))),
    new LineBasicMaterial(),
  )

function dressing(settings: { grid: boolean; planeAxes: boolean }, { workplane = false } = {}) {
  const { app } = createRecordingApp()
  const { display, shell } = app.session
  // Has two points like the axis below, but starts away from the origin, which is what tells them
  // apart.
  const gridLine = line([-5, 1, 0], [5, 1, 0])
  const axis = line([0, 0, 0], [5, 0, 0])
  const handle = new Group()
  display.worldGridGroup.add(new Group().add(gridLine, axis))
  display.workplaneGridGroup.visible = workplane
  // A visible workplane grid is not enough: its source must also differ from 'world-xy'.
  if (workplane) Object.assign(display.workplane, { source: 'three-point' })
  display.gizmoHandles.push(handle)
  Object.assign(app.display, { createGridLine: (points: Point3[]) => line(...points) })

  // A line is seen only when its group is visible too, so both flags count. The scene starts
  // without children, so their number is that of the added workplane axes.
  const flags = () => ({
    grid: display.worldGridGroup.visible && gridLine.visible,
    axes: display.worldGridGroup.visible && axis.visible,
    workplaneGrid: display.workplaneGridGroup.visible,
    workplaneAxes: shell.scene.children.length,
    handle: handle.visible,
  })
  const before = flags()
  const undress = createCaptureScene(app).dressSceneForCapture('iso', {
    ...settings,
    width: '',
    height: '',
    multiplier: '',
    worldAxes: false,
    transparent: false,
  })
  const during = flags()
  undress()
  return { before, during, after: flags() }
}

test.each([
  [
    { grid: true, planeAxes: false },
    false,
    { grid: true, axes: false, workplaneGrid: false, workplaneAxes: 0 },
  ],
  [
    { grid: false, planeAxes: true },
    false,
    { grid: false, axes: true, workplaneGrid: false, workplaneAxes: 0 },
  ],
  [
    { grid: false, planeAxes: false },
    true,
    { grid: false, axes: false, workplaneGrid: false, workplaneAxes: 0 },
  ],
  [{ grid: true, planeAxes: true }, true, { grid: true, axes: false, workplaneGrid: true, workplaneAxes: 2 }],
])('%j with a workplane of its own: %s', (settings, workplane, shown) => {
  const { before, during, after } = dressing(settings, { workplane })
  expect(during).toEqual({ ...shown, handle: false })
  // Covers the added axes as well: in the last case the scene goes from 0 children to 2 and back.
  expect(after).toEqual(before)
})
