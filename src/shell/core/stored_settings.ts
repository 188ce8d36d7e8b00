import { normalizeAnnotationOptimizationMode } from '../../display/core/annotation_policy.ts'
import { normalizeDisplayMode } from '../../display/core/display_modes.ts'
import { migrateBackgroundPreference } from '../../display/core/file_appearance.ts'
import { normalizeWorldGridDensity, normalizeWorldGridStyle } from '../../display/core/world_grid_lines.ts'
import { sliderMaximumLevel } from '../../measure/core/size_scale.ts'
import { isSixDigitColor, toHexColor } from './colors.ts'
import {
  annotationVisibilityVersion,
  clampTextDotScale,
  type DisplaySettings,
  defaultDisplaySettings,
  defaultNakedEdgeColor,
  fileRenderSettingsVersion,
  numberOr,
  textDotScaleVersion,
} from './settings_record.ts'

export const displaySettingsStorageKey = 'tavik-display-settings-v5'

/**
 * Reads the stored record. Fields that this version doesn't know are kept and stored again, for the version that wrote
 * them. What can't be read gives the defaults.
 */
export function readDisplaySettings(text: string | null): DisplaySettings {
  try {
    return completeRecord(migrateBackgroundPreference(JSON.parse(text || '{}')))
  } catch {
    return { ...defaultDisplaySettings }
  }
}

function completeRecord(stored: Record<string, unknown>): DisplaySettings {
  const merged = { ...defaultDisplaySettings, ...stored } as DisplaySettings
  return {
    ...merged,
    ...readSwitches(stored),
    ...migrateAnnotations(stored, merged),
    ...migrateRenderSettings(stored),
    displayMode: normalizeDisplayMode(merged.displayMode),
    annotationDisplayOptimizationMode: normalizeAnnotationOptimizationMode(
      merged.annotationDisplayOptimizationMode,
    ),
    worldGridDensity: normalizeWorldGridDensity(merged.worldGridDensity),
    worldGridStyle: normalizeWorldGridStyle(merged.worldGridStyle),
    nakedEdgeColor: toHexColor(merged.nakedEdgeColor, defaultNakedEdgeColor),
    outputMarkupSliderMaximum: sliderMaximumLevel(merged.outputMarkupSliderMaximum),
  }
}

/** Every field that is either on or off. */
function readSwitches(stored: Record<string, unknown>): Partial<DisplaySettings> {
  const fallbacks = {
    ...defaultDisplaySettings,
    // Records from before the switch keep an edge colour that somebody had chosen.
    modelEdgeFollowLayerColor: !isSixDigitColor(stored.modelEdgeColor),
  }
  const switches = Object.entries(fallbacks).filter(([, fallback]) => typeof fallback === 'boolean')
  return Object.fromEntries(
    switches.map(([field, fallback]) => [
      field,
      typeof stored[field] === 'boolean' ? stored[field] : fallback,
    ]),
  )
}

function migrateAnnotations(stored: Record<string, unknown>, merged: DisplaySettings) {
  const current = versionOf(stored.annotationVisibilityVersion) >= annotationVisibilityVersion
  return {
    ...(current ? {} : { annotationsEnabled: true, annotationVisibilityVersion }),
    ...(versionOf(stored.textDotScaleVersion) >= textDotScaleVersion
      ? { textDotScale: clampTextDotScale(merged.textDotScale) }
      : { textDotScale: doubledTextDotScale(stored.textDotScale), textDotScaleVersion }),
  }
}

/** Text dots were half as large before version 2 of their scale. */
function doubledTextDotScale(former: unknown): number {
  return clampTextDotScale(2 * numberOr(former, 0.65))
}

function migrateRenderSettings(stored: Record<string, unknown>) {
  const current = versionOf(stored.fileRenderSettingsVersion) >= fileRenderSettingsVersion
  return current ? {} : { renderFileLights: true, fileRenderSettingsVersion }
}

function versionOf(value: unknown): number {
  return numberOr(value, 0)
}
