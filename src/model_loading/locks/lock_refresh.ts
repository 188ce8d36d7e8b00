import type { App } from '../app.ts'

/** After any change of a lock: colours, the selection's buttons, and the gizmo, which locked objects don't get. */
export function refreshAfterLockChange({ session, shell, selection, edit }: App) {
  shell.withPassCache(() => {
    shell.runMaterialPass()
    selection.renderSelectionDetails()
    if (session.edit.transformGizmoEnabled) edit.attachTransformGizmo()
  })
}
