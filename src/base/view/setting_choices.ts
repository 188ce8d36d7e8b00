/**
 * Turns values of unknown type into one of the allowed choices, with a default for whatever
 * doesn't match.
 */
export type AnnotationOptimizationMode = 'auto' | 'rhino'

export function normalizeAnnotationOptimizationMode(value: unknown): AnnotationOptimizationMode {
  // Case is ignored here: 'RHINO' gives 'rhino', while null gives 'auto'.
  return String(value).toLowerCase() === 'rhino' ? 'rhino' : 'auto'
}

export type WorldGridDensity = 'coarse' | 'standard' | 'fine'

export type WorldGridStyle = 'rhino' | 'subtle' | 'contrast'

export function normalizeWorldGridDensity(value: unknown): WorldGridDensity {
  return value === 'coarse' || value === 'fine' ? value : 'standard'
}

export function normalizeWorldGridStyle(value: unknown): WorldGridStyle {
  return value === 'subtle' || value === 'contrast' ? value : 'rhino'
}
