import { Mesh } from 'three'
import { expect, test } from 'vitest'
import { createFakeUi } from '../../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../../tests/support/recording_app.ts'
import { createFooterTexts } from './footer_texts.ts'

test('below a picture stands the note of its own panel, though what was measured for the last one is still to be seen, and of marks only when they are, too', () => {
  const { app: recording } = createRecordingApp()
  const app = { ...recording, ui: createFakeUi() }
  Object.assign(app.ui.issueNote, { value: '' })
  const { markList, field, opened } = app.session
  const measured = { id: 'a', type: 'measurement', color: '' } as const
  markList.markupRecords = [measured]
  field.shownIssue = { id: '1', objectId: 'GB-6', markups: [measured], note: '缝隙只有 20' }
  const textsAbout = (id: string) => {
    const panel = new Mesh()
    panel.userData = { attributes: { id } }
    opened.primarySelectedObject = panel
    app.selection.nameSelection = () => id
    return createFooterTexts(app).footerTexts()
  }
  expect(textsAbout('GB-6')).toMatchObject({ component: 'GB-6', note: '缝隙只有 20' })
  expect(textsAbout('GB-7')).toMatchObject({ component: 'GB-7', note: '' })
  markList.markupRecords.push({ id: 'b', type: 'arrow', color: '' })
  expect(textsAbout('GB-7')).toMatchObject({ note: '见箭头 / 文字标记' })
  markList.markupRecords[1]!.screenQuadView = 'top'
  expect(textsAbout('GB-7')).toMatchObject({ note: '' })
})
