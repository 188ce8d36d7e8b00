/*
 * Draws curves with the drawing tools in an edited model that already holds one panel, and checks
 * what becomes of them there. Each test gets its curves from `draw`, which feeds the running tool
 * one prepared point per tap, finishes it and returns the new children of the model. Some then go
 * through undo and redo, hiding, isolation or deletion, and compare what is shown, indexed and
 * selected.
 */
import { type Line, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { openEditedModel, polysurface } from '../../../tests/support/edited_model.ts'
import type { App } from '../../app.ts'
import { finish } from '../../base/interaction/steps.ts'
import { curveSidesOf } from '../../base/model/curve_sides.ts'
import { readLineWorldPoints } from '../../base/model/drawn_geometry.ts'
import type { CurveDrawingMode } from '../tools/curve_drawing.ts'

/**
 * Where the tap lands does not matter: `draw` replaces the picking, so one event serves for all
 * points.
 */
const tapAt = { clientX: 0, clientY: 0, pointerId: 1 }

/** Draws a curve through these points and gives what the model has more than before. */
function draw(kind: CurveDrawingMode, ...points: [number, number, number][]) {
  const opened = openEditedModel(polysurface(1))
  const { app, model, toasts } = opened
  // Off the origin, so that world points and the model's own coordinates differ by 50 in z and
  // mixing them up would show.
  model.position.set(0, 0, 50)
  model.updateMatrixWorld()
  app.edit.startDrawingTool(kind)
  for (const point of points) {
    app.selection.pickToolPoint = () => ({ point: new Vector3(...point), snapped: false })
    app.session.shell.runningTool!.takeTap(tapAt)
  }
  toasts()
  app.session.shell.runningTool!.finish!()
  // Child 0 is the panel the model came with; what the tool adds stands behind it.
  return { ...opened, drawn: model.children.slice(1) as Line[], message: toasts().at(-1) }
}

test('a drawn polyline is an object of the model, also far from its origin', () => {
  // Single precision has steps of 32 at this size, so a 1 added to it would be lost. The points
  // survive because positions count from the first point of the curve.
  const far = 500_000_000
  const { app, drawn, message, shown } = draw('polyline', [far, 0, 0], [far + 1, 0, 0], [far + 1, 2, 7])
  expect(message).toBe('绘制完成，保留 1 个新物件（仅本次查看）')
  const [line] = drawn as [Line]
  expect(readLineWorldPoints(line).map((point) => point.toArray())).toEqual([
    [far, 0, 0],
    [far + 1, 0, 0],
    [far + 1, 2, 7],
  ])
  expect(shown()).toContain(line)
  expect(app.opened.objectRecordOf(line)).toMatchObject({ name: '多段线 1', type: 'Curve' })
  expect(curveSidesOf(line)).toHaveLength(2)
})

test('undo takes a drawn curve out of model, index and selection, and redo brings it back', () => {
  const { app, model, drawn, select, selectedRoots } = draw('line-segment', [0, 0, 0], [1, 0, 0])
  const [line] = drawn as [Line]
  // Selected, so that undo must also clear the selection; redo brings the line back without
  // selecting it.
  select(line)
  app.edit.runHistoryStep('undo')
  expect(model.children).not.toContain(line)
  expect(app.session.opened.renderableObjects).not.toContain(line)
  expect(app.opened.objectRecordOf(line)).toBeNull()
  // So do the marks on it.
  expect(app.opened.isSessionRemoved(line)).toBe(true)
  expect(selectedRoots()).toEqual([])
  app.edit.runHistoryStep('redo')
  expect(model.children).toContain(line)
  expect(app.opened.isSessionRemoved(line)).toBe(false)
  expect(selectedRoots()).toEqual([])
  // The whole index made anew finds it once, without the line that only makes it wider.
  finish(app.opened.buildDisplayObjectIndexInSteps())
  expect(app.session.opened.objectRecords.map(({ object }) => object)).toEqual([model.children[0], line])
})

test('a drawn curve that was hidden, or left out of an isolation, comes back so with redo', () => {
  const { app, model, drawn, select, shown } = draw('line-segment', [0, 0, 0], [1, 0, 0])
  const [panel, line] = [model.children[0]!, drawn[0]!]
  // Undo keeps the flags of the line and redo returns them, so the round trip must leave the view
  // as it was.
  const undoAndRedo = () => {
    app.edit.runHistoryStep('undo')
    app.edit.runHistoryStep('redo')
    return shown()
  }
  select(line)
  app.layerTools.hideCurrentComponent()
  expect(undoAndRedo()).toEqual([panel])
  app.layerTools.showHiddenObjects()
  expect(shown()).toEqual([panel, line])
  select(panel)
  app.layerTools.setIsolationMode('hide')
  expect(undoAndRedo()).toEqual([panel])
  app.layerTools.cancelIsolation()
  expect(undoAndRedo()).toEqual([panel, line])
  // What is brought back is seen when the others were isolated without it.
  app.edit.runHistoryStep('undo')
  // Isolated while the line is away, so redo has no kept flag that leaves it out and shows it
  // beside the panel.
  select(panel)
  app.layerTools.setIsolationMode('hide')
  app.edit.runHistoryStep('redo')
  expect(shown()).toEqual([panel, line])
})

test.each<[string, (app: App) => unknown]>([
  ['undone', ({ edit }) => edit.runHistoryStep('undo')],
  ['deleted', ({ edit }) => edit.deleteSelectionForSession()],
])('an isolation ends when all of it is %s', async (_, takeAway) => {
  const { app, model, drawn, select, shown } = draw('line-segment', [0, 0, 0], [1, 0, 0])
  app.shell.askUser = async () => true
  select(drawn[0]!)
  app.layerTools.setIsolationMode('hide')
  expect(shown()).toEqual(drawn)
  await takeAway(app)
  expect([shown(), app.opened.isHideIsolationActive()]).toEqual([[model.children[0]], false])
})

test('a point that makes no curve with the one before is asked for again', () => {
  // The second tap lies on the centre and gives no radius, so the tool goes on waiting; the third
  // gives a radius of 2.
  expect(draw('circle', [0, 0, 0], [0, 0, 0], [2, 0, 0]).drawn).toHaveLength(1)
  const [rectangle] = draw('rectangle', [0, 0, 0], [5, 0, 0], [5, 3, 0]).drawn
  // Four corners and the first one again, which closes it. The tap at 5, 0 gave no height yet and
  // was passed over.
  expect(readLineWorldPoints(rectangle!)).toHaveLength(5)
})

test('points that make no curve are dropped; two make a polyline', () => {
  const polyline = draw('polyline', [0, 0, 0])
  expect([polyline.drawn, polyline.message]).toEqual([
    [],
    '绘制完成，保留 0 个新物件；未完成的点已丢弃（仅本次查看）',
  ])
  expect(draw('polyline', [0, 0, 0], [1, 0, 0]).drawn).toHaveLength(1)
})
