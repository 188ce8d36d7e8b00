/** The field panel. */
export const fieldElements = {
  fieldPanel: 'aside',
} as const
