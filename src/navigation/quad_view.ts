/*
 * Switches between the single view and the four, and keeps one of the four active. A switch ends
 * running gestures, changes the session, then the overlay, and only then sizes or hands over the
 * cameras, since these steps read what the earlier ones set. Activating a view moves the gizmos to
 * its camera and leaves only its controls enabled. Clicks on titles lead here too: one activates,
 * a second in time enlarges the view and notes the display mode to return to.
 */
import { doubleTapMs, inputTime, quadTitleLongPressMs } from '../base/interaction/pointer_samples.ts'
import type { DisplayMode } from '../base/view/display_modes.ts'
import { VIEW_KEYS, type ViewKey } from '../base/view/view_keys.ts'
import { viewTitles } from '../base/view/view_names.ts'
import { setExpanded, setPressed, setShown } from '../page/elements/element_state.ts'
import { stopOrbitMotion } from '../views/orbit_internals.ts'
import type { App, Module } from './app.ts'
import type { QuadCameras } from './quad_cameras.ts'
import type { Turntable } from './turntable.ts'

/** The second press begins in time, and may last as long as a press that is no long press. */
const latestSecondClickMs = doubleTapMs + quadTitleLongPressMs

/** Four views in place of one. One of them is active: it takes the gestures, the tools and the transform gizmo. */
export function createQuadView(app: App, quadCameras: QuadCameras, turntable: Turntable) {
  const { ui, session, shell, display, navigation, views, notices } = app
  const state = session.navigation
  const settings = () => session.shell.displaySettings

  function setQuadViewEnabled(on: boolean, { carryActiveView = false }: { carryActiveView?: boolean } = {}) {
    if (on === session.views.quadViewActive) return
    if (on && !session.opened.currentModel) {
      shell.showToast('请先打开3DM模型，再使用四视窗')
      return
    }
    endRunningGestures()
    // Comes before the overlay and the cameras: refreshViewControls and bindGizmosToActiveView
    // both go by quadViewActive.
    views.showFourViews(on)
    showOverlay(on)
    if (on) enterQuadView()
    else leaveQuadView(carryActiveView)
    // The four views show every text, the single one only those that matter at its distance.
    display.scheduleAnnotationLodUpdate(true)
    notices.tell('viewsChanged')
  }

  function endRunningGestures() {
    shell.endGestures()
    cancelQuadTitleClick()
    // The next frame of the four views must not take an interaction from before the switch for one
    // that has just ended.
    Object.assign(state, {
      dynamicBoundsWasActive: false,
      lastQuadRenderTime: 0,
      quadInteractionWasActive: false,
    })
  }

  function showOverlay(on: boolean) {
    display.requestRedraw()
    shell.closeFloatingMenus()
    setShown(ui.quadViewOverlay, on)
    ui.quadViewOverlay.setAttribute('aria-hidden', String(!on))
    setPressed(ui.quadViewButton, on)
    setExpanded(ui.quadViewButton, on)
    ui.markupLayer.classList.toggle('quad-view-hidden', on)
    refreshViewControls()
  }

  function enterQuadView() {
    leaveEnlargedView()
    notices.tell('fourViewsEntered')
    navigation.stopAutoOrbit()
    // The single view would go on with it when it comes back.
    navigation.stopMainOrbitMotion()
    // Forced, as the insets may equal those of the last visit. The sizes read below depend on this
    // layout and on the overlay being shown already.
    navigation.layoutQuadViewOverlay({ force: true })
    for (const view of VIEW_KEYS) {
      const { width, height } = quadCameras.inputSize(view)
      quadCameras.resizeQuadViewCamera(view, width, height)
    }
    // Runs even though the view is the active one already, because the gizmos still have to move
    // over from the single view.
    activateQuadView(session.views.activeQuadView, { announce: false })
    if (Object.values(session.views.quadViewDisplayModes).includes('wireframe'))
      display.scheduleEdgeBatch({ force: true })
    navigation.updateAxisGizmoVisibility()
    const linked = settings().quadViewsLinked ? '开' : '关'
    shell.showToast(`四视窗已打开；当前活动：${viewTitles[session.views.activeQuadView]} · 联动${linked}`)
  }

  /** The gizmo must be back in the single view before the controls and cameras change under it. */
  function leaveQuadView(carryActiveView: boolean) {
    const view = session.views.activeQuadView
    if (session.views.autoOrbitRunning) navigation.stopAutoOrbit({ closePanel: true })
    bindGizmosToActiveView()
    navigation.applyViewPreset(session.views.singleViewPreset, { recoverOrbitInput: true })
    // Follows the preset of the single view, which it replaces with the side and extent of the
    // active one. Without it the single view returns to its own preset.
    if (carryActiveView) quadCameras.carryQuadCameraToMainView(view)
    // What it showed may be hidden by now.
    navigation.keepModelInSight()
    display.cancelModelEdgeBuild()
    display.clearQuadModeCaches()
    if (display.globalEdgesRequired()) display.scheduleEdgeBatch()
    else display.refreshEdgeOverlays()
    ui.quadViewMarkupItems.replaceChildren()
    display.showWorldGridPlaneForView(session.views.singleViewPreset)
    navigation.updateAxisGizmoVisibility()
  }

  function activateQuadView(view: ViewKey, { announce = true }: { announce?: boolean } = {}) {
    const changed = views.workInQuadView(view)
    // Done for an unchanged view too; enterQuadView relies on it.
    bindGizmosToActiveView()
    if (changed) {
      display.requestRedraw()
      shell.endDoubleTap()
      turntable.restartTurntableClock()
    }
    refreshViewControls()
    if (changed) notices.tell('viewsChanged')
    if (announce) shell.showToast(`已激活${viewTitles[view]}；可直接选物、测量和平移缩放`)
  }

  function refreshViewControls() {
    const { quadViewActive, activeQuadView, quadViewControls, orbitControls } = session.views
    orbitControls.enabled = navigation.canEnableMainOrbitControls()
    for (const view of VIEW_KEYS) {
      const controls = quadViewControls[view]
      // At most one of the four sets of controls is on, and none while the gizmo is dragged, or
      // the same drag would move the camera as well. Motion left in the others is stopped, so that
      // it cannot go on when they are enabled again.
      controls.enabled = quadViewActive && view === activeQuadView && !session.display.gizmoIsDragged
      if (!controls.enabled) stopOrbitMotion(controls)
    }
  }

  function bindGizmosToActiveView(): boolean {
    const view = session.views.quadViewActive ? session.views.activeQuadView : null
    const camera = view ? session.views.quadViewCameras[view] : session.views.activeCamera
    const element = view ? views.quadViewInputElement(view) : ui.canvas
    // Without an element there is nothing to bind to; the gizmos stay where they were and no
    // notice goes out.
    if (!element) return false
    notices.tell('activeViewChanged', camera, element)
    return true
  }

  function setQuadDisplayMode(mode: DisplayMode, quadViews: readonly ViewKey[] = VIEW_KEYS) {
    views.showQuadViewsIn(mode, quadViews)
    if (mode === 'wireframe') display.scheduleEdgeBatch({ force: true })
    display.requestRedraw()
    notices.tell('viewsChanged')
  }

  // Clicks on the titles

  function handleQuadTitleClick(view: ViewKey) {
    const first = state.lastQuadTitleClick
    const isSecond = first?.view === view && inputTime() - first.at <= latestSecondClickMs
    // Forgotten in either case, after it was compared: a third click starts a new pair instead of
    // enlarging again. A click on another title is no second click; it activates that view and is
    // remembered in its place.
    cancelQuadTitleClick()
    if (isSecond) {
      maximizeQuadView(view)
      return
    }
    activateQuadView(view)
    state.lastQuadTitleClick = { view, at: inputTime() }
  }

  function cancelQuadTitleClick() {
    state.lastQuadTitleClick = null
  }

  function maximizeQuadView(view: ViewKey) {
    if (!session.views.quadViewActive) return
    cancelQuadTitleClick()
    activateQuadView(view, { announce: false })
    // The mode is taken while the four views are still there.
    const mode = session.views.quadViewDisplayModes[view]
    setQuadViewEnabled(false, { carryActiveView: true })
    // The single view's own mode must be noted before the line below replaces it.
    state.enlargedView = { mode, singleViewMode: settings().displayMode }
    display.changeSettings({ displayMode: mode }, { forThisModel: true })
    shell.showToast(`${viewTitles[view]}已放大`)
  }

  function leaveEnlargedView() {
    const { enlargedView } = state
    // Cleared at once, so that the mode is given back one time at most. If the view was enlarged
    // in wireframe and the setting still says so, the former mode returns; with nothing enlarged,
    // undefined matches no mode and the setting stays.
    state.enlargedView = null
    // Else the user has chosen another one since.
    if (enlargedView?.mode === settings().displayMode)
      display.changeSettings({ displayMode: enlargedView.singleViewMode }, { forThisModel: true })
  }

  return {
    setQuadViewEnabled,
    activateQuadView,
    refreshViewControls,
    bindGizmosToActiveView,
    setQuadDisplayMode,
    handleQuadTitleClick,
    cancelQuadTitleClick,
    maximizeQuadView,
    leaveEnlargedView,
  } satisfies Module
}
