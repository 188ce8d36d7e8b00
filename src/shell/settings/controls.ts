/*
 * Fills the settings panel from the settings record and opens it. `syncSettingsControls` reads the
 * record afresh on each call, so it also works after a reset has replaced it. Numbers are clamped
 * by the same functions that the change handlers use, and the text helpers at the end are shared
 * with those handlers, so a label reads the same whether it was synced or dragged.
 */
import { normalizeAnnotationOptimizationMode } from '../../display/core/annotation_policy.ts'
import { normalizeWorldGridDensity, normalizeWorldGridStyle } from '../../display/core/world_grid_lines.ts'
import type { App } from '../app.ts'
import { toHexColor } from '../core/colors.ts'
import { normalizeGlassPanelRgb } from '../core/glass_color.ts'
import {
  clampAxisGizmoLength,
  clampAxisGizmoLineWidth,
  clampEnvironmentBrightness,
  clampGlassPanelOpacity,
  clampTextDotScale,
  defaultDisplaySettings,
  defaultNakedEdgeColor,
  effectiveEdgeColor,
  effectiveEdgeWidth,
  normalizeAxisGizmoPosition,
  normalizeDisplayQuality,
} from '../core/settings_record.ts'
import type { SettingsApplication } from './apply.ts'

/** Shows the settings in the controls that change them. Setting a control from here fires no event. */
export function createSettingsControls(
  { ui, session, shell, display, navigation, edit }: App,
  application: SettingsApplication,
) {
  // Closing comes first, because `closeSidePanels` takes the 'open' class off the settings panel
  // too. The controls are filled before the panel shows, and `refreshScrim` comes last, since it
  // looks at that class to decide on the shade.
  function openSettingsPanel() {
    shell.closeFloatingMenus()
    edit.setTransformPanelVisible(false)
    shell.closeLayersAndFieldPanels()
    shell.closeSidePanels()
    syncSettingsControls()
    ui.settingsPanel.classList.add('open')
    shell.refreshScrim()
  }

  function syncSettingsControls() {
    syncModeAndLights()
    syncColors()
    syncAnnotations()
    syncEdges()
    syncFurniture()
    // The sync doesn't stop at the controls: from here on it also applies settings, so a caller
    // that has replaced the record gets both from one call.
    application.applyGlassPanelStyle()
    navigation.applyAxisGizmoSettings()
    application.applyTransformGizmoSize()
    application.applyOrthogonalRotationSnap()
    display.syncWorldGridControls()
    navigation.updateQuadViewLinkToggle()
  }

  function syncModeAndLights() {
    const settings = session.shell.displaySettings
    // The clamped brightness is stored in the record, not just shown; the other assignments in
    // these sync functions go to controls alone.
    settings.environmentBrightness = clampEnvironmentBrightness(settings.environmentBrightness)
    ui.displayModeSelect.value = settings.displayMode || 'shaded'
    ui.qualitySelect.value = normalizeDisplayQuality(settings.quality)
    // The comparisons settle what a missing field means: with none of the three stored, file
    // lights are off while shadows and environment are on.
    ui.renderFileLights.checked = settings.renderFileLights === true
    ui.renderShadows.checked = settings.renderShadows !== false
    ui.renderEnvironment.checked = settings.renderEnvironment !== false
    ui.environmentBrightness.value = String(settings.environmentBrightness)
    ui.environmentBrightnessValue.textContent = percent(settings.environmentBrightness)
  }

  function syncColors() {
    const settings = session.shell.displaySettings
    ui.followFileAppearance.checked = settings.followFileAppearance
    ui.backgroundColor.value = settings.backgroundColor
    ui.glassPanelColor.value = normalizeGlassPanelRgb(settings.glassPanelColor)
    ui.glassPanelOpacity.value = String(clampGlassPanelOpacity(settings.glassPanelOpacity))
    ui.glassPanelOpacityValue.textContent = percent(clampGlassPanelOpacity(settings.glassPanelOpacity))
    ui.darkObjectEnhancement.checked = settings.darkObjectEnhancement !== false
    ui.darkObjectEnhancement.disabled = false
    // A colour input turns an empty or malformed value into black, so a missing colour falls back
    // to its default instead.
    ui.darkObjectColor.value = settings.darkObjectColor || defaultDisplaySettings.darkObjectColor
    ui.selectionColor.value = settings.selectedObjectColor || defaultDisplaySettings.selectedObjectColor
    ui.lockedObjectColor.value = settings.lockedObjectColor || defaultDisplaySettings.lockedObjectColor
    ui.faceColorsEnabled.checked = settings.faceColorsEnabled
    ui.backFaceColor.value = settings.backFaceColor || defaultDisplaySettings.backFaceColor
  }

  function syncAnnotations() {
    const settings = session.shell.displaySettings
    ui.annotationsEnabled.checked = settings.annotationsEnabled
    ui.textDotScale.value = String(clampTextDotScale(settings.textDotScale))
    ui.annotationDisplayOptimizationSelect.value = normalizeAnnotationOptimizationMode(
      settings.annotationDisplayOptimizationMode,
    )
    // A missing field counts as on; only a stored false unticks the box.
    ui.annotationModelSpaceScalingEnabled.checked = settings.annotationModelSpaceScalingEnabled !== false
    ui.annotationFacingSelect.value = settings.annotationFacingMode === 'camera' ? 'camera' : 'plane'
  }

  function syncEdges() {
    const settings = session.shell.displaySettings
    const followsLayer = settings.modelEdgeFollowLayerColor === true
    ui.modelEdgesEnabled.checked = settings.modelEdgesEnabled === true
    ui.meshFrameEnabled.checked = settings.meshFrameEnabled === true
    ui.modelEdgeFollowLayerColor.checked = followsLayer
    ui.modelEdgeColor.value = effectiveEdgeColor(settings)
    ui.modelEdgeColor.disabled = followsLayer
    ui.modelEdgeWidth.value = String(effectiveEdgeWidth(settings))
    ui.modelEdgeWidthValue.textContent = edgeWidthText(effectiveEdgeWidth(settings))
    ui.nakedEdgeColor.value = toHexColor(settings.nakedEdgeColor, defaultNakedEdgeColor)
  }

  /** Axis gizmo and world grid. */
  function syncFurniture() {
    const settings = session.shell.displaySettings
    // Clamped once for both the slider and its label, so that the label can't show a number beyond
    // the limits.
    const length = clampAxisGizmoLength(settings.axisGizmoLength)
    const lineWidth = clampAxisGizmoLineWidth(settings.axisGizmoLineWidth)
    ui.axisGizmoLength.value = String(length)
    ui.axisGizmoLengthValue.textContent = `${Math.round(length)} px`
    ui.axisGizmoLineWidth.value = String(lineWidth)
    ui.axisGizmoLineWidthValue.textContent = axisWidthText(lineWidth)
    ui.axisGizmoPosition.value = normalizeAxisGizmoPosition(settings.axisGizmoPosition)
    ui.worldGridEnabled.checked = settings.worldGridEnabled !== false
    ui.worldGridDensity.value = normalizeWorldGridDensity(settings.worldGridDensity)
    ui.worldGridStyle.value = normalizeWorldGridStyle(settings.worldGridStyle)
  }

  return { openSettingsPanel, syncSettingsControls }
}

/**
 * The number is already on a scale of a hundred: 42.4 gives "42%", while a fraction such as 0.4
 * would give "0%".
 */
export function percent(value: number): string {
  return `${Math.round(value)}%`
}

/** "0.75 px", "1.50 px", "2 px". */
export function edgeWidthText(width: number): string {
  // The pattern needs both zeros, so only whole widths lose their decimals; 1.5 becomes "1.50" and
  // stays that way.
  return `${width.toFixed(2).replace(/\.00$/, '')} px`
}

/** "1.25 px", "1.5 px", "2.0 px". */
export function axisWidthText(width: number): string {
  // At most one final zero goes: 2 becomes "2.00" and then "2.0", while 1.25 has none to lose.
  return `${width.toFixed(2).replace(/0$/, '')} px`
}
