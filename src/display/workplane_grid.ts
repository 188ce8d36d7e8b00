import { rotationToAxes } from '../base/geometry/plane_basis.ts'
import type { Point3 } from '../base/geometry/points.ts'
import type { App, Module } from './app.ts'
import type { WorkplaneRecord } from './records.ts'

/** The grid's side as a share of the model's diagonal. */
const gridShare = 0.82

/** The workplane, and the grid that shows where it lies. */
export function createWorkplaneGrid({ session, display }: App) {
  const state = session.display
  const grid = state.workplaneGridGroup

  function createWorkplaneGridLines() {
    grid.name = 'Tavik工作平面测试网格'
    grid.visible = false
    const middle = gridLinesAt(0)
    const others = [-6, -5, -4, -3, -2, -1, 1, 2, 3, 4, 5, 6].flatMap((step) => gridLinesAt(step / 12))
    grid.add(display.createGridLine(others, 0x667483, 0.5), display.createGridLine(middle, 0xff7a1a, 0.5))
    session.shell.scene.add(grid)
  }

  function setWorkplane(workplane: WorkplaneRecord) {
    state.workplane = workplane
    grid.position.set(...workplane.origin)
    grid.quaternion.copy(rotationToAxes(workplane.xAxis, workplane.yAxis, workplane.zAxis))
    grid.scale.setScalar(gridSize())
    // The world's own plane has its grid already, which the user may have switched off.
    grid.visible = workplane.source !== 'world-xy'
    display.overlayChanged()
  }

  function gridSize(): number {
    const { workingBounds } = state
    const diagonal = workingBounds.isEmpty() ? 2 : workingBounds.min.distanceTo(workingBounds.max)
    return Math.max(1, gridShare * diagonal)
  }

  return { createWorkplaneGridLines, setWorkplane } satisfies Module
}

/** One line each way, over a square with sides of 1. */
function gridLinesAt(offset: number): Point3[] {
  return [
    [offset, -0.5, 0],
    [offset, 0.5, 0],
    [-0.5, offset, 0],
    [0.5, offset, 0],
  ]
}
