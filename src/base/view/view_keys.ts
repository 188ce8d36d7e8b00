/** The four views: presets of the single view, and the cells of the quad view in this order. */
export const VIEW_KEYS = ['top', 'iso', 'front', 'right'] as const

export type ViewKey = (typeof VIEW_KEYS)[number]

/** The presets that look along a fixed direction, only pan and zoom, and show parallel. */
export const axisAlignedViews: ReadonlySet<string> = new Set<ViewKey>(['top', 'front', 'right'])

export function isViewKey(value: unknown): value is ViewKey {
  return VIEW_KEYS.includes(value as ViewKey)
}

/** The view that a tap or a focus belongs to. */
export type ViewportKey = 'single' | ViewKey
