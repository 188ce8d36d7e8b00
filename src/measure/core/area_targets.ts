import { type Object3D, Vector3 } from 'three'
import { formatArea } from '../../base/geometry/formats.ts'
import type { Point3 } from '../../base/geometry/points.ts'
import type { ObjectType } from '../../base/model/object_types.ts'

/** In the order in which they are listed. */
const categoryNames = {
  curve: '封闭曲线',
  surface: '单一曲面',
  polysurface: '多重曲面',
  mesh: '网格',
  other: '其他对象',
}

export type AreaCategory = keyof typeof categoryNames

/** An object with an area. */
export interface AreaTarget {
  readonly root: Object3D
  readonly category: AreaCategory
  /** In square model units. */
  readonly value: number
  /** The middle of the area, in the world. */
  readonly centroid: Point3
  readonly approximate: boolean
  /** The closed line around the area of a curve; null for a surface. */
  readonly outline: readonly Point3[] | null
  /** Its front, back and edges all count. */
  readonly isSolid: boolean
}

/** Who orders a pane by its area must see that all sides count. */
export const areaNameOf = (isSolid: boolean) => (isSolid ? '全表面积' : '面积')

/** The area of one object, and of the face that a panel is ordered by: 0 when that isn't known, null when there is but one. */
export function areaTexts(
  { value, approximate }: Pick<AreaTarget, 'value' | 'approximate'>,
  largestFace: number | null,
  millimetersPerUnit: number | null,
): string[] {
  const textOf = (area: number) => formatArea(area, millimetersPerUnit, approximate)
  return largestFace ? [textOf(value), `最大面 ${textOf(largestFace)}`] : [textOf(value)]
}

/** `faceCount`: of a Brep; null when unknown. */
export function areaCategoryOf(objectType: ObjectType | 'Unknown', faceCount: number | null): AreaCategory {
  if (objectType === 'Curve') return 'curve'
  if (objectType === 'Mesh') return 'mesh'
  if (objectType === 'Surface' || (objectType === 'Brep' && faceCount === 1)) return 'surface'
  return objectType === 'Brep' && faceCount !== null ? 'polysurface' : 'other'
}

/** How many objects of each category an area is made of. Stored with the mark of several objects. */
export interface AreaComposition {
  readonly entries: readonly { readonly detailLabel: string; readonly count: number }[]
}

export function areaComposition(targets: readonly AreaTarget[]): AreaComposition {
  const entries = (Object.keys(categoryNames) as AreaCategory[]).map((category) => ({
    detailLabel: categoryNames[category],
    count: targets.filter((target) => target.category === category).length,
  }))
  return { entries: entries.filter(({ count }) => count > 0) }
}

/** Such as "单一曲面 2" and "网格 1". */
export function compositionTexts({ entries }: AreaComposition): string[] {
  return entries.map(({ detailLabel, count }) => `${detailLabel} ${count}`)
}

/** What the label of a mark for several objects says. */
export function totalAreaLine(targets: readonly AreaTarget[], area: string): string {
  const name = sumAreas(targets).hasSolids ? areaNameOf(true) : '总面积'
  return `${name} ${area} · 共${targets.length}件`
}

/** The areas of at least one object together; the middle lies nearer to the larger ones. */
export function sumAreas(
  targets: readonly AreaTarget[],
): Pick<AreaTarget, 'value' | 'centroid' | 'approximate'> & { readonly hasSolids: boolean } {
  const value = targets.reduce((sum, target) => sum + target.value, 0)
  const centroid = new Vector3()
  for (const target of targets)
    centroid.addScaledVector(new Vector3(...target.centroid), target.value / value)
  return {
    value,
    centroid: centroid.toArray(),
    approximate: targets.some(({ approximate }) => approximate),
    hasSolids: targets.some(({ isSolid }) => isSolid),
  }
}
