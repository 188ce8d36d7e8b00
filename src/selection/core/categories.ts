import type { SelectionFilterVerdict } from '../records.ts'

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

/** The categories of the selection filter. */
export const selectionFilterLabels: Readonly<Partial<Record<SelectionCategory, string>>> = {
  point: '点',
  curve: '曲线',
  surface: '曲面',
  polysurface: '多重曲面',
  mesh: '网格',
  block: '图块',
  dimension: '标注',
  text: '文字',
  textdot: '注解点',
  hatch: '填充',
}

const dimensionTypes = [
  'annotation',
  'dimlinear',
  'dimangular',
  'dimradial',
  'dimordinate',
  'lineardimension',
  'angulardimension',
  'radialdimension',
  'ordinatedimension',
  'leader',
]

const curveTypes = ['curve', 'line', 'polyline', 'polycurve', 'nurbscurve', 'arc', 'circle', 'ellipse']

const categoryByType = new Map<string, SelectionCategory>([
  ['point', 'point'],
  ['pointset', 'point'],
  ['pointcloud', 'point'],
  ...curveTypes.map((type) => [type, 'curve'] as const),
  ['hatch', 'hatch'],
  ['hatchobject', 'hatch'],
  ['surface', 'surface'],
  ['polysurface', 'polysurface'],
  ['mesh', 'mesh'],
])

/** Type names come as "three:Mesh", "Hatch_Object" or "Nurbs Curve"; the last part counts, without its gaps. */
export function normalizeTypeName(value: unknown): string {
  const lastPart = String(value ?? '')
    .trim()
    .split(/[.:/]/)
    .at(-1)!
  return lastPart.replace(/[\s_-]/g, '').toLowerCase()
}

export function isCurveType(type: string): boolean {
  return curveTypes.includes(type)
}

export interface CategoryFacts {
  readonly isInstance: boolean
  readonly type: unknown
  /** What an annotation is; missing for other objects. */
  readonly annotationKind?: unknown
  readonly hasDisplayLines?: boolean
  /** Of a Brep; null when unknown. */
  readonly faceCount: number | null
}

/** Null for what the filter knows no category for. */
export function selectionCategoryOf(facts: CategoryFacts): SelectionCategory | null {
  if (facts.isInstance) return 'block'
  const type = normalizeTypeName(facts.type)
  const kind = normalizeTypeName(facts.annotationKind) || type
  if (kind === 'textdot' || type === 'textdot') return 'textdot'
  if (kind === 'text' || type === 'text') return 'text'
  const isDimension =
    dimensionTypes.includes(kind) || dimensionTypes.includes(type) || /^dim|dimension$/.test(kind)
  if (isDimension || facts.hasDisplayLines) return 'dimension'
  if (type === 'brep') return facts.faceCount ? (facts.faceCount === 1 ? 'surface' : 'polysurface') : null
  return categoryByType.get(type) ?? null
}

export function testSelectionFilter(
  category: SelectionCategory | null,
  filter: { readonly enabled: boolean; readonly types: ReadonlySet<SelectionCategory> },
): SelectionFilterVerdict {
  if (!filter.enabled) return { allowed: true, category: null, reason: 'disabled' }
  if (!category) return { allowed: false, category: null, reason: 'unknown' }
  const allowed = filter.types.has(category)
  return { allowed, category, reason: allowed ? 'included' : 'excluded' }
}
