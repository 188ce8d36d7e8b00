/*
 * Subscribes the editing side to notices and answers each with calls on `edit`. The handles follow
 * the tool, the selection and the active view this way, while a leaving model takes its dialogs,
 * history and session geometry with it.
 */
import type { App } from './app.ts'

/** What happens here when something happened below. */
export function hearNotices({ session, notices, edit }: App) {
  const state = session.edit
  notices.hear('modelLeaves', () => {
    edit.disableTransformGizmo()
    edit.closeObjectPropertiesDialog()
    if (state.geometryParameterCommand) edit.closeGeometryParameterDialog()
    state.sessionHistory.clear()
    edit.refreshHistoryButtons()
    edit.closeBatchMeasurementSizeDialog({ render: false, restoreFocus: false })
  })
  notices.hear('modelIsTakenApart', () => {
    edit.restoreWholes()
    edit.disposeDuplicatedEdges()
    edit.disposeSessionGeometry()
    edit.clearDirectionArrows()
    // Disposed before the set is cleared, since the set is what leads to them here.
    for (const geometry of state.reversedGeometries) geometry.dispose()
    state.reversedGeometries.clear()
    state.sessionTransformOrigins.clear()
    state.deleteCommandTargets.clear()
    state.deletedRoots.clear()
  })
  notices.hear('toolChanged', ({ mode }) => {
    if (!session.edit.transformGizmoEnabled) return
    if (mode === 'select' || mode === 'zoom-selected') {
      edit.attachTransformGizmo()
    } else {
      // Detached but not switched off: `transformGizmoEnabled` stays true, so returning to a
      // selecting tool brings the handles back.
      edit.detachTransformGizmo()
      edit.setTransformPanelVisible(false)
    }
  })
  notices.hear('settingsTakeEffect', (followUp) => {
    if (followUp === 'transformGizmos') edit.applyGizmoSize()
    if (followUp === 'rotationSnap') edit.applyRotationSnap()
  })
  notices.hear('gesturesEnded', () => edit.resetGizmoPointers())
  notices.hear('panelOpened', (panel) => {
    // Hides the panel without marking it as closed, so a later attachment may show it again.
    edit.setTransformPanelVisible(false)
    if (panel === 'select' || panel === 'output') edit.refreshEditMenuState()
  })
  notices.hear('panelsClosed', (which) => {
    if (which !== 'all') return
    edit.closeTransformPrecisionDialog({ restoreFocus: false })
    edit.closeObjectPropertiesDialog({ restoreFocus: false })
  })
  notices.hear('selectionChanges', () => edit.clearDirectionArrows())
  // Handles that came with the section plane also leave through this call, once the plane is no
  // longer selected.
  notices.hear('selectionSettled', () => edit.attachTransformGizmo())
  notices.hear('selectionDescribed', () => {
    edit.updateBatchMeasurementSizeTool()
    edit.refreshTextEditPanel()
  })
  notices.hear('sectionPlanePicked', () => {
    edit.refreshEditMenuState()
    edit.bringGizmoToSectionPlane()
  })
  notices.hear('marksDrawn', () => edit.updateBatchMeasurementSizeTool())
  notices.hear('analysisChanged', () => edit.refreshEditMenuState())
  notices.hear('activeViewChanged', (camera, element) => edit.bindGizmosToView(camera, element))
}
