import { clampTransformGizmoSize } from '../../base/view/settings_record.ts'
import { setPressed } from '../../page/elements/element_state.ts'
import type { App, Module } from '../app.ts'

/** Brings the settings of the transform gizmo into it: its size, and the quarter turns of its rotation handles. */
export function createGizmoSettings({ ui, session, shell, display, edit }: App) {
  const settings = () => session.shell.displaySettings

  function applyGizmoSize() {
    edit.setGizmoSize(clampTransformGizmoSize(settings().transformGizmoSize))
    display.overlayChanged()
  }

  function applyRotationSnap() {
    // A drag that began without the snap would end at an angle that neither the old nor the new setting allows.
    if (edit.hasGizmoGesture()) edit.cancelGizmoGesture({ restoreSelection: true, resync: true })
    const on = settings().orthogonalRotationSnapEnabled
    edit.setGizmoRotationSnap(on)
    setPressed(ui.orthogonalRotationToggle, on)
    ui.orthogonalRotationToggle.title = on ? 'F8 正交旋转已开启（90°）' : 'F8 正交旋转已关闭'
    edit.refreshTransformPanel()
  }

  function toggleOrthogonalRotationSnap() {
    const on = !settings().orthogonalRotationSnapEnabled
    display.changeSettings({ orthogonalRotationSnapEnabled: on })
    shell.showToast(on ? 'F8 正交旋转已开启：拖动旋转按 90° 捕捉' : 'F8 正交旋转已关闭：拖动旋转恢复自由角度')
  }

  return { applyGizmoSize, applyRotationSnap, toggleOrthogonalRotationSnap } satisfies Module
}
