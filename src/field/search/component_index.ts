import type { Object3D } from 'three'
import { normalizeBoardNumberKey } from '../../base/model/board_numbers.ts'
import { boardNumbersIn, distinctTexts, mergeUserTexts } from '../../base/model/component_texts.ts'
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
  const blocks = [...new Set(parts.flatMap((part) => part.block ?? []))]
  // The texts of the placement count more than those of the parts, which all placements share.
  const attributes = [...parts, ...blocks].map((owner) => owner.attributes)
  const groupIds = distinctTexts(parts.flatMap((part) => part.groupIds))
  const names = distinctTexts([
    ...blocks.map((block) => block.attributes.name ?? ''),
    ...parts.map((part) => part.attributes?.name || part.object.name),
  ])
  const types = distinctTexts(parts.map((part) => part.type))
  const layers = [...blocks, ...parts].flatMap((owner) => owner.attributes?.layerIndex ?? [])
  const layerIndices = [...new Set(layers)]
  const layerPaths = distinctTexts(layerIndices.map(layerPathOf))
  const userTexts = mergeUserTexts(attributes)
  const boardNumbers = boardNumbersIn(userTexts, names)
  const [{ path, object }] = parts as [ComponentPart]
  return {
    key: `${groupIds[0] ?? attributes[0]?.id ?? object.uuid}@${path}`,
    index,
    objects: parts.map((part) => part.object),
    attributes,
    groupIds,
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
