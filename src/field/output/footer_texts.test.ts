/*
 * Checks which note the footer chooses when the note field is empty: the one saved with the shown
 * issue, the general hint about marks, or none. Both tests change the marks and the selected panel
 * in one session and read the texts again, so it is the state at reading time that counts.
 */
import { Mesh } from 'three'
import { expect, test } from 'vitest'
import { createRecordingApp } from '../../../tests/support/recording_app.ts'
import type { MarkupRecord } from '../../base/markup/markup_record.ts'
import { createFooterTexts } from './footer_texts.ts'

function takingPictures() {
  const { app } = createRecordingApp()
  // The empty field matters: text typed there would win over the saved note.
  Object.assign(app.ui, {
    issueNote: { value: '' },
    markupLayer: { clientWidth: 400, clientHeight: 800 },
  })
  const textsAbout = (id: string) => {
    const panel = new Mesh()
    panel.userData = { attributes: { id } }
    app.session.opened.primarySelectedObject = panel
    app.selection.nameSelection = () => id
    return createFooterTexts(app).footerTexts()
  }
  return { ...app.session, textsAbout }
}

test('below a picture stands the note of its own panel, though what was measured for the last one is still to be seen, and of marks only when they are, too', () => {
  const { markList, field, textsAbout } = takingPictures()
  const measured = { id: 'a', type: 'measurement', color: '' } as const
  markList.markupRecords = [measured]
  field.shownIssue = { id: '1', objectId: 'GB-6', markups: [measured], note: '缝隙只有 20' }
  expect(textsAbout('GB-6')).toMatchObject({ component: 'GB-6', note: '缝隙只有 20' })
  // The issue belongs to another object, so its note is dropped, and a measurement alone doesn't
  // call for the hint.
  expect(textsAbout('GB-7')).toMatchObject({ component: 'GB-7', note: '' })
  markList.markupRecords.push({ id: 'b', type: 'arrow', color: '' })
  expect(textsAbout('GB-7')).toMatchObject({ note: '见箭头 / 文字标记' })
  // Ties the arrow to one quad view, which takes it out of this picture and the hint with it.
  markList.markupRecords[1]!.screenQuadView = 'top'
  expect(textsAbout('GB-7')).toMatchObject({ note: '' })
})

test.each([
  ['in', 0, '见箭头 / 文字标记'],
  ['far beside', 1e6, ''],
])('a saved note stands below the picture of its own panel, with a dot %s it', (_, x, noteOfNext) => {
  const { markList, field, textsAbout } = takingPictures()
  const dot: MarkupRecord = { id: 'a', type: 'dot', color: '', anchorMode: 'model', worldPoint: [x, 0, 0] }
  const arrowOfOtherView: MarkupRecord = { id: 'b', type: 'arrow', color: '' }
  markList.markupRecords = [dot]
  field.shownIssue = { id: '1', objectId: 'GB-6', markups: [dot, arrowOfOtherView], note: '边框变形' }
  // GB-6 keeps its note even with the dot out of view, because the object matches and no new mark
  // is shown. GB-7 gets the hint only while the dot is in view.
  expect([textsAbout('GB-6').note, textsAbout('GB-7').note]).toEqual(['边框变形', noteOfNext])
})
