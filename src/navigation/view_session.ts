/*
 * Turns the current look at a model into a plain snapshot and applies such a snapshot again.
 * Capturing reads the session, fills in defaults for layers without overrides and hands the result
 * to the format builder. Applying first clears selection and section plane, then writes layers,
 * markups and settings into the session and has them drawn, and sets the camera last. Both
 * directions share the session, so stored layers must first be matched to those of the open model.
 * Settings are filtered by name and type on their way back.
 */
import { normalizeDisplayMode } from '../display/core/display_modes.ts'
import { normalizeSectionState } from '../display/core/section_geometry.ts'
import { fitMarkupsToShape } from '../field/core/markup_shape.ts'
import type { LayerTreeNode } from '../model_loading/records.ts'
import type { DisplaySettings } from '../shell/core/settings_record.ts'
import type { App } from './app.ts'
import { copyAsJson } from './core/stored_values.ts'
import { buildViewSession, type LayerState, type ViewSession } from './core/view_session_format.ts'

/**
 * The display mode is missing here because it is normalised separately in both directions.
 */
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
export function createViewSession({ session, shell, loading, display, navigation, selection, field }: App) {
  // A function, so that each use reads the settings held at that moment.
  const settings = () => session.shell.displaySettings

  function captureViewSession(): ViewSession {
    const { sectionPlaneHandle: handle, sectionPlanePlaced, sectionPlaneState } = session.display
    return buildViewSession({
      source: session.loading.openFileInfo,
      camera: navigation.currentCameraAsNamedView('当前视图', 'current-camera'),
      display: {
        displayMode: normalizeDisplayMode(settings().displayMode),
        ...Object.fromEntries(capturedSettings.map((key) => [key, settings()[key]])),
      },
      layers: (session.loading.layerTree?.nodes ?? []).map(layerState),
      section: {
        created: sectionPlanePlaced,
        state: sectionPlaneState,
        position: handle.position.toArray(),
        quaternion: handle.quaternion.toArray(),
        scale: handle.scale.toArray(),
      },
      markups: copyMarkups(),
      namedViews: session.navigation.namedViews,
    })
  }

  /** Copies first: what normalising adds belongs to the snapshot, not to the markup on the screen. */
  function copyMarkups() {
    return copyAsJson(session.field.markupRecords, []).map(field.normalizeMarkupAnchor)
  }

  // Overrides exist only for layers that were changed. No entry means visible, unlocked and
  // without a session colour: undefined !== false gives visible, undefined === true gives not
  // locked. Collapsed layers are kept by node id, the other states by index.
  function layerState({ index, id, layer }: LayerTreeNode): LayerState {
    const { layerVisibilityOverrides, layerLockOverrides, collapsedLayerIds, layerSessionColors } =
      session.loading
    return {
      index,
      id: layer.id || id,
      name: layer.fullPath || layer.name || '',
      visible: layerVisibilityOverrides.get(index) !== false,
      locked: layerLockOverrides.get(index) === true,
      collapsed: collapsedLayerIds.has(id),
      color: layerSessionColors.get(index) ?? '',
    }
  }

  /** Everything that others draw comes first, the camera last: the passes in between move it. */
  function applyViewSession(stored: ViewSession) {
    // Selection and section plane belong to the view being left, so they go before anything is
    // restored. A snapshot without a section plane therefore ends with the plane reset.
    selection.clearSelection()
    display.resetSectionPlane()
    // A new array, so that views added or removed later leave the snapshot as it is.
    session.navigation.namedViews = [...stored.namedViews]
    restoreLayers(stored.layers)
    const markups = stored.markups.map(field.normalizeMarkupAnchor)
    session.field.markupRecords = fitMarkupsToShape(
      markups,
      stored.camera.aspect,
      navigation.viewportAspect(),
    )
    // Selection and drag may still refer to the markups that were just replaced.
    field.clearMarkupSelection()
    session.field.markupDrag = null
    // The new materials that come with the display mode also bring the layers' colours.
    shell.changeSettings(settingsIn(stored), { forThisModel: true })
    loading.renderLayerPanel({ preserveScroll: false })
    if (stored.section.created) restoreSectionPlane(stored)
    field.redrawMarkupLayer()
    navigation.applyNamedView(stored.camera, { announce: false, applyMode: false })
  }

  function settingsIn({ display: stored }: ViewSession): Partial<DisplaySettings> {
    // A setting that is absent from the record has type undefined, fails the comparison and keeps
    // its current value. So does the string 'false' where a boolean is held.
    const known = restoredSettings.filter((key) => typeof stored[key] === typeof settings()[key])
    return {
      ...Object.fromEntries(known.map((key) => [key, stored[key]])),
      displayMode: normalizeDisplayMode(stored['displayMode']),
    }
  }

  function restoreLayers(layers: readonly LayerState[]) {
    const state = session.loading
    // Colours and collapsed layers are emptied because only set ones are written below. Visibility
    // and lock are overwritten layer by layer, so a layer the snapshot does not know keeps its
    // own.
    state.layerSessionColors.clear()
    state.collapsedLayerIds.clear()
    for (const stored of layers) {
      const node = state.layerTree?.nodes.find((candidate) => isSameLayer(candidate, stored))
      // The snapshot may name layers that the open model lacks, or there may be no layer tree at
      // all.
      if (!node) continue
      state.layerVisibilityOverrides.set(node.index, stored.visible)
      state.layerLockOverrides.set(node.index, stored.locked)
      if (stored.collapsed) state.collapsedLayerIds.add(node.id)
      if (stored.color) state.layerSessionColors.set(node.index, stored.color)
    }
  }

  function restoreSectionPlane({ section }: ViewSession) {
    const { sectionPlaneHandle: handle } = session.display
    session.display.sectionPlaneState = normalizeSectionState(section.state)
    session.display.sectionPlanePlaced = true
    handle.position.fromArray(section.position)
    // Stored numbers need not have unit length, which a rotation requires: (0, 0, 0, 2) becomes
    // (0, 0, 0, 1).
    handle.quaternion.fromArray(section.quaternion).normalize()
    handle.scale.fromArray(section.scale)
    // The handle was just changed by hand; its world matrix has to follow before marker and
    // clipping are updated.
    handle.updateMatrixWorld()
    display.updateSectionPlaneMarker()
    display.applySectionClipping()
    display.syncSectionPanel()
  }

  return { captureViewSession, applyViewSession }
}

export type ViewSessionState = ReturnType<typeof createViewSession>

/** Layers without an id of their own are known by place and path. */
function isSameLayer({ index, id, layer }: LayerTreeNode, stored: LayerState): boolean {
  // The fallback to the node's id is the same as in layerState, so both sides compare like with
  // like. A layer that moved from index 3 to 5 is still found by its id.
  if (stored.id !== '' && stored.id === (layer.id || id)) return true
  // Also reached when the ids differ. Index and path must both agree here, so a layer that was
  // moved or renamed is not matched this way.
  return stored.index === index && stored.name === (layer.fullPath || layer.name || '')
}
