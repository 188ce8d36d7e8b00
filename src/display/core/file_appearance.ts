import type { ViewDisplayModeEntry } from '../../model_loading/core/view_display_modes.ts'
import { VIEW_KEYS, type ViewKey } from '../../navigation/core/view_keys.ts'
import type { StatedBackground, ViewRecord } from '../../parse_worker/records.ts'
import { colorRecordToHex } from '../../shell/core/colors.ts'
import type { DisplayMode } from './display_modes.ts'

/** Until the user chooses another one. */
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

/** What the views of a file are called, without blanks and signs, in the languages of the programs that write them. */
const viewKeysByName: Readonly<Record<string, ViewKey>> = {
  top: 'top',
  topview: 'top',
  顶视: 'top',
  顶视图: 'top',
  perspective: 'iso',
  perspectiveview: 'iso',
  透视: 'iso',
  透视图: 'iso',
  front: 'front',
  frontview: 'front',
  前视: 'front',
  前视图: 'front',
  right: 'right',
  rightview: 'right',
  右视: 'right',
  右视图: 'right',
}

/** Which of the four views a file's view is, by its name. */
export function viewKeyOfName(name: string): ViewKey | null {
  const plain = name.toLowerCase().replace(/[\s._:/-]/g, '')
  return viewKeysByName[plain] ?? null
}

/** A view of the file with what its bytes say beyond the reading core. */
export interface FileView extends ViewRecord {
  displayMode?: DisplayMode | null
  /** It filled the window when the file was saved. */
  maximized?: boolean
}

/**
 * Adds the display modes that were read from the file's bytes to the views that the reading core made. Both lists are in file
 * order; when they differ in length nobody knows which belongs to which.
 */
export function mergeViewDisplayModes(
  views: readonly FileView[],
  modes: readonly ViewDisplayModeEntry[],
): boolean {
  if (views.length !== modes.length) return false
  modes.forEach(({ displayMode, maximized }, index) => {
    Object.assign(views[index]!, { maximized }, displayMode && { displayMode })
  })
  return modes.length > 0
}

export interface FileDisplayModes {
  /** For the single view; null when the file does not settle it. */
  readonly displayMode: DisplayMode | null
  readonly quadDisplayModes: Partial<Record<ViewKey, DisplayMode>>
}

export function readFileDisplayModes(views: readonly FileView[]): FileDisplayModes {
  const quadDisplayModes: Partial<Record<ViewKey, DisplayMode>> = {}
  for (const key of VIEW_KEYS) {
    const mode = commonMode(views.filter(({ name }) => viewKeyOfName(name) === key))
    if (mode) quadDisplayModes[key] = mode
  }
  const maximized = commonMode(views.filter((view) => view.maximized === true))
  return { displayMode: maximized ?? quadDisplayModes.iso ?? commonMode(views), quadDisplayModes }
}

/** Null when views differ, or none has a mode. */
function commonMode(views: readonly FileView[]): DisplayMode | null {
  const modes = new Set(views.map(({ displayMode }) => displayMode).filter(Boolean))
  return modes.size === 1 ? [...modes][0]! : null
}

/** The background that a file states for its document or for the view that filled the window; null when it states none. */
export function readFileBackground(
  settings: StatedBackground | undefined,
  views: readonly FileView[],
): string | null {
  const maximized = views.filter((view) => view.maximized === true)
  const places = maximized.length === 1 ? [settings, maximized[0], maximized[0]!.viewport] : [settings]
  for (const place of places) {
    const { viewportBackgroundColor, viewportBackground, displayBackgroundColor } = place ?? {}
    for (const value of [viewportBackgroundColor, viewportBackground, displayBackgroundColor]) {
      const color = colorRecordToHex(value, typeof value === 'string' ? value : '')
      if (color) return color
    }
  }
  return null
}
