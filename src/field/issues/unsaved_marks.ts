import { copyAsJson, fieldsOf, numberOr } from '../../navigation/core/stored_values.ts'
import { pageStorage } from '../../shell/core/storage.ts'
import type { App } from '../app.ts'
import { normalizeMarkupAnchor } from '../core/markup_plane.ts'
import { soundMarkups } from '../core/markup_record.ts'
import { fitMarkupsToShape } from '../core/markup_shape.ts'
import { readSiteIssues } from '../core/site_issue_store.ts'
import type { MarkupRecord } from '../records.ts'

/** What of the field work ends with the open model, because neither a site issue nor a snapshot holds it. */
export function createUnsavedMarks({ ui, session, navigation }: App) {
  function hasUnsavedMarks(): boolean {
    const marks = copyAsJson(session.field.markupRecords, []).map(normalizeMarkupAnchor)
    if (marks.length === 0) return false
    const saved = [
      ...savedIssues().map(({ markups, camera }) => ({ markups, aspect: fieldsOf(camera)['aspect'] })),
      ...navigation.savedSnapshots().map(({ session: { markups, camera } }) => ({ markups, ...camera })),
    ]
    const kept = new Set(saved.flatMap(({ markups, aspect }) => textsOf(soundMarkups(markups), aspect)))
    return !marks.every((mark) => kept.has(JSON.stringify(mark)))
  }

  /** As they were saved, and as they come back to this phone. */
  function textsOf(markups: readonly MarkupRecord[], savedAspect: unknown): string[] {
    const fitted = fitMarkupsToShape(markups, numberOr(savedAspect, 0), navigation.viewportAspect())
    return [...markups, ...fitted].map((mark) => JSON.stringify(mark))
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
