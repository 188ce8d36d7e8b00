import type { App } from './app.ts'

/** What happens here when something happened below. */
export function hearNotices({ notices, opening }: App) {
  notices.hear('panelOpened', (panel) => {
    if (panel === 'file') opening.refreshRecentFileList()
  })
  notices.hear('viewLost', (isLost) => opening.tellViewLost(isLost))
}
