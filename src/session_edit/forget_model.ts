/*
 * Ends running edits and drops what editing has gathered in session.edit, so that nothing of one
 * model is carried over to the next.
 */
import type { App } from './app.ts'

/** What happens here when the model goes. */
export function createForgetModel({ session, edit }: App) {
  const state = session.edit

  function endEditing() {
    // A drag puts back what it moved.
    edit.disableTransformGizmo()
    edit.closeObjectPropertiesDialog()
    if (state.geometryParameterCommand) edit.closeGeometryParameterDialog()
    state.sessionHistory.clear()
    edit.refreshHistoryButtons()
  }

  function forgetModel() {
    state.sessionGroupRegistry.reset()
    state.sessionJoinKinds.clear()
    state.curveExplosions?.restoreAll()
    state.surfaceExplosions?.restoreAll()
    edit.disposeDuplicatedEdges()
    edit.disposeSessionGeometry()
    edit.clearDirectionArrows()
    // Dropping the references alone would not free the buffers these hold on the graphics card.
    for (const geometry of state.reversedGeometries) geometry.dispose()
    state.reversedGeometries.clear()
    state.sessionTransformOrigins.clear()
    edit.clearSessionRemoved()
  }

  return { endEditing, forgetModel }
}
