/** Default background, also for files that state none. */
export const defaultBackgroundColor = '#8dcdf4'
/** The viewport's colour while no model is open. */
export const emptyViewportBackgroundColor = '#151922'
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
