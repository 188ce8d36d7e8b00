import type { Object3D } from 'three'
import { dataOf } from '../../base/model/object_data.ts'
import { isBlockInstance } from '../../base/model/object_kinds.ts'
import type { ObjectType } from '../../base/model/object_types.ts'
import { outermostObjects } from '../../base/model/outermost_objects.ts'
import type { SelectionItem } from '../../base/model/selection_item.ts'

/** Counts what is selected: groups as one thing, and nothing twice that lies inside something else selected. */

/** In the order in which they are listed. */
const detailedTypeLabels = {
  Surface: '单一曲面',
  Polysurface: '多重曲面',
  Brep: 'Brep（面数未识别）',
  Extrusion: '挤出曲面',
  SubD: '细分曲面',
  Mesh: '网格物件',
  Curve: '曲线',
  Text: '文字',
  TextDot: '文字注解点',
  Annotation: '标注',
  DimLinear: '线性尺寸标注',
  DimAngular: '角度尺寸标注',
  DimRadial: '半径 / 直径尺寸标注',
  DimOrdinate: '坐标尺寸标注',
  Leader: '引线标注',
  Point: '点物件',
  BlockInstance: '图块实例',
} as const

export type DetailedType = keyof typeof detailedTypeLabels

export interface TypeReaders {
  readonly typeOf: (object: Object3D) => ObjectType | 'Unknown'
  readonly brepFaceCountOf: (object: Object3D) => number | null
}

/** Empty for what the list has no name for. */
export function detailedTypeOf(
  object: Object3D,
  { typeOf, brepFaceCountOf }: TypeReaders,
): DetailedType | '' {
  const type = typeOf(object)
  if (type === 'InstanceReference') return 'BlockInstance'
  if (type === 'PointSet') return 'Point'
  if (type === 'Centermark') return 'Annotation'
  if (type !== 'Brep') return type in detailedTypeLabels ? (type as DetailedType) : ''
  const faces = brepFaceCountOf(object)
  return faces === null ? 'Brep' : faces === 1 ? 'Surface' : 'Polysurface'
}

/**
 * The same for every scene object that stands for one object of the file in one placement of its blocks: members of a block
 * carry the file's id once per placement.
 */
function summaryObjectKey(object: Object3D, stopAt: Object3D | null): unknown {
  // Faces and segments that the user took apart all carry the id of the whole.
  if (dataOf(object).tavikSessionOnly) return object.uuid
  let placements = ''
  for (let node: Object3D | null = object; node && node !== stopAt; node = node.parent) {
    const { instanceKey } = dataOf(node)
    if (instanceKey) placements = `${instanceKey}/${placements}`
  }
  const id = dataOf(object).attributes?.id
  if (id) return placements + id
  return placements && isBlockInstance(object) ? placements : object.uuid
}

export interface SelectionSummary {
  /** Groups and loose objects. */
  readonly selectionCount: number
  readonly groupCount: number
  readonly groupObjectCount: number
  readonly objectCount: number
  readonly counts: readonly { type: DetailedType; label: string; count: number }[]
  /** Objects of no listed type. */
  readonly unknownCount: number
}

const groupKinds: ReadonlySet<string> = new Set(['temporary-group', 'rhino-component'])

type SummarizedItem = Pick<SelectionItem, 'key' | 'roots' | 'groupingKind'>

export function summarizeSelection(
  items: readonly SummarizedItem[],
  stopAt: Object3D | null,
  readers: TypeReaders,
): SelectionSummary {
  const isGroup = ({ groupingKind }: SummarizedItem) => groupKinds.has(groupingKind)
  const groupItems = items.filter(isGroup)
  const groups = new Set(groupItems.map(({ key }) => key))

  const objects = new Map<unknown, Object3D>()
  const addRoots = ({ roots }: SummarizedItem) => {
    for (const root of roots) {
      const key = summaryObjectKey(root, stopAt)
      if (!objects.has(key)) objects.set(key, root)
    }
  }
  // Groups first: an object that is selected by itself as well counts as theirs.
  groupItems.forEach(addRoots)
  const inGroups = new Set(objects.values())
  for (const item of items) if (!isGroup(item)) addRoots(item)
  const outermost = outermostObjects(objects.values(), stopAt)

  const byType = new Map<DetailedType | '', number>()
  for (const object of outermost) {
    const type = detailedTypeOf(object, readers)
    byType.set(type, (byType.get(type) ?? 0) + 1)
  }
  const grouped = inGroups.size === 0 ? 0 : outermost.filter((object) => inGroups.has(object)).length
  return {
    selectionCount: groups.size + outermost.length - grouped,
    groupCount: groups.size,
    groupObjectCount: grouped,
    objectCount: outermost.length,
    counts: (Object.keys(detailedTypeLabels) as DetailedType[]).map((type) => ({
      type,
      label: detailedTypeLabels[type],
      count: byType.get(type) ?? 0,
    })),
    unknownCount: byType.get('') ?? 0,
  }
}

/** "单一曲面 3 · 曲线 2" */
export function typeCountText({ counts, unknownCount }: SelectionSummary): string {
  const parts = counts.filter(({ count }) => count > 0).map(({ label, count }) => `${label} ${count}`)
  if (unknownCount > 0) parts.push(`其他物件 ${unknownCount}`)
  return parts.join(' · ')
}
