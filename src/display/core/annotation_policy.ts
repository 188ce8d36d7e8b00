/** Whether annotation sizes are adapted to the screen, or drawn at the file's own scale. */
export type AnnotationOptimizationMode = 'auto' | 'rhino'

export function normalizeAnnotationOptimizationMode(value: unknown): AnnotationOptimizationMode {
  return String(value ?? '').toLowerCase() === 'rhino' ? 'rhino' : 'auto'
}
