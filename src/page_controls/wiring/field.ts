/*
 * Ties the site panel, the markup dialogs, the screenshot panel and the capture dialog to their
 * modules. A markup goes from the anchor choice, for a plane through a second dialog, to
 * startMarkupPlacement. A screenshot is put out directly, or the panel gives way to the capture
 * dialog, whose inputs all lead to updateCaptureSize or applyCapturePreset before a save. The
 * listeners stay for the life of the page, so the wiring should run once.
 */
import { validateSizeLevel } from '../../base/markup/size_scale.ts'
import { wireDialogKeys } from '../../shell/dialogs.ts'
import { onBackdropTap, onClick, onEscape, onKey } from '../../shell/wiring/listeners.ts'
import type { App } from '../app.ts'

/** The site panel with its search and issues, markups, screenshots and captures. */
export function wireFieldControls(app: App) {
  wireFieldPanel(app)
  wireMarkupPlacement(app)
  wireMarkupText(app)
  wireScreenshots(app)
  wireCapture(app)
}

function wireFieldPanel({ ui, shell, field, markupTools, display }: App) {
  ui.fieldButton.addEventListener('click', () => field.openFieldPanel())
  ui.closeField.addEventListener('click', () => shell.closeLayersAndFieldPanels())
  ui.searchBoard.addEventListener('click', () => field.runFieldSearch())
  onKey(ui.boardSearch, 'Enter', () => field.runFieldSearch())
  // Typing replaces the former search.
  ui.boardSearch.addEventListener('focus', () => ui.boardSearch.select())
  ui.applyFilters.addEventListener('click', () => field.applyFilters())
  for (const filter of [ui.floorFilter, ui.areaFilter, ui.elevationFilter]) {
    onKey(filter, 'Enter', () => {
      // Leaving the field also puts away an on-screen keyboard, which would cover part of the
      // result.
      filter.blur()
      field.applyFilters()
    })
  }
  ui.clearFilters.addEventListener('click', () => display.clearFilters())

  ui.addArrow.addEventListener('click', () => {
    shell.closeLayersAndFieldPanels()
    markupTools.startArrowTool()
  })
  ui.addText.addEventListener('click', () => {
    shell.closeLayersAndFieldPanels()
    // Focus is to return to the button that opens the panel, as the panels have just been closed.
    markupTools.openMarkupAnchorDialog('text', { returnFocus: ui.fieldButton })
  })
  ui.clearMarkup.addEventListener('click', () => markupTools.clearAllMarkups())
  ui.issueNote.addEventListener('input', () => field.claimNote())
  ui.saveIssue.addEventListener('click', () => field.saveSiteIssue())
  ui.shareScreenshot.addEventListener('click', () => void field.runSiteScreenshotOutput('share'))
}

function wireMarkupPlacement({ ui, session, markupTools }: App) {
  ui.chooseMarkupAnchorScreen.addEventListener('click', () => markupTools.startMarkupPlacement('screen'))
  ui.chooseMarkupAnchorModel.addEventListener('click', () => markupTools.startMarkupPlacement('model'))
  ui.chooseMarkupAnchorPlane.addEventListener('click', () => markupTools.openMarkupPlaneDialog())
  const cancelAnchor = () => markupTools.cancelMarkupPlacement()
  onClick([ui.cancelMarkupAnchorMode, ui.dismissMarkupAnchorMode], cancelAnchor)
  wireDialogKeys(ui.markupAnchorModeDialog, cancelAnchor)

  // Each button is paired with a function rather than a finished plane. The view and the session's
  // workplane can change after wiring, so the plane is worked out on the click.
  const planes = [
    [ui.chooseMarkupPlaneWorldXY, () => markupTools.worldMarkupPlane('world-xy')],
    [ui.chooseMarkupPlaneWorldXZ, () => markupTools.worldMarkupPlane('world-xz')],
    [ui.chooseMarkupPlaneWorldYZ, () => markupTools.worldMarkupPlane('world-yz')],
    [ui.chooseMarkupPlaneViewport, () => markupTools.currentViewMarkupPlane()],
    [ui.chooseMarkupPlaneWorkplane, () => markupTools.workplaneMarkupPlane(session.display.workplane)],
  ] as const
  for (const [button, planeOf] of planes) {
    button.addEventListener('click', () => markupTools.startMarkupPlacement('plane', planeOf()))
  }
  // Giving up the plane choice goes one step back to the anchor dialog. It does not cancel the
  // placement as cancelAnchor does.
  const backToAnchors = () => markupTools.returnToMarkupAnchorDialog()
  onClick([ui.cancelMarkupPlaneMode, ui.dismissMarkupPlaneMode], backToAnchors)
  wireDialogKeys(ui.markupPlaneModeDialog, backToAnchors)
}

function wireMarkupText({ ui, shell, markupTools, field }: App) {
  ui.editSelectedMarkup.addEventListener('click', () => markupTools.editSelectedMarkup())
  ui.convertSelectedMarkup.addEventListener('click', () => markupTools.convertSelectedMarkup())
  ui.deleteSelectedMarkup.addEventListener('click', () => field.deleteSelectedMarkups())

  const close = () => markupTools.closeMarkupTextDialog()
  ui.cancelMarkupText.addEventListener('click', close)
  ui.confirmMarkupText.addEventListener('click', () => markupTools.confirmMarkupTextDialog())
  // Tapping beside the dialog or pressing Escape goes through leaveDialog, whereas the cancel
  // button closes directly.
  const leave = () => shell.leaveDialog(ui.markupTextDialog, close)
  onBackdropTap(ui.markupTextDialog, leave)
  onEscape(ui.markupTextDialog, leave)
  ui.markupTextInput.addEventListener('keydown', (event) => {
    // Enter alone is left to the text field. With Ctrl, or Cmd on a Mac, it confirms.
    if (event.key === 'Enter' && (event.ctrlKey || event.metaKey)) markupTools.confirmMarkupTextDialog()
  })

  ui.markupTextSize.addEventListener('input', () =>
    markupTools.setMarkupTextSize(Number(ui.markupTextSize.value)),
  )
  // While someone types, the number field must not be rewritten under the cursor, hence
  // writeNumber: false. Typing 12 passes through 1, which is applied if it is a valid level; input
  // that fails the check changes nothing yet.
  ui.markupTextSizeNumber.addEventListener('input', () => {
    const typed = validateSizeLevel(ui.markupTextSizeNumber.value)
    if (typed.ok) markupTools.setMarkupTextSize(typed.value, { writeNumber: false })
  })
  // Fires when the input is finished, so the value is now read in full and a problem may be
  // announced.
  ui.markupTextSizeNumber.addEventListener('change', () => markupTools.readMarkupTextSize({ announce: true }))
  ui.markupTextSliderMaximum.addEventListener('change', () =>
    markupTools.applyMarkupSliderMaximum({ announce: true }),
  )
  ui.markupArrowSize.addEventListener('input', () =>
    markupTools.readArrowSizeLevel(ui.markupArrowSize, ui.markupArrowSizeValue),
  )
}

function wireScreenshots({ ui, session, field }: App) {
  const close = () => field.hideScreenshotPanel({ restoreFocus: true })
  ui.closeScreenshotPanel.addEventListener('click', close)
  onEscape(ui.screenshotPanel, close)
  ui.saveScreenshotButton.addEventListener('click', () => void field.runSiteScreenshotOutput('save'))
  ui.shareScreenshotClientButton.addEventListener('click', () => void field.runSiteScreenshotOutput('share'))
  ui.openHighResolutionScreenshotButton.addEventListener('click', () => {
    // No focus is restored here because the capture dialog opens next.
    field.hideScreenshotPanel()
    const { quadViewActive, activeQuadView, singleViewPreset } = session.views
    // The context goes along with the view, since the same view key can stand for a quad tile or
    // the single view.
    if (quadViewActive) field.openCaptureDialog(activeQuadView, 'quad')
    else field.openCaptureDialog(singleViewPreset, 'single')
  })
}

function wireCapture({ ui, shell, field }: App) {
  // Called once per field during wiring; the inner function is the listener. Typing a size makes
  // the preset 'custom', and as a value set from script fires no change event, applyCapturePreset
  // is not triggered by it.
  const typeSize = (edited: 'width' | 'height') => () => {
    ui.quadCapturePreset.value = 'custom'
    field.updateCaptureSize(edited)
  }
  ui.quadCaptureWidth.addEventListener('input', typeSize('width'))
  ui.quadCaptureHeight.addEventListener('input', typeSize('height'))
  // A new aspect is handled like an edited width.
  ui.quadCaptureAspect.addEventListener('change', () => field.updateCaptureSize('width'))
  ui.quadCaptureMultiplier.addEventListener('input', () => field.updateCaptureSize())
  for (const choice of [ui.quadCapturePreset, ui.quadCaptureView]) {
    choice.addEventListener('change', () => field.applyCapturePreset())
  }
  for (const option of [ui.quadCaptureGrid, ui.quadCaptureWorldAxes, ui.quadCapturePlaneAxes]) {
    option.addEventListener('change', () => field.updateCaptureSize())
  }
  ui.quadCaptureTransparent.addEventListener('change', () => {
    // These presets are smaller with a transparent background.
    if (['hd', '1080'].includes(ui.quadCapturePreset.value)) field.applyCapturePreset()
    else field.updateCaptureSize()
  })

  // The view of a turned phone has another shape. A keyboard changes the height alone.
  let pageWidth = 0
  // The observer also reports once right after observe. pageWidth is still 0 then, so that call
  // does no more than store the width. Turning a phone from 390 by 844 to 844 by 390 changes the
  // width and applies the preset again; a keyboard that cuts 844 to 500 leaves 390 and is ignored.
  new ResizeObserver(([page]) => {
    const { width } = page!.contentRect
    if (pageWidth > 0 && width !== pageWidth) {
      field.applyCapturePreset()
      void field.refreshCapturePreview()
    }
    // Stored after the comparison, otherwise the old and new widths would always be equal.
    pageWidth = width
  }).observe(document.documentElement)

  ui.quadCaptureRefresh.addEventListener('click', () => field.refreshCapturePreview())
  const close = () => field.closeCaptureDialog()
  onClick([ui.quadCaptureClose, ui.quadCaptureBackdrop], close)
  wireDialogKeys(ui.quadCapturePanel, close)
  ui.quadCaptureSave.addEventListener('click', () => {
    // The size is checked once more at the click, and a result that is not ok ends the save here.
    if (!field.updateCaptureSize().ok) return
    // The session can be gone while the dialog is still open, so it is fetched now and its absence
    // is reported instead of saving.
    const capture = field.activeCaptureSession()
    if (capture)
      void field.saveHighResolutionCapture(capture.view, capture.context, field.readCaptureSettings())
    else shell.showToast('视窗或模型已改变，请重新打开截取设置')
  })
}
