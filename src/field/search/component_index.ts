import type { Object3D } from 'three'
import { boardNumberOfName, normalizeBoardNumberKey, numberInNames } from '../../base/model/board_numbers.ts'
import { distinctTexts, mergeUserTexts, statedBoardNumbers } from '../../base/model/component_texts.ts'
import { blockNames, blockNumber, blockTexts } from '../../base/model/components.ts'
import { dataOf, type ObjectAttributes } from '../../base/model/object_data.ts'
import { groupByIds } from '../core/component_groups.ts'
import type { FieldComponentRecord } from '../records.ts'
import { matchBoardLabels } from './board_labels.ts'
import {
  type BoardLabel,
  type ComponentPart,
  collectComponentParts,
  type IndexRules,
} from './component_parts.ts'

/**
 * Lists the components of a model with their panel numbers. That takes a while for a large model, so the work pauses after
 * every object: whoever runs it decides when it goes on.
 */
export function* indexComponents(
  model: Object3D,
  modelDiagonal: number,
  rules: IndexRules,
): Generator<void, FieldComponentRecord[]> {
  const found: { parts: ComponentPart[]; labels: BoardLabel[] } = { parts: [], labels: [] }
  for (const [position, top] of [...model.children].entries()) {
    yield
    collectComponentParts(top, position, rules, found)
  }
  const components: FieldComponentRecord[] = []
  for (const parts of groupByIds(found.parts)) {
    yield
    components.push(componentRecord(parts, components.length, rules))
  }
  yield* matchBoardLabels(found.labels, components, modelDiagonal)
  return components
}

function componentRecord(
  parts: readonly ComponentPart[],
  index: number,
  { layerPathOf }: IndexRules,
): FieldComponentRecord {
  const [{ path, object, block }] = parts as [ComponentPart]
  const blockData = block && dataOf(block)
  const partAttributes = parts.map((part) => part.attributes)
  const ownNames = blockData ? blockNames(blockData) : []
  const partNames = parts.map((part) => part.attributes?.name || part.object.name)
  const names = distinctTexts([...ownNames, ...partNames, ...(block ? namesOfBlocksIn(parts) : [])])
  // What stands last counts: all placements share the texts of their parts.
  const attributes = blockData ? [...partAttributes, ...blockTexts(blockData)] : partAttributes
  const userTexts = mergeUserTexts(attributes)
  const stated = statedBoardNumbers(userTexts)
  const boardNumbers = distinctTexts([...stated, ...names.map(boardNumberOfName)])
  const groupIds = block ? [] : distinctTexts(parts.flatMap((part) => part.groupIds))
  const types = distinctTexts(parts.map((part) => part.type))
  const layerIndices = distinctLayers(blockData ? [blockData.attributes, ...partAttributes] : partAttributes)
  const layerPaths = distinctTexts(layerIndices.map(layerPathOf))
  const id = blockData ? blockData.instanceKey : partAttributes[0]?.id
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
    searchText: normalizeBoardNumberKey(
      [...boardNumbers, ...names, ...layerPaths, ...userTexts.keys(), ...userTexts.values(), ...types].join(
        '|',
      ),
    ),
  }
}

/** Brackets and profiles that were drawn once and placed in many panels. */
function namesOfBlocksIn(parts: readonly ComponentPart[]): string[] {
  const inner = new Set(
    parts.flatMap(({ block, placement }) => (placement === block ? [] : (placement ?? []))),
  )
  return [...inner].flatMap((placement) => blockNames(dataOf(placement)))
}

function distinctLayers(attributes: readonly (ObjectAttributes | undefined)[]): number[] {
  return [...new Set(attributes.flatMap((record) => record?.layerIndex ?? []))]
}
