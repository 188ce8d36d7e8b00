import type { App } from './app.ts'

/**
 * Everything that lives as long as the page, made once and in this order. The order matters: controls must stand before
 * the listeners that watch them, and of the window's listeners the earlier ones may hide an event from the later ones.
 */
export function startUp(app: App) {
  const { shell, display, navigation, field, edit } = app

  shell.mountFeatureIcons()
  shell.installKeyboardSafeDialogs()
  shell.readStoredState()

  shell.createRenderer()
  display.createSceneObjects()
  field.createPlanarMarkupGroup()
  navigation.createMainControls()
  edit.createTransformGizmo()
  display.createViewerLights()

  shell.installPressGuards()
  navigation.createQuadControls()
  navigation.installZoomHold()
  edit.installGizmoListeners()
  field.createTextFindReplace()
  shell.installPointerListeners()
  shell.wireControls()
  shell.installBackButton()

  showFirstScreen(app)
  shell.installIdleFrameInvalidations()
}

function showFirstScreen(app: App) {
  const { session, shell, loading, navigation, selection, edit } = app

  session.shell.renderer.setAnimationLoop((time) => shell.runAnimationFrame(time))
  observeSizes(app)
  shell.setToolMode('select')
  selection.updateContinuousAddButton()
  edit.refreshEditMenuState()
  shell.syncSettingsControls()
  navigation.updateAutoOrbitPanel()
  loading.refreshEmptyStatePage()
  loading.restoreModelLoadJournal()

  shell.syncPrivacyChoice()
  shell.renderPrivacyStatus()
  shell.renderOnlineCheckTimes()
  shell.readNetworkState()
  shell.applyDisplaySettings()
  shell.resizeViewport()
  askForConsentOrWelcome(app)
}

function observeSizes({ ui, session, shell, navigation }: App) {
  new ResizeObserver(() => shell.resizeViewport()).observe(ui.viewport)
  // The four views leave room for the bars above and below them.
  const bars = new ResizeObserver(() => {
    if (session.navigation.quadViewActive) navigation.layoutQuadViewOverlay({ force: true })
  })
  for (const bar of document.querySelectorAll('.topbar')) bars.observe(bar)
  for (const bar of [ui.toolbar, ui.drawingGuide]) bars.observe(bar)
}

/** Nothing goes online before the user has accepted the privacy policy. */
function askForConsentOrWelcome({ session, shell }: App) {
  if (session.shell.privacyChoice !== 'accepted') {
    shell.openPrivacyChoice()
    return
  }
  if (!shell.isTutorialSeen()) shell.openTutorial()
  setTimeout(() => shell.runAutomaticNoticeCheck(), 800)
}
