/*
 * Checks when applying the dialog makes an undoable step, with two marks that share level 30 but
 * have world heights of 10 and 1. openDialog puts stubs around the dialog and collects the steps
 * it hands over.
 */
import { expect, test, vi } from 'vitest'
import { createSceneApp } from '../../tests/support/scene_app.ts'
import type { MeasurementMark } from '../base/markup/markup_record.ts'
import { createBatchFontSize } from './batch_font_size.ts'
import type { HistoryEntry } from './records.ts'

// Opening the dialog reads the active element to give the focus back later; null leaves nothing to
// focus.
vi.stubGlobal('document', { activeElement: null })

/** Two marks of one level, made far from and near to the model. */
function openDialog() {
  const { app, toasts } = createSceneApp()
  const marks = [10, 1].map(
    (labelWorldHeight, index) =>
      ({
        id: String(index),
        type: 'measurement',
        sizeLevel: 30,
        fontSize: 12,
        labelWorldHeight,
      }) as MeasurementMark,
  )
  app.session.markList.markupRecords = marks
  const steps: HistoryEntry[] = []
  app.markList.selectedMarkups = () => marks
  app.markList.selectedMeasurements = () => marks
  app.selection.currentSelectionItems = () => []
  // Runs redo at once, since the dialog has put the old sizes back by then. An empty answer means
  // success.
  app.edit.performEdit = (step) => {
    steps.push(step)
    return step.redo() ? '' : 'unchanged'
  }
  // The height depends on the level alone, so level 30 gives both marks 3.
  app.measure.measurementSizeFields = (_, sizeLevel) => ({
    sizeLevel,
    fontSize: sizeLevel * 0.4,
    labelWorldHeight: sizeLevel / 10,
    labelWorldHeightFontSize: sizeLevel * 0.4,
  })
  const dialog = createBatchFontSize(app)
  dialog.openBatchMeasurementSizeDialog()
  return { dialog, steps, toasts, heights: () => marks.map(({ labelWorldHeight }) => labelWorldHeight) }
}

test('the level that all marks have already makes them alike, once it was previewed', () => {
  const { dialog, steps, toasts, heights } = openDialog()
  dialog.previewBatchMeasurementSize('30', { writeNumber: true })
  dialog.applyBatchMeasurementSize()
  expect([heights(), toasts()]).toEqual([[3, 3], ['已统一 2 项测量标注字号为 30，可撤销（仅本次查看）']])
  steps[0]!.undo()
  expect(heights()).toEqual([10, 1])
})

test('what was only looked at is no change', () => {
  const { dialog, steps, heights } = openDialog()
  // The field already holds 30 and no mark was touched, so no preview runs.
  dialog.applyBatchMeasurementSize()
  expect([heights(), steps]).toEqual([[10, 1], []])
})
