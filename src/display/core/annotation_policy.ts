export type AnnotationOptimizationMode = 'auto' | 'rhino'

export function normalizeAnnotationOptimizationMode(value: unknown): AnnotationOptimizationMode {
  return String(value).toLowerCase() === 'rhino' ? 'rhino' : 'auto'
}
