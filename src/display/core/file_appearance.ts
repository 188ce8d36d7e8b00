import type { StatedBackground, ViewRecord } from '../../base/model/decoded_document.ts'
import { colorRecordToHex } from '../../base/view/colors.ts'
import type { DisplayMode } from '../../base/view/display_modes.ts'
import { VIEW_KEYS, type ViewKey, viewKeyOfName } from '../../base/view/view_keys.ts'

export interface FileDisplayModes {
  /** For the single view; null when the file does not settle it. */
  readonly displayMode: DisplayMode | null
  readonly quadDisplayModes: Partial<Record<ViewKey, DisplayMode>>
}

export function readFileDisplayModes(views: readonly ViewRecord[]): FileDisplayModes {
  const quadDisplayModes: Partial<Record<ViewKey, DisplayMode>> = {}
  for (const key of VIEW_KEYS) {
    const mode = commonMode(views.filter(({ name }) => viewKeyOfName(name) === key))
    if (mode) quadDisplayModes[key] = mode
  }
  const maximized = commonMode(views.filter((view) => view.maximized === true))
  return { displayMode: maximized ?? quadDisplayModes.iso ?? commonMode(views), quadDisplayModes }
}

/** Null when views differ, or none has a mode. */
function commonMode(views: readonly ViewRecord[]): DisplayMode | null {
  const modes = new Set(views.map(({ displayMode }) => displayMode).filter(Boolean))
  return modes.size === 1 ? [...modes][0]! : null
}

/** The background that a file states for its document or for the view that filled the window; null when it states none. */
export function readFileBackground(
  settings: StatedBackground | undefined,
  views: readonly ViewRecord[],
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
