/*
 * Checks that selectedMarkups judges anew at each call, while the ids that were selected stay the
 * same.
 */
import { expect, test } from 'vitest'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import { createMarkupSelection } from './markup_selection.ts'

test('a selected markup is selected only while its object is there, and its view', () => {
  const { app } = createRecordingApp()
  const [text, arrow] = [
    { id: 'text', type: 'text', anchorMode: 'model', worldPoint: [0, 0, 0] },
    { id: 'arrow', type: 'arrow' },
  ]
  app.session.markList.markupRecords = [text, arrow] as never
  let isRemoved = true
  Object.assign(app.markList, { isMarkupOnRemovedObject: (markup: object) => markup === text && isRemoved })
  const { selectMarkups, selectedMarkups } = createMarkupSelection(app)

  selectMarkups(['text', 'arrow'])
  expect(selectedMarkups()).toEqual([arrow])
  // The text comes back without being selected again, since its id was never taken out.
  isRemoved = false
  expect(selectedMarkups()).toEqual([text, arrow])
  // The arrow has no screenQuadView, so it belongs to none of the four views; the text is anchored
  // to the model and stays.
  app.session.views.quadViewActive = true
  expect(selectedMarkups()).toEqual([text])
})
