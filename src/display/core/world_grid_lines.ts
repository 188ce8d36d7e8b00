export const worldGridDensities = ['coarse', 'standard', 'fine'] as const
export type WorldGridDensity = (typeof worldGridDensities)[number]

export const worldGridStyles = ['rhino', 'subtle', 'contrast'] as const
export type WorldGridStyle = (typeof worldGridStyles)[number]

export function normalizeWorldGridDensity(value: unknown): WorldGridDensity {
  return worldGridDensities.find((density) => density === value) ?? 'standard'
}

export function normalizeWorldGridStyle(value: unknown): WorldGridStyle {
  return worldGridStyles.find((style) => style === value) ?? 'rhino'
}
