/** What an object counts as in the selection filter and in select by type. */
export const selectionCategories = [
  'point',
  'curve',
  'open-curve',
  'closed-curve',
  'dimension',
  'text',
  'textdot',
  'measurement',
  'surface',
  'polysurface',
  'mesh',
  'block',
  'hatch',
] as const

export type SelectionCategory = (typeof selectionCategories)[number]
