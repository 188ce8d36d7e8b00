import type { App } from './app.ts'

/**
 * Everything that lives as long as the page, made once and in this order. The order matters: controls must stand before
 * the listeners that watch them, and of the window's listeners the earlier ones may hide an event from the later ones.
 */
export function startUp(app: App) {
  const { pageControls, shell, display, navigation, markupTools, field, edit } = app

  pageControls.mountFeatureIcons()
  shell.installKeyboardSafeDialogs()
  pageControls.readStoredState()

  shell.createRenderer()
  display.createSceneObjects()
  markupTools.createPlanarMarkupGroup()
  navigation.createMainControls()
  edit.createTransformGizmo()
  display.createViewerLights()

  pageControls.installPressGuards()
  navigation.createQuadControls()
  navigation.installZoomHold()
  edit.installGizmoListeners()
  field.createTextFindReplace()
  pageControls.installPointerListeners()
  pageControls.wireControls()
  pageControls.installBackButton()

  showFirstScreen(app)
  pageControls.installIdleFrameInvalidations()
}

function showFirstScreen(app: App) {
  const { session, pageControls, shell, display, opening, navigation, selection, edit } = app

  session.shell.renderer.setAnimationLoop((time) => pageControls.runAnimationFrame(time))
  observeSizes(app)
  shell.setToolMode('select')
  selection.updateContinuousAddButton()
  edit.refreshEditMenuState()
  pageControls.syncSettingsControls()
  navigation.updateAutoOrbitPanel()
  opening.refreshEmptyStatePage()
  opening.restoreModelLoadJournal()

  pageControls.syncPrivacyChoice()
  pageControls.renderPrivacyStatus()
  pageControls.renderOnlineCheckTimes()
  pageControls.readNetworkState()
  display.applyDisplaySettings()
  pageControls.resizeViewport()
  askForConsentOrWelcome(app)
}

function observeSizes({ ui, session, pageControls, navigation }: App) {
  new ResizeObserver(() => pageControls.resizeViewport()).observe(ui.viewport)
  // The four views leave room for the bars above and below them.
  const bars = new ResizeObserver(() => {
    if (session.views.quadViewActive) navigation.layoutQuadViewOverlay({ force: true })
  })
  for (const bar of document.querySelectorAll('.topbar')) bars.observe(bar)
  for (const bar of [ui.toolbar, ui.drawingGuide]) bars.observe(bar)
}

/** Nothing goes online before the user has accepted the privacy policy. */
function askForConsentOrWelcome({ session, pageControls }: App) {
  if (session.pageControls.privacyChoice !== 'accepted') {
    pageControls.openPrivacyChoice()
    return
  }
  if (!pageControls.isTutorialSeen()) pageControls.openTutorial()
  setTimeout(() => pageControls.runAutomaticNoticeCheck(), 800)
}
