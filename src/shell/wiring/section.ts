/*
 * Connects the buttons and fields of the section plane, of the dialog that creates one, and of the
 * workplane to the `display` services. The handlers keep no state of their own. Changes in the
 * section panel take two routes: a finished change applies all inputs, while typing a depth just
 * previews it.
 */
import type { SectionOrientation } from '../../display/records.ts'
import type { App } from '../app.ts'
import { wireDialogKeys } from '../dialogs.ts'
import { onClick, onDataClick } from './listeners.ts'

/** The section plane with its panel, and the workplane. */
export function wireSectionControls(app: App) {
  wireSectionPlane(app)
  wireSectionCreation(app)
  wireWorkplane(app)
}

function wireSectionPlane({ ui, display, selection }: App) {
  ui.sectionPreviewButton.addEventListener('click', () => display.openSectionPlaneFeature())
  ui.sectionClippingNewButton.addEventListener('click', () => {
    // The panel is closed first, so that it does not stay open along with the dialog.
    display.closeSectionPanel()
    display.openSectionPlaneCreateDialog()
  })
  ui.sectionClippingDeleteButton.addEventListener('click', () => display.deleteSectionPlane())
  ui.sectionClippingDisableButton.addEventListener('click', () => display.toggleSectionPlane())
  ui.selectSectionPlaneTool.addEventListener('click', () => selection.quickSelectSectionPlane())

  onClick([ui.closeSectionClipping, ui.sectionClippingDone], () => display.closeSectionPanel())
  ui.sectionClippingReset.addEventListener('click', () => display.recenterSectionPlane())
  // A change to one of these has the materials rebuilt; the plane's visibility, name and depth
  // below are applied without that.
  const cutting = [
    ui.sectionClippingEnabled,
    ui.sectionClippingCustomDepth,
    ui.sectionClippingScope,
    ui.sectionClippingCap,
    ui.sectionClippingEdges,
    ui.sectionClippingFlip,
  ]
  for (const control of cutting) {
    control.addEventListener('change', () => display.applySectionPanelInputs({ rebuildMaterials: true }))
  }
  for (const control of [ui.sectionClippingShowPlane, ui.sectionClippingName, ui.sectionClippingDepth]) {
    control.addEventListener('change', () => display.applySectionPanelInputs({ rebuildMaterials: false }))
  }
  // `input` fires at every keystroke, so half-typed text has to be expected; `change` applies the
  // depth once the entry is finished.
  ui.sectionClippingDepth.addEventListener('input', () => {
    const text = ui.sectionClippingDepth.value.trim()
    const depth = Number(text)
    // The test for empty text is needed because `Number('')` is 0: clearing the field would
    // otherwise preview a depth of 0. "-" gives NaN and "-2" is negative, so both leave the
    // preview alone, while "12." already counts as 12.
    if (text !== '' && Number.isFinite(depth) && depth >= 0) display.previewSectionDepth(depth)
  })
}

function wireSectionCreation({ ui, display }: App) {
  const dialog = ui.sectionPlaneCreateDialog
  onDataClick(dialog, 'section-plane-orientation', (orientation) =>
    display.startSectionPlaneDrawing(orientation as SectionOrientation),
  )
  const close = () => display.closeSectionPlaneCreateDialog({ restoreFocus: true })
  // The backdrop is an element of its own here, so a plain click on it is enough to close.
  onClick([ui.closeSectionPlaneCreate, ui.cancelSectionPlaneCreate, ui.sectionPlaneCreateBackdrop], close)
  wireDialogKeys(dialog, close)
}

function wireWorkplane({ ui, shell, display }: App) {
  ui.workplaneObjectPreviewButton.addEventListener('click', () => display.startWorkplanePick('object'))
  ui.workplaneThreePointPreviewButton.addEventListener('click', () =>
    display.startWorkplanePick('three-point'),
  )
  onClick([ui.closeWorkplanePanel, ui.finishWorkplane], () => display.closeWorkplanePanel())
  ui.resetWorkplaneWorldXY.addEventListener('click', () => {
    display.restoreWorldWorkplane()
    shell.showToast('已恢复世界 XY 工作平面')
  })
  // Restores the same plane as the button in the workplane panel, but also closes the floating
  // menus before the toast is shown.
  ui.restoreTopPlaneButton.addEventListener('click', () => {
    display.restoreWorldWorkplane()
    shell.closeFloatingMenus()
    shell.showToast('TOP 工作平面已还原到世界原点 XY 平面')
  })
}
