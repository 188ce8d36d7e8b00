import { isPickTool } from '../base/interaction/running_tool.ts'
import { VIEW_KEYS } from '../base/view/view_keys.ts'
import type { App } from './app.ts'

/** What happens here when something happened below. */
export function hearNotices({ session, notices, navigation }: App) {
  const state = session.navigation
  notices.hear('modelLeaves', () => {
    if (session.views.quadViewActive) navigation.setQuadViewEnabled(false)
    navigation.endPointingOut()
  })
  notices.hear('modelGone', () => {
    navigation.stopAutoOrbit({ closePanel: true })
    navigation.resetQuadViews()
    state.enlargedView = null
    state.dynamicBoundsWasActive = false
    navigation.setAxisGizmoActive(false)
  })
  notices.hear('toolChanged', ({ left, tool }) => {
    // Nobody hits a point of a model that turns.
    if (tool) navigation.stopAutoOrbit({ closePanel: true })
    navigation.applyViewPreset(undefined, { recoverOrbitInput: isPickTool(left) && !isPickTool(tool) })
    for (const view of VIEW_KEYS) navigation.configureQuadViewControls(view)
  })
  // Both say what happens in the view that is worked in.
  notices.hear('viewsChanged', () => {
    session.shell.runningTool?.showGuide?.()
    navigation.updateAutoOrbitPanel()
  })
  notices.hear('quadViewSized', (view, width, height) => {
    navigation.resizeQuadViewCamera(view, width, height)
  })
  notices.hear('pictureBegins', () => navigation.endPointingOut())
  notices.hear('shownChanged', ({ hasChanged, appeared }) => {
    if (!hasChanged) return
    navigation.coverFocus()
    // What a new model shows first is chosen when all of it is known.
    if (!session.opened.isInstalling) navigation.keepModelInSight(appeared)
  })
  notices.hear('panelsClosed', () => navigation.takeRoomBack())

  notices.hear('settingsTakeEffect', (followUp) => {
    const { quadViewActive, activeQuadView } = session.views
    if (followUp === 'axisGizmo') navigation.applyAxisGizmoSettings()
    if (followUp === 'linkedViews' && quadViewActive) navigation.syncLinkedQuadViews(activeQuadView)
  })
}
