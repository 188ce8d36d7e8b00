/*
 * Turns the object tree of a model into the flat list of records that the search queries. Parts
 * and texts are collected from each child of the root, parts that share ids become one record, and
 * the texts are then matched with those records. The matching needs the finished records, so the
 * steps can't change places. Texts that come back with a place of their own get records at the end
 * of the list.
 */
import type { Object3D } from 'three'
import { boardNumberOfName, normalizeBoardNumberKey, numberInNames } from '../../base/model/board_numbers.ts'
import type { BoardLabelMatch, FieldComponentRecord } from '../../base/model/component_record.ts'
import { distinctTexts, mergeUserTexts, statedBoardNumbers } from '../../base/model/component_texts.ts'
import { blockNames, blockNumber, blockTexts } from '../../base/model/components.ts'
import { dataOf, type ObjectAttributes } from '../../base/model/object_data.ts'
import { groupByIds } from '../core/component_groups.ts'
import { type LooseLabel, matchBoardLabels } from './board_labels.ts'
import {
  type BoardLabel,
  type ComponentPart,
  collectComponentParts,
  type IndexRules,
} from './component_parts.ts'

export interface ComponentIndex {
  /**
   * A record's `index` is its position here.
   */
  readonly records: readonly FieldComponentRecord[]
  readonly looseLabels: readonly LooseLabel[]
}

/**
 * Lists the components of a model with their panel numbers. That takes a while for a large model, so the work pauses after
 * every object: whoever runs it decides when it goes on.
 */
export function* indexComponents(
  model: Object3D,
  modelDiagonal: number,
  rules: IndexRules,
): Generator<void, ComponentIndex> {
  const found: { parts: ComponentPart[]; labels: BoardLabel[] } = { parts: [], labels: [] }
  // The copy keeps positions steady if children are added or removed during a pause; they begin
  // the paths from which keys are made.
  for (const [position, top] of [...model.children].entries()) {
    yield
    collectComponentParts(top, position, rules, found)
  }
  const components: FieldComponentRecord[] = []
  // Sharing is passed on: with ids [4], [4, 5] and [5], three parts are one component.
  for (const parts of groupByIds(found.parts)) {
    yield
    components.push(componentRecord(parts, components.length, rules))
  }
  // `yield*` passes the pauses of the matching on to the caller, then gives its result.
  const { ownPlaces, looseLabels } = yield* matchBoardLabels(found.labels, components, modelDiagonal, rules)
  for (const label of ownPlaces) {
    yield
    components.push(numberInDrawing(label, components.length, rules))
  }
  return { records: components, looseLabels }
}

/** It is found by itself, at its own place. */
function numberInDrawing(
  { owner, boardNumber, text }: BoardLabelMatch,
  index: number,
  rules: IndexRules,
): FieldComponentRecord {
  // Without group ids, the key rests on the object's id or uuid, and `text 7` can't clash with a
  // tree path such as `4.0`.
  const { attributes, objectType = '' } = dataOf(owner)
  const part = { object: owner, path: `text ${index}`, attributes, type: objectType, groupIds: [] }
  const record = componentRecord([{ ...part, block: null, placement: null }], index, rules)
  record.number = boardNumber
  record.boardNumbers = distinctTexts([boardNumber, ...record.boardNumbers])
  // The search text was put together before this number was known, so it has to be added here.
  record.searchText += `|${normalizeBoardNumberKey(`${boardNumber}|${text}`)}`
  return record
}

function componentRecord(
  parts: readonly ComponentPart[],
  index: number,
  { layerPathOf }: IndexRules,
): FieldComponentRecord {
  // `parts` must not be empty: the first one supplies the path, the block and the fallback uuid.
  const [{ path, object, block }] = parts as [ComponentPart]
  const blockData = block && dataOf(block)
  const attributes = parts.map((part) => part.attributes)
  const partNames = parts.map((part) => part.attributes?.name || part.object.name)
  const names = distinctTexts(
    blockData ? [...blockNames(blockData), ...partNames, ...namesOfBlocksIn(parts)] : partNames,
  )
  const id = blockData ? blockData.instanceKey : attributes[0]?.id
  // The block's own layer comes first and so gives `layerPath`.
  const layerIndices = distinctLayers(blockData ? [blockData.attributes, ...attributes] : attributes)
  // What stands last counts: all placements share the texts of their parts.
  if (blockData) attributes.push(...blockTexts(blockData))
  const userTexts = mergeUserTexts(attributes)
  const stated = statedBoardNumbers(userTexts)
  const boardNumbers = distinctTexts([...stated, ...names.map(boardNumberOfName)])
  // Ids of parts in a block only served the grouping, so the key falls back to the `instanceKey`.
  const groupIds = block ? [] : distinctTexts(parts.flatMap((part) => part.groupIds))
  const types = distinctTexts(parts.map((part) => part.type))
  const layerPaths = distinctTexts(layerIndices.map(layerPathOf))
  // An empty block number gives way to user texts, then part names: `Block 07` around `GB-310`
  // yields `GB-310`.
  return {
    key: `${groupIds[0] ?? id ?? object.uuid}@${path}`,
    index,
    objects: parts.map((part) => part.object),
    attributes,
    groupIds,
    number: (blockData && blockNumber(blockData)) || (stated[0] ?? numberInNames(partNames)),
    names,
    types,
    layerIndices,
    layerPaths,
    layerPath: layerPaths[0] ?? '',
    boardNumbers,
    labels: [],
    searchText: searchTextOf([boardNumbers, names, layerPaths, userTexts.keys(), userTexts.values(), types]),
  }
}

/**
 * The bar after each text stops a query from matching across two of them, as `A-12` would in `A-1`
 * and `2`.
 */
function searchTextOf(lists: readonly Iterable<string>[]): string {
  let whole = ''
  for (const texts of lists) for (const text of texts) whole += `${normalizeBoardNumberKey(text)}|`
  return whole
}

/** Brackets and profiles that were drawn once and placed in many panels. */
function namesOfBlocksIn(parts: readonly ComponentPart[]): string[] {
  // A part directly in the component's block has that block as its placement; only deeper ones add
  // names.
  const inner = parts.filter(({ block, placement }) => placement !== block)
  return inner.length === 0 ? [] : inner.flatMap(({ placement }) => blockNames(dataOf(placement!)))
}

function distinctLayers(attributes: readonly (ObjectAttributes | undefined)[]): number[] {
  const layers: number[] = []
  for (const record of attributes) {
    // Compared with undefined, because layer 0 counts too.
    if (record?.layerIndex !== undefined && !layers.includes(record.layerIndex))
      layers.push(record.layerIndex)
  }
  return layers
}
