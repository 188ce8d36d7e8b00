import type { App } from '../../app.ts'
import { copyAsJson, listOf } from '../../navigation/core/stored_values.ts'
import { pageStorage } from '../../shell/core/storage.ts'
import { normalizeMarkupAnchor } from '../core/markup_plane.ts'
import { readSiteIssues } from '../core/site_issue_store.ts'

/** What of the field work ends with the open model, because neither a site issue nor a snapshot holds it. */
export function createUnsavedMarks({ ui, session, navigation }: App) {
  function hasUnsavedMarks(): boolean {
    const marks = copyAsJson(session.field.markupRecords, []).map(normalizeMarkupAnchor)
    if (marks.length === 0) return false
    const saved = [
      ...savedIssues().map(({ markups }) => markups),
      ...navigation.savedSnapshots().map((snapshot) => snapshot.session.markups),
    ]
    const kept = new Set(saved.flatMap(listOf).map((mark) => JSON.stringify(mark)))
    return !marks.every((mark) => kept.has(JSON.stringify(mark)))
  }

  /** The note of an issue that was brought back stands in the field, too. */
  function hasUnsavedNote(): boolean {
    const note = ui.issueNote.value.trim()
    return note !== '' && !savedIssues().some((issue) => issue.note === note)
  }

  function savedIssues() {
    const file = session.loading.openFileInfo
    return file ? readSiteIssues(pageStorage(), file) : []
  }

  return { hasUnsavedMarks, hasUnsavedNote }
}
