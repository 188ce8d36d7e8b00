/*
 * Runs the deletion of selected marks against the list and selection modules inside a recording
 * app, then walks its history entry through undo, redo and undo again.
 */
import { expect, test } from 'vitest'
import { createRecordingApp } from '../../../tests/support/recording_app.ts'
import type { MarkupRecord } from '../../base/markup/markup_record.ts'
import { createMarkupList } from '../../mark_list/markup_list.ts'
import { createMarkupSelection } from '../../mark_list/markup_selection.ts'
import { createMarksDeletion } from './marks_deletion.ts'

test('deleted marks come back selected with undo, unless an issue has brought them back already', () => {
  const { app } = createRecordingApp()
  const history = app.session.edit.sessionHistory
  app.markList.isMarkupOnRemovedObject = () => false
  Object.assign(app.markList, createMarkupSelection(app), createMarkupList(app))
  // Undo hands the marks to the field; here that only puts them back into the list.
  Object.assign(app.field, { returnMarkups: (marks: MarkupRecord[]) => app.markList.addMarkups(marks) })
  const marks = ['a', 'b', 'c'].map((id) => ({ id, type: 'measurement' }) as MarkupRecord)
  app.markList.addMarkups(marks)
  app.markList.selectMarkups(['a', 'b'])
  const shown = () => app.session.markList.markupRecords.map(({ id }) => id).sort()

  createMarksDeletion(app).deleteSelectedMarkups()
  expect(shown()).toEqual(['c'])
  history.undo()
  expect([shown(), [...app.session.markList.selectedMarkupIds]]).toEqual([
    ['a', 'b', 'c'],
    ['a', 'b'],
  ])
  history.redo()
  // A copy with the id of 'a' returns between redo and undo. Undo adds only ids that the list
  // lacks, so 'b' alone comes back and 'a' is not doubled.
  app.markList.addMarkups([{ ...marks[0]! }])
  history.undo()
  expect(shown()).toEqual(['a', 'b', 'c'])
})
