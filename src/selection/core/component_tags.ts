/*
 * Reads floors, areas and elevations out of free text by patterns. User texts count only under the
 * keys of each kind, while layer paths are searched for all three. The values found first keep
 * their place before those of the layers, and each list is reduced to distinct texts at the end,
 * so the helpers may return repeats.
 */
import type { FieldComponentRecord } from '../../base/model/component_record.ts'
import { distinctTexts, mergeUserTexts, valuesUnderKeys } from '../../base/model/component_texts.ts'

/** The floors, areas and elevations that a component's user texts and layers name. */
export interface ComponentTags {
  readonly floors: readonly string[]
  readonly areas: readonly string[]
  readonly elevations: readonly string[]
}

const floorKeys = new Set(['楼层', '层', 'floor', 'level', 'storey', 'story'])
const areaKeys = new Set(['区域', '分区', '区', 'area', 'zone', 'region'])
const elevationKeys = new Set(['立面', '方位', 'elevation', 'facade', 'orientation'])

/**
 * These patterns are shared and global, which is harmless with matchAll: it works on a copy and
 * leaves lastIndex alone.
 */
const floorRange = /(\d{1,3})\s*[-~至到]\s*(\d{1,3})\s*(?:F|层|楼)/gi
/** A wider range is hardly one of floors. */
const mostFloorsOfRange = 50
const singleFloor = /([BFL])(\d{1,3})|(\d{1,3})(?:F|层|楼)/gi
const elevation = /(东南|东北|西南|西北|[东南西北正背侧])(?:立面|面)/g
const area = /裙楼|塔楼|主楼|中庭|商业区|办公区|[A-Z\d一二三四五六七八九十]{1,8}(?:分区|区域|区)/gi

/** "3-5F" gives 3F, 4F and 5F; "B03" gives B3; "F7" and "7楼" both give 7F. */
export function floorTags(text: string): string[] {
  // Full-width forms become plain ones, so "３Ｆ" is read like "3F".
  const plain = text.normalize('NFKC')
  const tags: string[] = []
  for (const [, first, last] of plain.matchAll(floorRange)) {
    const [from, to] = [Number(first), Number(last)]
    if (to - from > mostFloorsOfRange) continue
    // A range that runs downwards adds nothing here; of "5-3F" only the 3F is found below.
    for (let floor = from; floor <= to; floor++) tags.push(`${floor}F`)
  }
  // The letter is missing where the number comes first, so "7楼" counts as F. Number drops leading
  // zeros: "B03" becomes B3.
  for (const [, letter = 'F', lettered, numbered] of plain.matchAll(singleFloor)) {
    const floor = Number(lettered ?? numbered)
    tags.push(letter.toUpperCase() === 'F' ? `${floor}F` : `${letter.toUpperCase()}${floor}`)
  }
  return tags
}

const elevationTags = (text: string) => Array.from(text.matchAll(elevation), ([, side]) => `${side}立面`)
const areaTags = (text: string) => Array.from(text.matchAll(area), ([found]) => found)

export function componentTags({ attributes, layerPaths }: FieldComponentRecord): ComponentTags {
  const userTexts = mergeUserTexts(attributes)
  // A value that names no known side is kept as it stands, so that the user's own word isn't lost.
  const elevations = valuesUnderKeys(userTexts, elevationKeys).flatMap((value) => {
    const tags = elevationTags(value)
    return tags.length > 0 ? tags : [value]
  })
  // Area values of user texts are taken whole, but a layer path gives only the parts that match.
  return {
    floors: distinctTexts([...valuesUnderKeys(userTexts, floorKeys), ...layerPaths].flatMap(floorTags)),
    areas: distinctTexts([...valuesUnderKeys(userTexts, areaKeys), ...layerPaths.flatMap(areaTags)]),
    elevations: distinctTexts([...elevations, ...layerPaths.flatMap(elevationTags)]),
  }
}
