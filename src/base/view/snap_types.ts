/**
 * Ranks the kinds of place that a pick can snap to, and gives each its label and marker; the three
 * kinds of point tie at 0, so the ranking alone doesn't decide between them.
 */
export type SnapType = 'point-object' | 'endpoint' | 'vertex' | 'curve-nearest' | 'surface-intersection'

interface SnapTypeRecord {
  /** The lowest wins. */
  readonly priority: number
  readonly label: string
  readonly marker: 'circle' | 'square' | 'diamond' | 'cross'
}

export const snapTypes: Readonly<Record<SnapType, SnapTypeRecord>> = {
  'point-object': { priority: 0, label: '点物件', marker: 'circle' },
  endpoint: { priority: 0, label: '端点', marker: 'square' },
  vertex: { priority: 0, label: '顶点', marker: 'diamond' },
  'curve-nearest': { priority: 1, label: '曲线最近点', marker: 'cross' },
  'surface-intersection': { priority: 2, label: '面交点', marker: 'circle' },
}

export function snapTypeLabel(type: SnapType | '' | null | undefined, fallback = '指定位置'): string {
  // An empty string counts as no type.
  return type ? snapTypes[type].label : fallback
}
