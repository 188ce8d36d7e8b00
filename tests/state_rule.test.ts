import { expect, test } from 'vitest'
import type { AppOf } from '../src/app.ts'
import { createRecordingApp } from './support/recording_app.ts'

test('a folder writes its own slice of the session state; writing another one does not compile', () => {
  const { session }: AppOf<'field' | 'markList'> = createRecordingApp().app
  session.field.siteIssues = [{}]
  session.markList.selectedMarkupIds.add('a')
  expect(session.field.siteIssues).toHaveLength(1)

  const { opened, selection } = session
  const attempts = [
    // @ts-expect-error: a field
    () => (session.opened.openFileInfo = null),
    // @ts-expect-error: a field of a slice taken apart
    () => (opened.showAllOverride = true),
    // @ts-expect-error: a set
    () => opened.hiddenObjects.clear(),
    // @ts-expect-error: a map
    () => session.opened.sessionJoinKinds.set('a', 'curve'),
    // @ts-expect-error: a list
    () => opened.selectionItems.push(),
    // @ts-expect-error: a field of a record in the slice
    () => (selection.selectionFilter.enabled = true),
  ]
  expect(attempts).toHaveLength(6)
})
