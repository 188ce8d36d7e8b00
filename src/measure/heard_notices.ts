import type { App } from './app.ts'

/** What happens here when something happened below. */
export function hearNotices({ notices, measure }: App) {
  notices.hear('modelLeaves', () => {
    measure.closeAreaBatchDialog()
    measure.closeMeasurementStyleDialog()
    measure.stopEdgeAnalysis()
    measure.setEdgeAnalysisMode('naked')
  })
  // What is analysed may have gone, or come back.
  notices.hear('shownChanged', () => measure.refreshEdgeAnalysis())
  notices.hear('selectionDescribed', () => measure.refreshEdgeAnalysis())
}
