import { reduceViewportPointerState } from '../navigation/core/pointer_tracking.ts'
import { setShown } from '../page/elements/element_state.ts'
import type { App } from './app.ts'

const noPointers = reduceViewportPointerState(null, { type: 'reset' })

/** Resets every tool, selection, markup and panel for a model change. Called by the teardown alone. */
export function createSessionReset(app: App) {
  const { ui, session, shell, selection, navigation, measure, field, edit } = app

  function resetModelSessionState() {
    resetDialogsAndHistory()
    selection.resetSelection()
    showEverything()
    navigation.resetQuadViews()
    selection.endRectangleGesture({ restoreInteraction: false })
    releasePointers()
    resetMeasuring()
    resetMarkups()
    selection.dropSnapPreview()
    // A command that still waits for a selection would run on the first tap in the new model.
    shell.cancelPendingCommand({ announce: false })
    shell.setToolMode('select')
    field.redrawMarkupLayer()
    forgetFile()
    setShown(ui.objectInfo, false)
    ui.viewport.classList.remove('has-selection')
    selection.renderSelectionDetails()
  }

  function resetDialogsAndHistory() {
    if (session.measure.batchMeasurementSizeSession) {
      measure.closeBatchMeasurementSizeDialog({ render: false, restoreFocus: false })
    }
    field.cancelSearchIndexBuild()
    field.resetFieldPanel()
    field.resetTextFindReplace()
    session.shell.confirmDialogCloser?.()
    // A file from another app may arrive while one of these is open.
    shell.closeColorPicker()
    selection.closeSelectByColorDialog()
    for (const dialog of [ui.objectSnapDialog, ui.selectionFilterDialog]) shell.setDialogOpen(dialog, false)
    edit.closeObjectPropertiesDialog()
    if (session.edit.geometryParameterCommand) edit.closeGeometryParameterDialog()
    if (session.field.captureSession) field.closeCaptureDialog({ restoreFocus: false })
    session.edit.sessionHistory.clear()
    edit.refreshHistoryButtons()
    session.edit.pointTransformSession = null
  }

  function showEverything() {
    const { loading } = session
    loading.hiddenObjects.clear()
    loading.isolatedObjects.clear()
    loading.isolatedLayerIndices = null
    loading.objectLockOverrides.clear()
    loading.modelHasHiddenObjects = false
    loading.showAllOverride = false
    loading.isolationMode = 'normal'
  }

  function releasePointers() {
    const { markupDrag } = session.field
    const { markupPointerTracker } = session.shell
    const heldPointers = [markupDrag?.pointerId, ...markupPointerTracker.activePointerIds]
    for (const pointerId of heldPointers) {
      if (pointerId !== undefined && ui.markupLayer.hasPointerCapture(pointerId)) {
        ui.markupLayer.releasePointerCapture(pointerId)
      }
    }
    session.shell.canvasPointerDown = null
    session.shell.markupPointerTracker = noPointers
    session.shell.canvasPointerTracker = noPointers
    session.shell.menuDismissPointers.clear()
    session.navigation.doubleTapState = null
    session.selection.pickRejectionNotified = false
    shell.cancelDeferredSelectionClear()
    selection.clearLongPressTimer()
    session.selection.longPressFired = false
    selection.setContinuousAdd(false, { announce: false, closeMenu: false })
  }

  function resetMeasuring() {
    session.measure.measurementDraft = null
    measure.closeAreaBatchDialog()
    measure.closeMeasurementStyleDialog()
  }

  function resetMarkups() {
    const state = session.field
    field.resetMarkupPlacement()
    state.markupStrokeDraft = null
    state.markupRecords = []
    field.clearMarkupSelection()
    state.markupDrag = null
    ui.markupLayer.classList.remove('interacting')
    field.closeMarkupTextDialog()
  }

  function forgetFile() {
    session.field.siteIssues = []
    field.renderSiteIssueList()
    session.field.fieldSearchIndex = null
    session.field.fieldRecordByObject = new WeakMap()
    session.field.searchIndexNoticeShown = false
    session.loading.openFileInfo = null
  }

  return { resetModelSessionState }
}
