/** The four views: presets of the single view, and the cells of the quad view in this order. */
export const VIEW_KEYS = ['top', 'iso', 'front', 'right'] as const

export type ViewKey = (typeof VIEW_KEYS)[number]

/** The presets that look along a fixed direction, only pan and zoom, and show parallel. */
export const axisAlignedViews: ReadonlySet<string> = new Set<ViewKey>(['top', 'front', 'right'])

export function isViewKey(value: unknown): value is ViewKey {
  return VIEW_KEYS.includes(value as ViewKey)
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

/** The view that a tap or a focus belongs to. */
export type ViewportKey = 'single' | ViewKey
