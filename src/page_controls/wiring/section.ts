/*
 * Connects the section plane, the dialog that starts a new one, and the workplane to planeTools.
 * Changes in the section panel all reach applySectionPanelInputs, which is told whether materials
 * must be rebuilt. A new plane starts with a choice of orientation and goes on to drawing, while a
 * workplane is picked from an object or by three points.
 */
import type { SectionOrientation } from '../../display/records.ts'
import { wireDialogKeys } from '../../shell/dialogs.ts'
import { onClick, onDataClick } from '../../shell/wiring/listeners.ts'
import type { App } from '../app.ts'

/** The section plane with its panel, and the workplane. */
export function wireSectionControls(app: App) {
  wireSectionPlane(app)
  wireSectionCreation(app)
  wireWorkplane(app)
}

function wireSectionPlane({ ui, planeTools, selection }: App) {
  ui.sectionPreviewButton.addEventListener('click', () => planeTools.openSectionPlaneFeature())
  ui.sectionClippingNewButton.addEventListener('click', () => {
    // The panel closes before the dialog opens, so the two are not open together.
    planeTools.closeSectionPanel()
    planeTools.openSectionPlaneCreateDialog()
  })
  ui.sectionClippingDeleteButton.addEventListener('click', () => planeTools.deleteSectionPlane())
  ui.sectionClippingDisableButton.addEventListener('click', () => planeTools.toggleSectionPlane())
  ui.selectSectionPlaneTool.addEventListener('click', () => selection.quickSelectSectionPlane())

  onClick([ui.closeSectionClipping, ui.sectionClippingDone], () => planeTools.closeSectionPanel())
  ui.sectionClippingReset.addEventListener('click', () => planeTools.recenterSectionPlane())
  // Changes to these controls ask for the materials to be rebuilt. The name, the depth and the
  // display of the plane are applied without that, so a new control must go into the list that
  // fits its effect.
  const cutting = [
    ui.sectionClippingEnabled,
    ui.sectionClippingCustomDepth,
    ui.sectionClippingScope,
    ui.sectionClippingCap,
    ui.sectionClippingEdges,
    ui.sectionClippingFlip,
  ]
  for (const control of cutting) {
    control.addEventListener('change', () => planeTools.applySectionPanelInputs({ rebuildMaterials: true }))
  }
  for (const control of [ui.sectionClippingShowPlane, ui.sectionClippingName, ui.sectionClippingDepth]) {
    control.addEventListener('change', () => planeTools.applySectionPanelInputs({ rebuildMaterials: false }))
  }
  // Depth has two listeners: each keystroke gives a preview, and the finished input is applied by
  // the change listener above.
  ui.sectionClippingDepth.addEventListener('input', () => planeTools.previewTypedDepth())
}

function wireSectionCreation({ ui, planeTools }: App) {
  const dialog = ui.sectionPlaneCreateDialog
  // The cast is not checked at run time, so the attribute values in the page must match
  // SectionOrientation.
  onDataClick(dialog, 'section-plane-orientation', (orientation) =>
    planeTools.startSectionPlaneDrawing(orientation as SectionOrientation),
  )
  const close = () => planeTools.closeSectionPlaneCreateDialog({ restoreFocus: true })
  onClick([ui.closeSectionPlaneCreate, ui.cancelSectionPlaneCreate, ui.sectionPlaneCreateBackdrop], close)
  wireDialogKeys(dialog, close)
}

function wireWorkplane({ ui, shell, planeTools }: App) {
  ui.workplaneObjectPreviewButton.addEventListener('click', () => planeTools.startWorkplanePick('object'))
  ui.workplaneThreePointPreviewButton.addEventListener('click', () =>
    planeTools.startWorkplanePick('three-point'),
  )
  onClick([ui.closeWorkplanePanel, ui.finishWorkplane], () => planeTools.closeWorkplanePanel())
  ui.resetWorkplaneWorldXY.addEventListener('click', () => {
    planeTools.restoreWorldWorkplane()
    shell.showToast('已恢复世界 XY 工作平面')
  })
  // Restores the same plane as the button above, but also closes the floating menus before the
  // message appears.
  ui.restoreTopPlaneButton.addEventListener('click', () => {
    planeTools.restoreWorldWorkplane()
    shell.closeFloatingMenus()
    shell.showToast('TOP 工作平面已还原到世界原点 XY 平面')
  })
}
