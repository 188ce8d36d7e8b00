import { expect, test } from 'vitest'
import type { AppOf } from '../src/app.ts'
import { createRecordingApp } from './support/recording_app.ts'

test('a folder writes its own slice of the session state; writing another one does not compile', () => {
  const { session }: AppOf<'field'> = createRecordingApp().app
  session.field.siteIssues = [{}]
  session.field.selectedMarkupIds.add('a')
  expect(session.field.siteIssues).toHaveLength(1)

  const { loading, selection } = session
  const attempts = [
    // @ts-expect-error: a field
    () => (session.loading.openFileInfo = null),
    // @ts-expect-error: a field of a slice taken apart
    () => (loading.showAllOverride = true),
    // @ts-expect-error: a set
    () => loading.hiddenObjects.clear(),
    // @ts-expect-error: a map
    () => session.edit.sessionJoinKinds.set('a', 'curve'),
    // @ts-expect-error: a list
    () => selection.selectionItems.push(),
    // @ts-expect-error: a field of a record in the slice
    () => (selection.selectionFilter.enabled = true),
  ]
  expect(attempts).toHaveLength(6)
})
