import type { App } from './app.ts'

/** What happens here when the model goes. */
export function createForgetModel({ session, field }: App) {
  const state = session.field

  function forgetModel() {
    if (state.captureSession) field.closeCaptureDialog({ restoreFocus: false })
    field.hideScreenshotPanel()
    field.resetFieldPanel()
    field.resetTextFindReplace()
    forgetSearchIndex()
    forgetMarkups()
    state.siteIssues = []
    field.renderSiteIssueList()
  }

  function forgetSearchIndex() {
    field.cancelSearchIndexBuild()
    state.fieldSearchIndex = null
    state.fieldRecordByObject = new WeakMap()
    state.searchIndexNoticeShown = false
  }

  function forgetMarkups() {
    state.markupRecords = []
    state.markupDrag = null
    field.clearMarkupSelection()
    // Also ends the placement of a new one, and draws the layer anew.
    field.closeMarkupTextDialog()
  }

  return { forgetModel }
}
