/*
 * Follows edits through undo and redo while the objects change in between: they come apart, are
 * joined, grouped, hidden, cut or deleted with their layer. Positions are read from
 * `matrixWorld.elements[12]`, the x translation, since `move` shifts along x only. Tools run
 * without a real pointer: the tests replace the picking functions on `app.selection` and hand taps
 * to the running tool. The last test calls `changePresence` directly, without the history around
 * it.
 */
import { type Line, Matrix4, type Object3D, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { joinedCurve, openEditedModel, polysurface } from '../../../tests/support/edited_model.ts'
import { readLineWorldPoints } from '../../base/model/drawn_geometry.ts'
import { applyPivotDelta, captureTransformSnapshot } from '../core/transform_snapshot.ts'
import { createEditSteps } from './edit_steps.ts'

/** Moves the selection as a drag does: first the objects, then the record of it. */
function move({ app }: ReturnType<typeof openEditedModel>, x: number): boolean {
  // Taken before the delta is applied; a later snapshot would already hold the new place and leave
  // nothing to undo.
  const before = captureTransformSnapshot(app.selection.transformableRoots())
  applyPivotDelta(before, new Matrix4(), new Matrix4().makeTranslation(x, 0, 0))
  return app.edit.recordTransformEdit('移动', before)
}

test('a move is undone and redone exactly, with its selection', () => {
  const [surface, other] = [polysurface(2), polysurface(1)]
  const opened = openEditedModel(surface, other)
  const { app, select, selectedRoots, toasts } = opened
  select(surface)
  // Moving by 0 records nothing, so the undo further down meets the move by 7 first.
  expect(move(opened, 0)).toBe(false)
  expect(move(opened, 7)).toBe(true)
  select(other)
  toasts()
  expect(app.edit.runHistoryStep('undo')).toBe(true)
  expect(toasts()).toEqual(['已撤销：移动（仅本次查看）'])
  expect(surface.matrixWorld.elements[12]).toBe(0)
  expect(selectedRoots()).toEqual([surface])
  app.edit.runHistoryStep('redo')
  expect(surface.matrixWorld.elements[12]).toBe(7)
  // The only undone step has been redone, so a second redo finds nothing and says so.
  expect(app.edit.runHistoryStep('redo')).toBe(false)
  expect(toasts().at(-1)).toBe('没有可重做的操作')
})

test('adjustments are reset to where an object stood at first, however often it was moved', () => {
  const [surface, other] = [polysurface(1), polysurface(1)]
  const opened = openEditedModel(surface, other)
  const { app, select } = opened
  const place = () => surface.matrixWorld.elements[12]
  select(surface)
  move(opened, 7)
  move(opened, 3)
  // `other` was never moved; it is selected too, so the reset also meets an object without
  // adjustments.
  select(surface, other)
  app.edit.resetSessionAdjustments()
  expect(place()).toBe(0)
  app.edit.runHistoryStep('undo')
  // The reset is one step of its own. Undoing it gives back the sum of both moves, 7 + 3 = 10, and
  // not just the last one.
  expect(place()).toBe(10)
})

test('undo ends a tool that was about to move the selection from where it no longer stands', () => {
  const surface = polysurface(1)
  const opened = openEditedModel(surface)
  const { app, select } = opened
  // Taps at a given x and answers whether a tool was there to take it. The tool is read before the
  // tap, because the tap itself may end it.
  const tap = (x: number) => {
    app.selection.pickToolPoint = () => ({ point: new Vector3(x, 0, 0), snapped: false })
    const tool = app.session.shell.runningTool
    tool?.takeTap({ clientX: 0, clientY: 0, pointerId: 1 })
    return tool !== null
  }
  select(surface)
  move(opened, 7)
  app.edit.startDrawingTool('move-point')
  expect(tap(1)).toBe(true)
  app.edit.runHistoryStep('undo')
  // Were the tool still running, this would be its second point and could move the surface away
  // from 0.
  expect(tap(2)).toBe(false)
  expect(surface.matrixWorld.elements[12]).toBe(0)
})

test('the section plane stays selected when its move is undone', () => {
  const { app } = openEditedModel(polysurface(1))
  const { display } = app.session
  // Setting both flags makes the plane the target of transforms without a pick in the view.
  Object.assign(display, { sectionPlanePlaced: true, sectionPlaneSelected: true })
  const { roots } = app.edit.transformTargets()
  const before = captureTransformSnapshot(roots)
  applyPivotDelta(before, new Matrix4(), new Matrix4().makeTranslation(7, 0, 0))
  app.edit.recordTransformEdit('移动', before)
  app.edit.runHistoryStep('undo')
  expect(display.sectionPlaneHandle.matrixWorld.elements[12]).toBe(0)
  expect(app.edit.transformTargets().roots).toEqual(roots)
})

test('undoing a move of an object that came apart since moves its parts', () => {
  const surface = polysurface(2)
  const opened = openEditedModel(surface)
  const { app, select, selectedRoots } = opened
  select(surface)
  move(opened, 7)
  app.edit.explodeSelection()
  const faces = selectedRoots()
  // The faces came from a surface that had already moved, so they start at 7.
  expect(faces[0]!.matrixWorld.elements[12]).toBe(7)
  app.edit.runHistoryStep('undo')
  expect(faces[0]!.matrixWorld.elements[12]).toBe(0)
  // The surface's record follows the undo even though its faces are shown in its place. Its box
  // ends at x = 2 again; with the move still counted it would end at 9.
  expect(app.opened.objectRecordOf(surface)!.box.max.x).toBe(2)
  expect(selectedRoots()).toEqual(faces)

  // The parts go when they are joined. What was done to them is passed over, and holds up nothing.
  app.edit.runHistoryStep('redo')
  // From here on the history holds steps for a single face, which the join below makes obsolete.
  select(faces[0]!)
  move(opened, 3)
  app.edit.resetSessionAdjustments()
  select(...faces)
  app.edit.joinSelection()
  expect(selectedRoots()).toEqual([surface])
  // True although the latest steps belong to a face that is gone: the same call goes on to the
  // surface's move.
  expect(app.edit.runHistoryStep('undo')).toBe(true)
  expect(surface.matrixWorld.elements[12]).toBe(0)
})

test('a group moves and goes back without the copy that was undone since', () => {
  const surface = polysurface(1)
  const opened = openEditedModel(surface)
  const { app, select, selectedRoots } = opened
  select(surface)
  app.edit.assignSelectionToLayer(1, true)
  // Selects the surface together with the copy that the assignment has just made and left
  // selected.
  select(surface, ...selectedRoots())
  app.edit.groupSelectionTemporarily()
  // Removes the copy, so the group now names one object that is there and one that is not.
  app.edit.runHistoryStep('undo')

  select(surface)
  move(opened, 7)
  expect(app.edit.runHistoryStep('undo')).toBe(true)
  // The absent copy blocks neither the move of the group nor its undo.
  expect(surface.matrixWorld.elements[12]).toBe(0)
})

test('objects that were grouped after their move come back as the group', () => {
  const surfaces = [polysurface(1), polysurface(1)]
  const opened = openEditedModel(...surfaces)
  const { app, select } = opened
  select(...surfaces)
  move(opened, 7)
  app.edit.groupSelectionTemporarily()
  app.edit.runHistoryStep('undo')
  // Grouping came after the move and is not undone by it, so the two surfaces return as one group.
  expect(app.edit.isGroupSelection()).toBe(true)
})

test('a deleted layer comes back with what was moved to it, by undo and by “restore all”', () => {
  const [moved, other] = [polysurface(1), polysurface(1)]
  const { app, select, shown, toasts } = openEditedModel(moved, other)
  const { layerTools } = app.session
  select(moved)
  // With false the object itself changes layer instead of being copied, which makes the first step
  // in the history.
  app.edit.assignSelectionToLayer(1, false)
  Object.assign(layerTools, { layerEditAction: 'delete', layerActionSheetIndex: 1 })
  app.layerTools.applyLayerEdit()
  toasts()
  // Returns a function, so that the table below can list the steps without running them.
  const step = (direction: 'undo' | 'redo') => () => app.edit.runHistoryStep(direction)
  // Each row starts from what the row before has left, so their order matters. “Restore all” is a
  // step too: the first undo after it takes the layer away again, the next brings it back by
  // undoing the deletion, and the last undoes the move to that layer.
  for (const [change, left, label] of [
    [step('undo'), [moved, other], '已撤销：删除图层“glass”'],
    [step('redo'), [other], '已重做：删除图层“glass”'],
    [app.layerTools.restoreAllObjects, [moved, other], '已恢复全部对象'],
    [step('undo'), [other], '已撤销：恢复 1 个删除图层'],
    [step('undo'), [moved, other], '已撤销：删除图层“glass”'],
    [step('undo'), [moved, other], '已撤销：移动'],
  ] as const) {
    change()
    expect(shown()).toEqual(left)
    expect(toasts().join()).toContain(label)
  }
  // The last undo has put the object back on its first layer.
  expect(app.opened.layerIndexOf(moved)).toBe(0)
})

test('a curve that was cut never stands beside its pieces', () => {
  const curve = joinedCurve(2)
  const { app, select, selectedRoots, shown, toasts } = openEditedModel(curve)
  // Puts the given curve under the pointer at x = 0.5, so that a single tap cuts it there.
  const split = (object: Object3D) => {
    app.selection.seenCurvesNear = () => [
      { object: object as Line, point: [0.5, 0, 0], step: 0, distancePx: 0 },
    ]
    app.edit.startDrawingTool('split-curve')
    app.session.shell.runningTool!.takeTap({ clientX: 0, clientY: 0, pointerId: 1 })
  }
  split(curve)
  const pieces = shown()
  // The cut curve must not count as a deleted object, or it would come back on top of its pieces.
  app.layerTools.restoreAllObjects()
  expect(shown()).toEqual(pieces)
  app.edit.runHistoryStep('undo')
  select(curve)
  app.edit.explodeSelection()
  const segments = selectedRoots()
  // The curve was exploded after its cut was undone. Redoing the cut has to take away the
  // segments, which now stand for the curve.
  app.edit.runHistoryStep('redo')
  expect(shown()).toEqual(pieces)
  app.edit.runHistoryStep('undo')
  // Undo brings back what the cut replaced, the segments, and not the whole curve beside them.
  expect(shown()).toEqual(segments)

  split(segments[0]!)
  app.edit.runHistoryStep('undo')
  select(...segments)
  // The join removes the segments for good, and with them the object of the cut that could have
  // been redone.
  app.edit.joinSelection()
  toasts()
  app.edit.runHistoryStep('redo')
  expect(toasts()).toEqual(['没有可重做的操作'])
  expect(shown()).toEqual([curve])
})

test('an object that came apart turns back with its parts', () => {
  const curve = joinedCurve(2)
  const { app, select, selectedRoots } = openEditedModel(curve)
  select(curve)
  app.edit.reverseSelectionDirection()
  app.edit.explodeSelection()
  const segments = selectedRoots() as Line[]
  const starts = () => segments.map((segment) => readLineWorldPoints(segment)[0]!.x)
  // Reversed, the curve runs from 2 to 0, so its segments start at 2 and 1.
  expect(starts()).toEqual([2, 1])
  app.edit.runHistoryStep('undo')
  // Each segment is turned in place and keeps its position in the list: the one from 2 to 1 now
  // starts at 1, the other at 0.
  expect(starts()).toEqual([1, 0])
})

test('only what is seen is selected after a step', () => {
  const [hidden, other] = [polysurface(1), polysurface(1)]
  const opened = openEditedModel(hidden, other)
  const { app, select, selectedRoots } = opened
  select(hidden)
  move(opened, 7)
  // Hidden is not gone: the undo still moves the object and counts as done.
  app.layerTools.hideCurrentComponent()
  select(other)
  expect(app.edit.runHistoryStep('undo')).toBe(true)
  expect(hidden.matrixWorld.elements[12]).toBe(0)
  // The hidden object is not selected, and `other`, selected before the step, does not stay so
  // either.
  expect(selectedRoots()).toEqual([])
})

test('a step that lets objects come or go counts only when one did', () => {
  const panel = polysurface(1)
  const { app } = openEditedModel(panel)
  // Stands in for the selection queries with the one function that is used here; each object is
  // shown as itself, never as parts.
  const wholeObjects = { shownInsteadOf: (objects: readonly Object3D[]) => [...objects] }
  const { changePresence } = createEditSteps(app, wholeObjects as never)
  expect(changePresence([panel], () => {})).toBe(false)
  expect(changePresence([panel], () => app.opened.markSessionRemoved([panel]))).toBe(true)
  // Relies on the removal one line up: the panel is absent before the change and there after it.
  expect(changePresence([panel], () => app.opened.unmarkSessionRemoved([panel]))).toBe(true)
})
