import { Matrix4, type Object3D } from 'three'
import { expect, test } from 'vitest'
import { blockOf, joinedCurve, openEditedModel, polysurface } from '../../tests/support/edited_model.ts'
import { applyPivotDelta, captureTransformSnapshot } from './core/transform_snapshot.ts'

/** Always the same numbers from 0 to 1 for the same start. */
function numbersFrom(start: number): () => number {
  let state = start
  return () => {
    state = (state * 1103515245 + 12345) % 2 ** 31
    return state / 2 ** 31
  }
}

/** Does edits in any order, as somebody who tries things out, and takes them all back. */
function tryThingsOut(start: number) {
  const next = numbersFrom(start)
  const among = <T>(list: readonly T[]) => list[Math.floor(next() * list.length)]!
  const objects = [polysurface(2), polysurface(3), joinedCurve(3), blockOf(polysurface(1), polysurface(2))]
  const records = objects.map(({ userData }) => userData.attributes)
  const { app, shown, select } = openEditedModel(...objects)
  const { edit, session } = app

  const edits = [
    () => {
      const before = captureTransformSnapshot(edit.transformableRoots())
      applyPivotDelta(before, new Matrix4(), new Matrix4().makeTranslation(1 + next(), 0, 0))
      edit.recordTransformEdit('移动', before)
    },
    () => {
      session.loading.layerActionSheetIndex = among([0, 1, 2])
      edit.assignSelectionToLayer(next() < 0.5)
    },
    edit.resetSessionAdjustments,
    edit.explodeSelection,
    edit.joinSelection,
    edit.groupSelectionTemporarily,
    edit.dissolveSelectedGroup,
    edit.reverseSelectionDirection,
    () => edit.runHistoryStep('undo'),
    () => edit.runHistoryStep('redo'),
  ]
  for (let step = 0; step < 40; step++) {
    if (next() < 0.4) select(...new Set<Object3D>([among(shown()), among(shown())]))
    else among(edits)()
  }
  while (edit.runHistoryStep('undo'));
  return {
    canUndo: session.edit.sessionHistory.snapshot().canUndo,
    moved: objects.filter(({ matrix }) => Math.abs(matrix.elements[12]!) > 1e-9),
    changed: objects.filter(({ userData }, index) => userData.attributes !== records[index]),
  }
}

test('whatever was done can be undone to the last edit', () => {
  for (let start = 1; start <= 60; start++) {
    expect({ start, ...tryThingsOut(start) }).toEqual({ start, canUndo: false, moved: [], changed: [] })
  }
})
