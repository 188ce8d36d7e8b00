import type { Object3D } from 'three'
import {
  boardNumberOfName,
  hasOwnNumber,
  looksLikePanelNumber,
  normalizeBoardNumberKey,
} from './board_numbers.ts'
import { mergeUserTexts, statedBoardNumbers } from './component_texts.ts'
import { dataOf, type ObjectAttributes, type SceneObjectData } from './object_data.ts'
import { isBlockInstance } from './object_kinds.ts'

/**
 * The file knows objects, people know panels. A component is what they take for one thing: a placed block with all that is in
 * it, else a single object. Only a block that a whole building was drawn in is none: the panels in it are.
 */

/** So many things with numbers of their own make a building of a block. */
const fewestInBuilding = 2
/** A block with a number is a panel, whose profiles and bolts have numbers, too. */
const fewestInNumberedBuilding = 13

/** What modelling programs call a block when nobody gives it a name. */
const defaultName = /^\s*(?:block|group|图块|块|组)[\s#_]*(?:\d+\s*)?$/i
const buildingWord = /[楼栋幢座塔]|立面|building|tower|fa[cç]ade/i

/** What the file says of a placement. The texts of its definition, which all placements share, come first and count less. */
export function blockTexts({ attributes, instanceDefinition }: SceneObjectData): ObjectAttributes[] {
  const userStrings = instanceDefinition?.userStrings
  return [...(userStrings?.length ? [{ userStrings }] : []), ...(attributes ? [attributes] : [])]
}

/** Its own name, then that of its definition. */
export function blockNames({ attributes, instanceDefinition }: SceneObjectData): string[] {
  return [attributes?.name, instanceDefinition?.name].filter((name): name is string => Boolean(name))
}

/** The number that a placement has by its texts, its name or its definition's name; else an empty text. */
export function blockNumber(data: SceneObjectData): string {
  const [stated] = statedBoardNumbers(mergeUserTexts(blockTexts(data)))
  const named = blockNames(data).find((name) => hasOwnNumber(name) && !defaultName.test(name)) ?? ''
  return stated ?? (boardNumberOfName(named) || named)
}

export function isBuildingBlock(block: Object3D): boolean {
  let limits: BuildingLimits | null = null
  const stated = new Set<string>()
  const named = new Set<string>()

  const isEnoughIn = (node: Object3D): boolean =>
    node.children.some((child) => {
      const [statedNumber, panelName] = panelNumberOf(child)
      const number = statedNumber || panelName
      if (number === '') return isEnoughIn(child)
      // Most blocks have nothing with a number in them, and there are tens of thousands.
      limits ??= limitsOf(dataOf(block))
      const key = normalizeBoardNumberKey(number)
      // "GB-305-1" is a part of GB-305.
      if (limits.own === '' || !key.startsWith(limits.own)) (statedNumber ? stated : named).add(key)
      if (stated.size >= limits.stated || stated.size + named.size >= limits.any) return true
      // What is in a panel tells nothing of the building.
      return !isBlockInstance(child) && isEnoughIn(child)
    })
  return isEnoughIn(block)
}

interface BuildingLimits {
  /** The block's own number, as it is compared. */
  readonly own: string
  /** So many different numbers that are stated as such make it a building. */
  readonly stated: number
  /** So many with those that only look so. */
  readonly any: number
}

function limitsOf(data: SceneObjectData): BuildingLimits {
  const number = blockNumber(data)
  if (statedBoardNumbers(mergeUserTexts(blockTexts(data))).length > 0) {
    return { own: '', stated: Number.POSITIVE_INFINITY, any: Number.POSITIVE_INFINITY }
  }
  const own = buildingWord.test(number) ? '' : normalizeBoardNumberKey(number)
  return { own, stated: fewestInBuilding, any: own === '' ? fewestInBuilding : fewestInNumberedBuilding }
}

type PanelNumber = readonly [stated: string, named: string]

const noNumber: PanelNumber = ['', '']
/** Of the parts of a block, all placements share the records. */
const numbersOfParts = new WeakMap<ObjectAttributes, PanelNumber>()

/** As its texts state it, and as its name looks. */
function panelNumberOf(object: Object3D): PanelNumber {
  const data = dataOf(object)
  if (isBlockInstance(object)) return numberIn(blockTexts(data), blockNames(data))
  const { attributes } = data
  if (!attributes) return noNumber
  let number = numbersOfParts.get(attributes)
  if (!number) {
    const hasTexts = attributes.userStrings?.length || attributes.geometry?.userStrings?.length
    number = numberIn(hasTexts ? [attributes] : [], [attributes.name ?? ''])
    numbersOfParts.set(attributes, number)
  }
  return number
}

function numberIn(texts: readonly ObjectAttributes[], names: readonly string[]): PanelNumber {
  const [stated = ''] = texts.length > 0 ? statedBoardNumbers(mergeUserTexts(texts)) : []
  return [stated, names.find(looksLikePanelNumber) ?? '']
}
