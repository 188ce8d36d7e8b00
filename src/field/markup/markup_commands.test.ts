/*
 * Runs the real deletion command with a real markup list, selection and edit history over a
 * recording app, and compares the ids on the page after each step of delete, undo and redo. Here
 * returnMarkups adds the marks straight back, so no view or component keeps one away.
 */
import { expect, test } from 'vitest'
import { createRecordingApp } from '../../../tests/support/recording_app.ts'
import type { MarkupRecord } from '../../base/markup/markup_record.ts'
import { createEditHistory } from '../../session_edit/core/edit_history.ts'
import { createMarkupCommands } from './markup_commands.ts'
import { createMarkupList } from './markup_list.ts'
import { createMarkupSelection } from './markup_selection.ts'

test('deleted marks come back selected with undo, unless an issue has brought them back already', () => {
  const { app } = createRecordingApp()
  const history = createEditHistory()
  app.edit.recordSessionEdit = history.record
  app.measure.isMarkupOnRemovedObject = () => false
  Object.assign(app.field, createMarkupSelection(app), createMarkupList(app), {
    returnMarkups: (marks: MarkupRecord[]) => app.field.addMarkups(marks),
  })
  const marks = ['a', 'b', 'c'].map((id) => ({ id, type: 'measurement' }) as MarkupRecord)
  app.field.addMarkups(marks)
  app.field.selectMarkups(['a', 'b'])
  const shown = () => app.session.field.markupRecords.map(({ id }) => id).sort()

  // Deleting reads nothing from the places, so an empty object is enough.
  createMarkupCommands(app, {} as never).deleteSelectedMarkups()
  expect(shown()).toEqual(['c'])
  history.undo()
  expect([shown(), [...app.session.field.selectedMarkupIds]]).toEqual([
    ['a', 'b', 'c'],
    ['a', 'b'],
  ])
  history.redo()
  // A second object with the id of the first mark: undo must add only b, or a would be listed
  // twice.
  app.field.addMarkups([{ ...marks[0]! }])
  history.undo()
  expect(shown()).toEqual(['a', 'b', 'c'])
})
