import { sliderMaximumLevel } from '../../base/markup/size_scale.ts'
import { writtenNumberOr } from '../../base/storage/stored_values.ts'
import { isSixDigitColor, toHexColor } from '../../base/view/colors.ts'
import { normalizeDisplayMode } from '../../base/view/display_modes.ts'
import {
  annotationVisibilityVersion,
  clampTextDotScale,
  type DisplaySettings,
  defaultBackgroundColor,
  defaultDisplaySettings,
  defaultNakedEdgeColor,
  fileRenderSettingsVersion,
  normalizeAnnotationOptimizationMode,
  normalizeWorldGridDensity,
  normalizeWorldGridStyle,
  textDotScaleVersion,
} from '../../base/view/settings_record.ts'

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
  return clampTextDotScale(2 * writtenNumberOr(former, 0.65))
}

function migrateRenderSettings(stored: Record<string, unknown>) {
  const current = versionOf(stored.fileRenderSettingsVersion) >= fileRenderSettingsVersion
  return current ? {} : { renderFileLights: true, fileRenderSettingsVersion }
}

function versionOf(value: unknown): number {
  return writtenNumberOr(value, 0)
}

/** A former default: stored settings that still hold it never chose it. */
const legacyDarkBackgroundColor = '#151922'

const backgroundPreferenceVersion = 3

/** Takes stored display settings of an older version over to following the file's own look. */
export function migrateBackgroundPreference(stored: unknown): Record<string, unknown> {
  const isRecord = typeof stored === 'object' && stored !== null && !Array.isArray(stored)
  const settings: Record<string, unknown> = isRecord ? { ...stored } : {}
  if ((Number(settings.backgroundPreferenceVersion) || 0) >= backgroundPreferenceVersion) return settings

  const background = String(settings.backgroundColor ?? '')
    .trim()
    .toLowerCase()
  if (['', defaultBackgroundColor, legacyDarkBackgroundColor].includes(background)) {
    settings.backgroundColor = defaultBackgroundColor
    settings.followFileAppearance = true
  } else {
    settings.followFileAppearance ??= true
  }
  settings.backgroundPreferenceVersion = backgroundPreferenceVersion
  return settings
}
