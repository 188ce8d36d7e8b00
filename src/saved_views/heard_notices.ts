import type { App } from './app.ts'

/** What happens here when something happened below. */
export function hearNotices({ notices, savedViews }: App) {
  notices.hear('modelGone', () => {
    savedViews.closeNamedViewsPanel()
    savedViews.closeViewSessionHistoryPanel()
    savedViews.updateViewSessionButtons()
  })
  notices.hear('panelOpened', (panel) => {
    if (panel === 'view') savedViews.updateViewSessionButtons()
  })
  notices.hear('sheetOpened', (sheet) => {
    if (sheet !== 'plane') return
    savedViews.closeNamedViewsPanel()
    savedViews.closeViewSessionHistoryPanel()
  })
}
