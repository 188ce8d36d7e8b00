/** The display settings. */
export const settingsElements = {
  settingsPanel: 'aside',
} as const
