import type { ObjectType } from '../../base/model/object_types.ts'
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

/** Null for what nobody taps: lights, and the groups around parts. All that is shown is of some category. */
const categoryByType: Readonly<Record<ObjectType, SelectionCategory | null>> = {
  Point: 'point',
  PointSet: 'point',
  Curve: 'curve',
  Surface: 'surface',
  Brep: 'polysurface',
  Extrusion: 'polysurface',
  SubD: 'polysurface',
  Mesh: 'mesh',
  InstanceReference: 'block',
  Text: 'text',
  TextDot: 'textdot',
  Leader: 'dimension',
  DimLinear: 'dimension',
  DimAngular: 'dimension',
  DimRadial: 'dimension',
  DimOrdinate: 'dimension',
  Centermark: 'dimension',
  Annotation: 'dimension',
  Light: null,
  BrepExplosion: null,
  CurveExplosion: null,
}

/** `faceCount`: of a Brep; null when unknown. */
export function selectionCategoryOf(
  type: ObjectType | 'Unknown',
  faceCount: number | null,
): SelectionCategory | null {
  if (type === 'Unknown') return null
  return type === 'Brep' && faceCount === 1 ? 'surface' : categoryByType[type]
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
