import type { App } from './app.ts'

/** After any change of a lock: colours, the selection's buttons, and the gizmo, which locked objects don't get. */
export function refreshAfterLockChange({ session, display, selection, edit, opened }: App) {
  selection.keepWithinReach()
  opened.withPassCache(() => {
    display.runMaterialPass()
    selection.renderSelectionDetails()
    if (session.edit.transformGizmoEnabled) edit.attachTransformGizmo()
  })
}
