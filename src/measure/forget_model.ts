/*
 * Closes the dialogs of measuring, then stops edge analysis and puts its mode back to `naked` for
 * the next model.
 */
import type { App } from './app.ts'

/** What happens here when the model goes. */
export function createForgetModel({ measure }: App) {
  function forgetModel() {
    measure.closeBatchMeasurementSizeDialog({ render: false, restoreFocus: false })
    measure.closeAreaBatchDialog()
    measure.closeMeasurementStyleDialog()
    measure.stopEdgeAnalysis()
    measure.setEdgeAnalysisMode('naked')
  }

  return { forgetModel }
}
