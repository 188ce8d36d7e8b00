import { isShown } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'
import { privacyChoiceReminder } from './online/privacy.ts'

/** Something that one press of the back button closes. */
interface BackStep {
  readonly isOpen: () => boolean
  readonly close: () => void
}

declare global {
  interface Window {
    /** Called by the host app; false hands the press back to it. */
    TavikHandleBack?: () => boolean
  }
}

/**
 * What the phone's back button closes: the innermost open thing, one for each press. The order of the list is the order of
 * the layers on the screen, the topmost first.
 */
export function createBackButton(app: App) {
  const {
    ui,
    session,
    shell,
    pageControls,
    selection,
    opening,
    layerTools,
    planeTools,
    navigation,
    savedViews,
    edit,
    measure,
    field,
    markupTools,
    markList,
  } = app

  const panel = (element: HTMLElement, close: () => void): BackStep => ({
    isOpen: () => isShown(element),
    close,
  })

  const textDialog = (dialog: HTMLElement, close: () => void) =>
    panel(dialog, () => shell.leaveDialog(dialog, close))

  const rectangle: BackStep = {
    isOpen: () => session.selection.rectangleGesture !== null,
    // The finger that drew it is still down: it must neither turn the view from now on nor tap when it is lifted.
    close: () => shell.endGestures(),
  }

  /** While a file is opened the press never reaches the host app, which would close the page over it. */
  const whileOpening: readonly BackStep[] = [
    panel(ui.largeModelReleaseDialog, () => opening.resolveReleaseDialog(false)),
    panel(ui.loading, () => {
      if (isShown(ui.cancelModelLoad)) opening.cancelModelLoad()
    }),
    { isOpen: () => opening.isLoadNoticeOpen(), close: () => opening.dismissLoadNotice() },
  ]

  const dialogs: readonly BackStep[] = [
    panel(ui.policyDocumentPanel, () => pageControls.closePolicyDocument()),
    panel(ui.privacyChoicePanel, () => shell.showToast(privacyChoiceReminder)),
    panel(ui.colorPickerDialog, () => shell.closeColorPicker()),
    {
      isOpen: () => session.shell.confirmDialogCloser !== null,
      close: () => session.shell.confirmDialogCloser?.(),
    },
    {
      isOpen: () => session.edit.batchMeasurementSizeSession !== null,
      close: () => edit.closeBatchMeasurementSizeDialog(),
    },
    panel(ui.transformPrecisionDialog, () => edit.closeTransformPrecisionDialog({ restoreFocus: true })),
    { isOpen: () => field.isTextFindReplaceOpen(), close: () => field.closeTextFindReplace() },
    panel(ui.quadViewModePicker, () => pageControls.closeQuadViewModePicker()),
    panel(ui.selectByColorDialog, () => selection.closeSelectByColorDialog({ restoreFocus: true })),
    panel(ui.objectSnapDialog, () => shell.setDialogOpen(ui.objectSnapDialog, false, ui.objectSnapTool)),
    panel(ui.selectionFilterDialog, () =>
      shell.setDialogOpen(ui.selectionFilterDialog, false, ui.selectionFilterTool),
    ),
    panel(ui.rotate3dDialog, () => edit.hideRotate3dDialog({ cancelled: true })),
    textDialog(ui.objectPropertiesDialog, () => edit.closeObjectPropertiesDialog({ restoreFocus: true })),
    panel(ui.geometryParameterDialog, () => edit.closeGeometryParameterDialog()),
    panel(ui.sectionPlaneCreateDialog, () =>
      planeTools.closeSectionPlaneCreateDialog({ restoreFocus: true }),
    ),
    panel(ui.quadCapturePanel, () => field.closeCaptureDialog()),
    panel(ui.areaBatchDialog, () => measure.cancelAreaBatchChoice()),
    panel(ui.areaStyleDialog, () => measure.cancelMeasurementStyle()),
    panel(ui.markupPlaneModeDialog, () => markupTools.returnToMarkupAnchorDialog()),
    panel(ui.markupAnchorModeDialog, () => markupTools.cancelMarkupPlacement()),
    panel(ui.pointCoordinateStyleDialog, () => measure.cancelMeasurementStyle()),
    textDialog(ui.layerEditDialog, () => layerTools.returnToLayerActionSheet()),
    panel(ui.layerActionSheet, () => layerTools.closeLayerActionSheet({ restoreFocus: true })),
    textDialog(ui.markupTextDialog, () => markupTools.closeMarkupTextDialog()),
  ]

  const panelsAndMenus: readonly BackStep[] = [
    {
      isOpen: () =>
        ui.settingsPanel.classList.contains('open') || isShown(ui.tutorialPanel) || isShown(ui.aboutPanel),
      close: () => shell.closeSidePanels(),
    },
    { isOpen: () => shell.isSidePanelOpen(), close: () => shell.closeLayersAndFieldPanels() },
    { isOpen: () => shell.anyFloatingMenuOpen(), close: () => shell.closeFloatingMenus() },
    panel(ui.sectionClippingPanel, () => planeTools.closeSectionPanel()),
    panel(ui.namedViewsPanel, () => savedViews.closeNamedViewsPanel({ restoreFocus: true })),
    panel(ui.viewSessionHistoryPanel, () => savedViews.closeViewSessionHistoryPanel({ restoreFocus: true })),
    panel(ui.workplanePanel, () => planeTools.closeWorkplanePanel()),
    panel(ui.autoOrbitPanel, () => navigation.closeAutoOrbitPanel()),
    panel(ui.screenshotPanel, () => field.hideScreenshotPanel()),
    {
      isOpen: () => session.measure.edgeAnalysisActive || isShown(ui.nakedEdgeAnalysisPanel),
      close: () => measure.stopEdgeAnalysis({ announce: false }),
    },
  ]

  /** What goes on in the view below them. */
  const inView: readonly BackStep[] = [
    {
      isOpen: () => session.selection.pendingCommand !== null,
      close: () => selection.cancelPendingCommand(),
    },
    { isOpen: () => session.shell.toolMode !== 'select', close: () => shell.setToolMode('select') },
    {
      isOpen: () => session.edit.transformGizmoEnabled || isShown(ui.transformPanel),
      close: () => edit.disableTransformGizmo(),
    },
    {
      isOpen: () => session.selection.continuousAddSelection,
      close: () => selection.setContinuousAdd(false, { announce: true, closeMenu: false }),
    },
    {
      isOpen: () => markList.selectedMarkups().length > 0,
      close() {
        markList.clearMarkupSelection()
        markupTools.redrawMarkupLayer()
      },
    },
  ]

  /** Everything else is open on top of them. */
  const fourViews: BackStep = {
    isOpen: () => session.views.quadViewActive,
    close: () => navigation.setQuadViewEnabled(false),
  }

  /** Nothing shows yet that it is on its way, and leaving the app would drop it. */
  const recentFile: BackStep = {
    isOpen: () => opening.isRecentFileAwaited(),
    close: () => opening.tellAwaited(),
  }

  let warnedUntil = 0
  /** With nothing open the app is left, and the work is lost with the page: the user is told once before. */
  const leaving: BackStep = {
    isOpen: () => performance.now() > warnedUntil && shell.unsavedWork() !== '',
    close() {
      shell.showToast(`再按一次返回将退出，${shell.unsavedWork()}会丢失`, 3000)
      // A busy page hears two presses at once: nobody could read the warning between them.
      requestAnimationFrame(() => {
        warnedUntil = performance.now() + 3000
      })
    },
  }

  const steps = [
    ...whileOpening,
    rectangle,
    ...dialogs,
    ...panelsAndMenus,
    ...inView,
    fourViews,
    recentFile,
    leaving,
  ]

  function handleBack(): boolean {
    const step = steps.find(({ isOpen }) => isOpen())
    step?.close()
    return step !== undefined
  }

  function installBackButton() {
    window.TavikHandleBack = handleBack
  }

  return { handleBack, installBackButton } satisfies Module
}
