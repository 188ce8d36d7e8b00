import { normalizeDisplayMode } from '../base/view/display_modes.ts'
import type { DisplaySettings } from '../base/view/settings_record.ts'
import type { App } from './app.ts'
import { buildViewSession, type ViewSession } from './core/view_session_format.ts'

const capturedSettings = [
  'backgroundColor',
  'modelEdgesEnabled',
  'annotationsEnabled',
  'curveObjectsEnabled',
  'worldGridEnabled',
  'faceColorsEnabled',
] as const satisfies readonly (keyof DisplaySettings)[]

/** Nothing but these is taken from a stored record, whatever else it holds. */
const restoredSettings = [
  ...capturedSettings,
  'annotationDisplayOptimizationMode',
  'annotationModelSpaceScalingEnabled',
] as const satisfies readonly (keyof DisplaySettings)[]

/** How the user looks at the model: camera, display, layers, section plane, markups and named views. */
export function createViewSession({
  session,
  display,
  opened,
  layerTools,
  planeTools,
  navigation,
  selection,
  markupTools,

  markList,
  notices,
}: App) {
  const settings = () => session.shell.displaySettings

  function captureViewSession(): ViewSession {
    return buildViewSession({
      source: session.opened.openFileInfo,
      camera: navigation.currentCameraAsNamedView('当前视图', 'current-camera'),
      display: {
        displayMode: normalizeDisplayMode(settings().displayMode),
        ...Object.fromEntries(capturedSettings.map((key) => [key, settings()[key]])),
      },
      layers: opened.layerStates(),
      section: planeTools.sectionSnapshot(),
      markups: markupTools.copyMarkupsWithView(),
      namedViews: session.savedViews.namedViews,
    })
  }

  /**
   * Everything that others draw comes first, the camera last: the passes in between move it. Answers what the user should know, if
   * anything.
   */
  function applyViewSession(stored: ViewSession): string {
    opened.isolate('normal')
    display.clearFilters()
    selection.clearSelection()
    session.savedViews.namedViews = [...stored.namedViews]
    opened.restoreLayerStates(stored.layers)
    // The new materials that come with the display mode also bring the layers' colours.
    display.changeSettings(changedSettings(stored), { forThisModel: true })
    layerTools.renderLayerPanel({ preserveScroll: false })
    const cutNote = planeTools.restoreSectionPlane(stored.section)
    navigation.applyNamedView(stored.camera, { announce: false, applyMode: false })
    // Which of them are seen depends on the view, and so does what they point at.
    markList.restoreMarkups(stored.markups, stored.camera.aspect, 'snapshot')
    notices.tell('marksRestored')
    markupTools.redrawMarkupLayer()
    return cutNote
  }

  function changedSettings({ display: stored }: ViewSession): Partial<DisplaySettings> {
    const changed = restoredSettings.filter((key) => {
      const current = settings()[key]
      return typeof stored[key] === typeof current && stored[key] !== current
    })
    return {
      ...Object.fromEntries(changed.map((key) => [key, stored[key]])),
      displayMode: normalizeDisplayMode(stored['displayMode']),
    }
  }

  return { captureViewSession, applyViewSession }
}

export type ViewSessionState = ReturnType<typeof createViewSession>
