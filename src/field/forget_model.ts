import type { App } from './app.ts'
import { noIssues } from './state.ts'

/** What happens here when the model goes. */
export function createForgetModel({ session, field }: App, resetTextFindReplace: () => void) {
  const state = session.field

  function forgetModel() {
    if (state.captureSession) field.closeCaptureDialog({ restoreFocus: false })
    field.hideScreenshotPanel()
    field.resetFieldPanel()
    resetTextFindReplace()
    forgetSearchIndex()
    field.removeMarkups(state.markupRecords)
    field.clearMarkupSelection()
    // Also ends the placement of a new one, and draws the layer anew.
    field.closeMarkupTextDialog()
    Object.assign(state, noIssues())
    field.renderSiteIssueList()
  }

  function forgetSearchIndex() {
    field.cancelSearchIndexBuild()
    state.fieldSearchIndex = null
    state.fieldRecordByObject = new WeakMap()
    state.componentByLabel = new WeakMap()
    state.searchIndexNoticeShown = false
  }

  return { forgetModel }
}
