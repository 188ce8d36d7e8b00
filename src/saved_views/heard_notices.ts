/*
 * Closes the panels of saved views and refreshes their buttons when other parts of the app report
 * a change.
 */
import type { App } from './app.ts'

/** What happens here when something happened below. */
export function hearNotices({ session, notices, savedViews }: App) {
  notices.hear('modelGone', () => {
    session.savedViews.namedViews = []
    savedViews.closeNamedViewsPanel()
    savedViews.closeViewSessionHistoryPanel()
    savedViews.updateViewSessionButtons()
  })
  notices.hear('panelOpened', (panel) => {
    if (panel === 'view') savedViews.updateViewSessionButtons()
  })
  notices.hear('sheetOpened', (sheet) => {
    // The named views panel itself tells 'views' on opening, which must not close it again.
    if (sheet !== 'plane') return
    savedViews.closeNamedViewsPanel()
    savedViews.closeViewSessionHistoryPanel()
  })
}
