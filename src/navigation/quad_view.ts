import { doubleTapMs, quadTitleLongPressMs } from '../base/interaction/pointer_samples.ts'
import { type DisplayMode, defaultQuadViewDisplayModes } from '../base/view/display_modes.ts'
import { VIEW_KEYS, type ViewKey } from '../base/view/view_keys.ts'
import { viewTitles } from '../base/view/view_names.ts'
import { setExpanded, setPressed, setShown } from '../page/elements/element_state.ts'
import type { App } from './app.ts'
import { stopOrbitMotion } from './orbit_internals.ts'
import type { QuadCameras } from './quad_cameras.ts'
import type { Turntable } from './turntable.ts'
import type { ViewTitleChips } from './view_title_chips.ts'

/** A press that began in time keeps the first click alive, and may last as long as a press that is no long press. */
const latestSecondClickMs = doubleTapMs + quadTitleLongPressMs

/** Four views in place of one. One of them is active: it takes the gestures, the tools and the transform gizmo. */
export function createQuadView(
  app: App,
  quadCameras: QuadCameras,
  turntable: Turntable,
  { updateQuadViewTiles }: ViewTitleChips,
) {
  const { ui, session, shell, loading, display, navigation, measure, field, edit } = app
  const state = session.navigation
  const settings = () => session.shell.displaySettings

  function setQuadViewEnabled(on: boolean, { carryActiveView = false }: { carryActiveView?: boolean } = {}) {
    if (on === state.quadViewActive) return
    if (on && !session.loading.currentModel) {
      shell.showToast('请先打开3DM模型，再使用四视窗')
      return
    }
    endRunningGestures(on)
    state.quadViewActive = on
    showOverlay(on)
    if (on) enterQuadView()
    else leaveQuadView(carryActiveView)
    // The four views show every text, the single one only those that matter at its distance.
    loading.scheduleAnnotationLodUpdate(true)
    navigation.updateSingleViewTitle()
    // It says what one finger does in the active view.
    measure.showMeasurementGuide()
    shell.refreshToolPressedStates()
  }

  function endRunningGestures(entering: boolean) {
    shell.endGestures()
    cancelQuadTitleClick()
    if (!entering || state.modePickerContext === 'single')
      navigation.closeQuadViewModePicker({ restoreFocus: false })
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
    state.orbitControls.enabled = navigation.canEnableMainOrbitControls()
  }

  function enterQuadView() {
    leaveEnlargedView()
    field.returnEnlargedMarkups()
    navigation.stopAutoOrbit()
    // The single view would go on with it when it comes back.
    navigation.stopMainOrbitMotion()
    navigation.layoutQuadViewOverlay({ force: true })
    for (const view of VIEW_KEYS) {
      const { width, height } = quadCameras.inputSize(view)
      quadCameras.resizeQuadViewCamera(view, width, height)
    }
    activateQuadView(state.activeQuadView, { announce: false })
    if (Object.values(state.quadViewDisplayModes).includes('wireframe'))
      display.scheduleEdgeBatch({ force: true })
    navigation.setAxisGizmoActive(false)
    navigation.updateAxisGizmoVisibility()
    const linked = settings().quadViewsLinked ? '开' : '关'
    shell.showToast(`四视窗已打开；当前活动：${viewTitles[state.activeQuadView]} · 联动${linked}`)
  }

  /** The gizmo must be back in the single view before the controls and cameras change under it. */
  function leaveQuadView(carryActiveView: boolean) {
    const view = state.activeQuadView
    if (state.autoOrbitRunning) navigation.stopAutoOrbit({ closePanel: true })
    bindGizmosToActiveView()
    for (const controls of Object.values(state.quadViewControls)) {
      controls.enabled = false
      stopOrbitMotion(controls)
    }
    navigation.applyViewPreset(state.singleViewPreset, { recoverOrbitInput: true })
    if (carryActiveView) quadCameras.carryQuadCameraToMainView(view)
    // What it showed may be hidden by now.
    navigation.keepModelInSight()
    display.cancelModelEdgeBuild()
    display.clearQuadModeCaches()
    if (display.globalEdgesRequired()) display.scheduleEdgeBatch()
    else display.refreshEdgeOverlays()
    ui.quadViewMarkupItems.replaceChildren()
    display.showWorldGridPlaneForView(state.singleViewPreset)
    navigation.setAxisGizmoActive(session.loading.currentModel !== null)
    field.redrawMarkupLayer()
  }

  function activateQuadView(view: ViewKey, { announce = true }: { announce?: boolean } = {}) {
    const changed = view !== state.activeQuadView
    state.activeQuadView = view
    bindGizmosToActiveView()
    if (changed) {
      display.requestRedraw()
      // The labels that a tap selects are those of the active view.
      field.redrawMarkupLayer()
      shell.endDoubleTap()
      turntable.restartTurntableClock()
      measure.showMeasurementGuide()
    }
    for (const key of VIEW_KEYS) {
      const controls = state.quadViewControls[key]
      controls.enabled = state.quadViewActive && key === view && session.edit.gizmoPointer === null
      if (!controls.enabled) stopOrbitMotion(controls)
    }
    updateQuadViewTiles()
    if (announce) shell.showToast(`已激活${viewTitles[view]}；可直接选物、测量和平移缩放`)
  }

  function bindGizmosToActiveView(): boolean {
    const view = state.quadViewActive ? state.activeQuadView : null
    const camera = view ? state.quadViewCameras[view] : state.activeCamera
    const element = view ? quadCameras.quadViewInputElement(view) : ui.canvas
    if (!element) return false
    edit.bindGizmosToView(camera, element)
    return true
  }

  function setQuadDisplayMode(mode: DisplayMode, views: readonly ViewKey[] = VIEW_KEYS) {
    for (const view of views) state.quadViewDisplayModes[view] = mode
    if (mode === 'wireframe') display.scheduleEdgeBatch({ force: true })
    display.requestRedraw()
    updateQuadViewTiles()
  }

  function takeQuadDisplayModes(modes: Partial<Record<ViewKey, DisplayMode>>) {
    Object.assign(state.quadViewDisplayModes, defaultQuadViewDisplayModes, modes)
  }

  // Clicks on the titles

  function handleQuadTitleClick(view: ViewKey) {
    const first = state.lastQuadTitleClick
    const isSecond = first?.view === view && performance.now() - first.at <= latestSecondClickMs
    cancelQuadTitleClick()
    if (isSecond) {
      maximizeQuadView(view)
      return
    }
    activateQuadView(view)
    const timer = window.setTimeout(cancelQuadTitleClick, doubleTapMs)
    state.lastQuadTitleClick = { view, at: performance.now(), timer }
  }

  function cancelQuadTitleClick() {
    window.clearTimeout(state.lastQuadTitleClick?.timer)
    state.lastQuadTitleClick = null
  }

  function maximizeQuadView(view: ViewKey) {
    if (!state.quadViewActive) return
    cancelQuadTitleClick()
    navigation.closeQuadViewModePicker({ restoreFocus: false })
    activateQuadView(view, { announce: false })
    const mode = state.quadViewDisplayModes[view]
    setQuadViewEnabled(false, { carryActiveView: true })
    state.enlargedView = { mode, singleViewMode: settings().displayMode }
    shell.changeSettings({ displayMode: mode }, { forThisModel: true })
    shell.showToast(`${viewTitles[view]}已放大`)
  }

  function leaveEnlargedView() {
    const { enlargedView } = state
    state.enlargedView = null
    // Else the user has chosen another one since.
    if (enlargedView?.mode === settings().displayMode)
      shell.changeSettings({ displayMode: enlargedView.singleViewMode }, { forThisModel: true })
  }

  return {
    setQuadViewEnabled,
    activateQuadView,
    bindGizmosToActiveView,
    setQuadDisplayMode,
    takeQuadDisplayModes,
    handleQuadTitleClick,
    cancelQuadTitleClick,
    maximizeQuadView,
    leaveEnlargedView,
  }
}
