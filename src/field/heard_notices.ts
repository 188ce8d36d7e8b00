/*
 * Connects notices from elsewhere in the app to the field tools. Most are passed straight on to
 * one method; when the model leaves, everything tied to it is taken down in order: open panels,
 * the search index, the marks and finally the issues.
 */
import type { App } from './app.ts'
import { noIssues } from './state.ts'

/** What happens here when something happened below. */
export function hearNotices({ session, notices, markList, markupTools, field, opened }: App) {
  const state = session.field
  notices.hear('modelLeaves', () => {
    if (state.captureSession) field.closeCaptureDialog({ restoreFocus: false })
    field.hideScreenshotPanel()
    field.resetFieldPanel()
    field.resetTextFindReplace()
    // A build still under way is cancelled before the index is dropped.
    field.cancelSearchIndexBuild()
    state.fieldSearchIndex = null
    opened.forgetComponents()
    state.searchIndexNoticeShown = false
    markList.removeMarkups(session.markList.markupRecords)
    markList.clearMarkupSelection()
    // Also ends the placement of a new one, and draws the layer anew.
    markupTools.closeMarkupTextDialog()
    // Assigns into the existing object, so `state` and `session.field` remain the same one; the
    // list is drawn after that.
    Object.assign(state, noIssues())
    field.renderSiteIssueList()
  })
  notices.hear('panelsClosed', (which) => {
    // Closing only some of the panels leaves find and replace open.
    if (which === 'all') field.closeTextFindReplace()
  })
  notices.hear('filtersCleared', () => field.emptyFilterFields())
  notices.hear('selectionChanged', () => field.followSelection())
  notices.hear('lockedFound', (roots) => field.followLocked(roots))
  notices.hear('marksTouched', () => field.claimMarks())
  notices.hear('componentsChanged', () => field.scheduleSearchIndexBuild())
  notices.hear('objectsMoved', (roots) => field.renumberMoved(roots))
  notices.hear('marksRestored', () => field.claimRestoredMarks())
  notices.hear('viewReplaced', () => field.putAsideSingleView())
  notices.hear('sheetOpened', () => field.hideScreenshotPanel())
}
