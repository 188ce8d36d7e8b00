import { followsTheModel } from '../base/markup/markup_record.ts'
import type { App } from './app.ts'

/** What happens here when something happened below. */
export function hearNotices({ notices, markupTools, session }: App) {
  // The points that the tool had taken are still drawn, and labels made way for its guide.
  notices.hear('toolChanged', ({ left }) => {
    if (left) markupTools.redrawMarkupLayer()
  })
  notices.hear('quadViewsSettled', (views) => markupTools.redrawQuadViewMarkups(views))
  notices.hear('toolProgressed', () => markupTools.redrawMarkupLayer())
  notices.hear('marksChanged', () => markupTools.redrawMarkupLayer())
  notices.hear('viewMoved', () => {
    if (markupTools.hasDraftPoints() || session.markList.markupRecords.some(followsTheModel))
      markupTools.scheduleMarkupRedraw()
  })
  notices.hear('viewsChanged', () => {
    // The tap that chose one of the four views may select a label, and those are the ones of the active view.
    if (session.views.quadViewActive) markupTools.redrawMarkupLayer()
    // An arrow on the screen is seen in the view that it was drawn in.
    else markupTools.scheduleMarkupRedraw()
  })
}
