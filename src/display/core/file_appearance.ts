/** The background of a file that states none. */
export const defaultFileBackground = '#8dcdf4'

const backgroundPreferenceVersion = 3

/** Backgrounds that earlier versions set by themselves; nobody chose them. */
const FORMER_DEFAULT_BACKGROUNDS = ['', defaultFileBackground, '#151922']

/** A copy of the stored display settings whose background fields are those of this version. */
export function migrateBackgroundPreference(stored: unknown): Record<string, unknown> {
  const isRecord = typeof stored === 'object' && stored !== null && !Array.isArray(stored)
  const settings: Record<string, unknown> = isRecord ? { ...stored } : {}
  if ((Number(settings.backgroundPreferenceVersion) || 0) >= backgroundPreferenceVersion) return settings
  const background = String(settings.backgroundColor ?? '')
    .trim()
    .toLowerCase()
  if (FORMER_DEFAULT_BACKGROUNDS.includes(background)) {
    settings.backgroundColor = defaultFileBackground
    settings.followFileAppearance = true
  }
  settings.followFileAppearance ??= true
  settings.backgroundPreferenceVersion = backgroundPreferenceVersion
  return settings
}
