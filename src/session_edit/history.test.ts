/*
 * Runs undo and redo against opened models and reads the outcome from the objects themselves.
 * Moves go along x only, so `matrixWorld.elements[12]`, the x translation, tells where an object
 * stands. Several tests change the objects between the edit and its undo, by exploding, joining or
 * grouping them.
 */
import { Matrix4 } from 'three'
import { expect, test } from 'vitest'
import { openEditedModel, polysurface } from '../../tests/support/edited_model.ts'
import { applyPivotDelta, captureTransformSnapshot } from './core/transform_snapshot.ts'

/** Moves the selection as a drag does: first the objects, then the record of it. */
function move({ app }: ReturnType<typeof openEditedModel>, x: number): boolean {
  // The snapshot has to be taken before the objects move, because the record is made from the
  // former state.
  const before = captureTransformSnapshot(app.edit.transformableRoots())
  applyPivotDelta(before, new Matrix4(), new Matrix4().makeTranslation(x, 0, 0))
  return app.edit.recordTransformEdit('移动', before)
}

test('a move is undone and redone exactly, with its selection', () => {
  const [surface, other] = [polysurface(2), polysurface(1)]
  const opened = openEditedModel(surface, other)
  const { app, select, selectedRoots, toasts } = opened
  select(surface)
  // A move by nothing is refused and leaves no step, so the history holds only the move by 7.
  expect(move(opened, 0)).toBe(false)
  expect(move(opened, 7)).toBe(true)
  select(other)
  // Drops the toasts so far, so that the next reading holds only the one from undo.
  toasts()
  expect(app.edit.runHistoryStep('undo')).toBe(true)
  expect(toasts()).toEqual(['已撤销：移动（仅本次查看）'])
  expect(surface.matrixWorld.elements[12]).toBe(0)
  expect(selectedRoots()).toEqual([surface])
  app.edit.runHistoryStep('redo')
  expect(surface.matrixWorld.elements[12]).toBe(7)
  expect(app.edit.runHistoryStep('redo')).toBe(false)
  expect(toasts().at(-1)).toBe('没有可重做的操作')
})

test('the section plane stays selected when its move is undone', () => {
  const { app } = openEditedModel(polysurface(1))
  const { display } = app.session
  // The plane is selected through the session's flags, not through `select`.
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
  // The faces were split off after the move and stand where it had brought the surface.
  expect(faces[0]!.matrixWorld.elements[12]).toBe(7)
  // The explosion is no step of its own: this undo reaches the move, and the faces stay apart and
  // selected.
  app.edit.runHistoryStep('undo')
  expect(faces[0]!.matrixWorld.elements[12]).toBe(0)
  expect(selectedRoots()).toEqual(faces)

  // The parts go when they are joined. What was done to them is passed over, and holds up nothing.
  app.edit.runHistoryStep('redo')
  select(faces[0]!)
  move(opened, 3)
  app.edit.resetSessionAdjustments()
  select(...faces)
  app.edit.joinSelection()
  expect(selectedRoots()).toEqual([surface])
  // One call gets past the steps of the face that is gone and reaches the surface's own move.
  expect(app.edit.runHistoryStep('undo')).toBe(true)
  expect(surface.matrixWorld.elements[12]).toBe(0)
})

test('a group moves and goes back without the copy that was undone since', () => {
  const surface = polysurface(1)
  const opened = openEditedModel(surface)
  const { app, select, selectedRoots } = opened
  select(surface)
  app.session.loading.layerActionSheetIndex = 1
  app.edit.assignSelectionToLayer(true)
  // The assignment leaves its copy selected, so the group is made of the surface and that copy.
  select(surface, ...selectedRoots())
  app.edit.groupSelectionTemporarily()
  // Takes the copy away while the group that named it remains.
  app.edit.runHistoryStep('undo')

  select(surface)
  move(opened, 7)
  expect(app.edit.runHistoryStep('undo')).toBe(true)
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
  // The move was recorded for two separate objects. Undo selects them as they belong together now.
  expect(app.edit.isGroupSelection()).toBe(true)
})
