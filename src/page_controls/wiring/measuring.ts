/*
 * Connects the choices for area and coordinate marks, the dialog for the size of several marks,
 * and the edge analysis panel. Style choices go to the measure module, while the batch size
 * belongs to edit, which previews each input and applies it on confirmation. The batch dialog
 * handles its own keys and also reacts when the window loses focus.
 */
import { focusOpener } from '../../page/elements/element_state.ts'
import { trapDialogFocus, wireDialogKeys } from '../../shell/dialogs.ts'
import { onBackdropTap, onClick, onEscape } from '../../shell/wiring/listeners.ts'
import type { App } from '../app.ts'

/** The style dialogs of measurements, the font size of several marks, and the edge analysis. */
export function wireMeasuringControls(app: App) {
  wireStyleDialogs(app)
  wireBatchSize(app)
  wireEdgeAnalysis(app)
}

function wireStyleDialogs({ ui, measure }: App) {
  ui.separateAreaBatch.addEventListener('click', () => measure.createSeparateAreaMarks())
  ui.totalAreaBatch.addEventListener('click', () => measure.createTotalAreaMark())
  const cancelBatch = () => measure.cancelAreaBatchChoice()
  onClick([ui.cancelAreaBatch, ui.dismissAreaBatch], cancelBatch)
  wireDialogKeys(ui.areaBatchDialog, cancelBatch)

  // The area and coordinate dialogs share their handlers, so the measure module has to know which
  // of the two is being answered.
  onClick([ui.chooseAreaAnnotation, ui.choosePointCoordinateAnnotation], () =>
    measure.chooseMeasurementStyle('annotation'),
  )
  onClick([ui.chooseAreaText, ui.choosePointCoordinateLeader], () => measure.chooseMeasurementStyle('text'))
  const cancelStyle = () => measure.cancelMeasurementStyle()
  onClick([ui.cancelAreaStyle, ui.dismissAreaStyle], cancelStyle)
  onClick([ui.cancelPointCoordinateStyle, ui.dismissPointCoordinateStyle], cancelStyle)
  wireDialogKeys(ui.areaStyleDialog, cancelStyle)
  wireDialogKeys(ui.pointCoordinateStyleDialog, cancelStyle)
}

function wireBatchSize({ ui, session, edit }: App) {
  const dialog = ui.batchMeasurementSizeDialog
  const close = () => edit.closeBatchMeasurementSizeDialog()
  onClick([ui.closeBatchMeasurementSize, ui.cancelBatchMeasurementSize], close)
  onBackdropTap(dialog, close)
  ui.applyBatchMeasurementSize.addEventListener('click', () => edit.applyBatchMeasurementSize())

  const { batchMeasurementSizeSlider: slider, batchMeasurementSizeNumber: number } = ui
  // The slider has to write its value into the number field. Typing there previews without
  // writing, so the text is not changed under the cursor, and the finished input is written back
  // on change.
  slider.addEventListener('input', () =>
    edit.previewBatchMeasurementSize(slider.value, { writeNumber: true }),
  )
  number.addEventListener('input', () => edit.previewBatchMeasurementSize(number.value))
  number.addEventListener('change', () =>
    edit.previewBatchMeasurementSize(number.value, { writeNumber: true }),
  )
  ui.batchMeasurementSizeMaximum.addEventListener('change', () => edit.applyBatchSizeSliderMaximum())

  // Handled here instead of by wireDialogKeys because Enter applies the size. Escape is kept from
  // listeners further out, so one press closes no more than this dialog. Other keys, Tab among
  // them, go to the focus trap.
  dialog.addEventListener('keydown', (event) => {
    if (event.key === 'Escape') {
      event.preventDefault()
      event.stopPropagation()
      close()
    } else if (event.key === 'Enter') {
      event.preventDefault()
      edit.applyBatchMeasurementSize()
    } else {
      trapDialogFocus(event, dialog)
    }
  })
  window.addEventListener('blur', () => {
    // The listener outlives the dialog and the window often loses focus without it, so an open
    // session is required. The focus is not restored, as the window no longer has it.
    if (session.edit.batchMeasurementSizeSession) {
      edit.closeBatchMeasurementSizeDialog({ restoreFocus: false })
    }
  })
}

function wireEdgeAnalysis({ ui, measure }: App) {
  ui.nakedEdgeModeAll.addEventListener('change', () => measure.setEdgeAnalysisMode('all'))
  ui.nakedEdgeModeNaked.addEventListener('change', () => measure.setEdgeAnalysisMode('naked'))
  ui.nakedEdgeModeNonManifold.addEventListener('change', () => measure.setEdgeAnalysisMode('non-manifold'))
  ui.zoomNakedEdgeAnalysis.addEventListener('click', () => measure.zoomEdgeAnalysis())
  ui.addNakedEdgeAnalysisObjects.addEventListener('click', () => measure.addEdgeAnalysisObjects())
  ui.removeNakedEdgeAnalysisObjects.addEventListener('click', () => measure.removeEdgeAnalysisObjects())
  const close = () => measure.stopEdgeAnalysis({ announce: true })
  ui.closeNakedEdgeAnalysis.addEventListener('click', close)
  // Escape stops the analysis first and then hands the focus to the tool button.
  onEscape(ui.nakedEdgeAnalysisPanel, () => {
    close()
    focusOpener(ui.nakedEdgeAnalysisTool)
  })
}
