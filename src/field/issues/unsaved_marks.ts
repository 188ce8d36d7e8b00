import { type MarkupRecord, soundMarkups } from '../../base/markup/markup_record.ts'
import { pageStorage } from '../../base/storage/storage.ts'
import { copyAsJson, fieldsOf, numberOr } from '../../base/storage/stored_values.ts'
import type { App } from '../app.ts'
import { normalizeMarkupAnchor } from '../core/markup_plane.ts'
import { fitMarkupsToShape, moveWithView } from '../core/markup_shape.ts'
import { readSiteIssues } from '../core/site_issue_store.ts'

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
    return !marks.every((mark) => kept.has(textOf(mark)))
  }

  /** As they were saved, as they come back to this phone, and as they move when it is turned. */
  function textsOf(markups: readonly MarkupRecord[], savedAspect: unknown): string[] {
    const shapes = [numberOr(savedAspect, 0), navigation.viewportAspect()] as const
    const moved = markups.map((markup) => moveWithView(markup, ...shapes))
    return [...markups, ...fitMarkupsToShape(markups, ...shapes), ...moved].map(textOf)
  }

  /** The note of an issue that was brought back stands in the field, too. */
  function hasUnsavedNote(): boolean {
    const saved = savedIssues()
    const note = ui.issueNote.value.trim()
    if (note !== '' && !saved.some((issue) => issue.note === note)) return true
    // Storage may have refused an issue that is on the page's list.
    const kept = new Set(saved.map((issue) => JSON.stringify(issue)))
    return session.field.siteIssues.some((issue) => !kept.has(JSON.stringify(issue)))
  }

  function savedIssues() {
    const file = session.loading.openFileInfo
    return file ? readSiteIssues(pageStorage(), file) : []
  }

  return { hasUnsavedMarks, hasUnsavedNote }
}

/** Without the last digits of numbers, which change when the phone is turned and turned back. */
const textOf = (markup: MarkupRecord) =>
  JSON.stringify(markup, (_, value) => (typeof value === 'number' ? Number(value.toPrecision(9)) : value))
