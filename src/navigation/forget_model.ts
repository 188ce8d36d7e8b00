/*
 * Returns navigation to how it is without a model: the named views are emptied, their panels
 * closed, the orbit stopped, the quad views reset by the passed callback, and the session buttons
 * updated.
 */
import type { App } from './app.ts'

/** What happens here when the model is gone. */
export function createForgetModel({ session, navigation }: App, resetQuadViews: () => void) {
  const state = session.navigation

  function forgetModel() {
    state.namedViews = []
    navigation.closeNamedViewsPanel()
    navigation.closeViewSessionHistoryPanel()
    navigation.stopAutoOrbit({ closePanel: true })
    resetQuadViews()
    state.enlargedView = null
    state.dynamicBoundsWasActive = false
    navigation.setAxisGizmoActive(false)
    navigation.updateViewSessionButtons()
  }

  return { forgetModel }
}
