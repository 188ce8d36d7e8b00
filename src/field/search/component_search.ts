import type { Object3D } from 'three'
import { normalizeBoardNumberKey } from '../../base/model/board_numbers.ts'
import type { FieldComponentRecord } from '../../base/model/component_record.ts'
import { mergeUserTexts } from '../../base/model/component_texts.ts'
import { blockNames, blockNumber } from '../../base/model/components.ts'
import { dataOf, isPlainMesh } from '../../base/model/object_data.ts'
import type { ObjectSearchRecord } from '../../base/model/object_search_record.ts'
import type { AnnotationLabelRecord } from '../../open_model/records.ts'
import type { App } from '../app.ts'
import { queriesFor, queryComponents } from '../core/component_query.ts'

/** What the result list shows and what a tap on it selects. */
export interface FieldSearchResult {
  readonly object: Object3D
  /** The number or name that was found, else what the component is called. */
  readonly name: string
  /** What else tells it from the others. */
  readonly facts: readonly string[]
  /** The object itself doesn't carry the number: a text beside it does. */
  readonly isNearLabel: boolean
  readonly component: FieldComponentRecord | null
}

export interface FoundComponents {
  readonly results: readonly FieldSearchResult[]
  /** Also of those that are not listed. */
  readonly count: number
}

const mostResults = 30
const mostLabels = 12

/** A text never stands for one of these. */
const linearTypes = new Set(['Curve', 'Point', 'PointSet'])

export function createComponentSearch({ session, opened }: App) {
  const isPresent = ({ object }: { readonly object: Object3D }) => !opened.isSessionRemoved(object)

  function searchFieldComponents(text: string): FoundComponents {
    const typed = text.trim()
    if (!typed) return { results: [], count: 0 }
    const index = session.field.fieldSearchIndex
    if (!index) return searchWithoutIndex(typed.toLowerCase())
    const hits = queryComponents(index.records, queriesFor(index.records, typed))
    const found = hits.flatMap(({ component, query, score }) => {
      const objects = component.objects.filter((object) => isPresent({ object }))
      const isSeen = objects.some(opened.isVisibleInModel)
      return objects.length > 0 ? { component, objects, query, score, isSeen } : []
    })
    // Former versions of a panel lie hidden in many files, and are called like it.
    found.sort((one, other) => other.score - one.score || Number(other.isSeen) - Number(one.isSeen))
    return {
      results: found.slice(0, mostResults).map(({ component, objects, query, isSeen }) => {
        const result = resultOf(component, meantOf(objects, query), query)
        return isSeen ? result : { ...result, facts: [...result.facts, '未显示'] }
      }),
      count: found.length,
    }
  }

  /** The user may have put some of a group into others: a tap on those selects something else, so the ones that are called so count. */
  function meantOf(objects: readonly Object3D[], query: string): readonly Object3D[] {
    const groupOf = (object: Object3D) =>
      opened.groups.temporaryGroupFor(object) ?? opened.surfaceGroups.logicalGroupFrom(object)
    const group = groupOf(objects[0]!)
    if (objects.every((object) => groupOf(object) === group)) return objects
    const meant = objects.filter((object) =>
      textsOf(object).some((text) => normalizeBoardNumberKey(text).includes(query)),
    )
    return meant.length > 0 ? meant : objects
  }

  /** By names, layers and texts, while a large model's index is still being built. */
  function searchWithoutIndex(typed: string): FoundComponents {
    const found = opened.recordsWithText(typed).filter(isPresent)
    const isWholeName = ({ name }: ObjectSearchRecord) => name.toLowerCase() === typed
    const results = new Map<Object3D, () => FieldSearchResult>()
    let parent: Object3D | null = null
    let block: Object3D | null = null
    for (const record of [...found.filter(isWholeName), ...found]) {
      const { object } = record
      // The parts of a block come one after the other.
      if (!block || object.parent !== parent) block = opened.componentBlockOf(object)
      parent = object.parent
      const component = block
      const shown = component ?? object
      if (!results.has(shown)) results.set(shown, () => resultOfRecord(record, component))
    }
    const labels = session.opened.annotationLabelRecords.filter(({ lower }) => lower.includes(typed))
    for (const label of labels.slice(0, mostLabels)) {
      const nearest = nearestObjectToLabel(label)
      if (!nearest) continue
      const { object, layerName } = nearest
      const result = { object, name: label.text, facts: [layerName], isNearLabel: true, component: null }
      results.set(opened.componentBlockOf(object) ?? object, () => result)
    }
    const listed = [...results.values()].slice(0, mostResults)
    return { results: listed.map((result) => result()), count: results.size }
  }

  function resultOfRecord(
    { object, name, layerName }: ObjectSearchRecord,
    block: Object3D | null,
  ): FieldSearchResult {
    const shownName = (block && (blockNumber(dataOf(block)) || blockNames(dataOf(block))[0])) || name
    const facts = [block ? opened.objectLayerPath(block) : layerName]
    return { object, name: shownName, facts, isNearLabel: false, component: null }
  }

  function nearestObjectToLabel({ position }: AnnotationLabelRecord): ObjectSearchRecord | null {
    let nearest: ObjectSearchRecord | null = null
    let shortest = Number.POSITIVE_INFINITY
    for (const record of session.opened.objectRecords) {
      const distance = record.box.distanceToPoint(position)
      if (distance >= shortest || linearTypes.has(record.type) || !isPresent(record)) continue
      nearest = record
      shortest = distance
    }
    return nearest
  }

  return { searchFieldComponents }
}

function resultOf(
  component: FieldComponentRecord,
  objects: readonly Object3D[],
  query: string,
): FieldSearchResult {
  const { number, boardNumbers, names, types, labels, layerPath } = component
  const isMeant = (text: string) => normalizeBoardNumberKey(text).includes(query)
  const found = [number, ...boardNumbers, ...names].find(isMeant)
  const ownName = number || names[0] || types[0] || ''
  const name = found ?? ownName
  const userText = found || isMeant(layerPath) ? undefined : userTextsOf(component).find(isMeant)
  return {
    object: objects.find(isPlainMesh) ?? objects[0]!,
    name,
    facts: [name === ownName ? '' : ownName, layerPath, userText ?? ''].filter(Boolean),
    isNearLabel:
      labels.some(({ method, boardNumber }) => method === 'nearest' && boardNumber === name) &&
      // Many panels have their own number written beside them, too.
      ![...names, ...userTextsOf(component)].some((text) => text.includes(name)),
    component,
  }
}

function textsOf(object: Object3D): string[] {
  const { attributes } = dataOf(object)
  return [attributes?.name || object.name, ...mergeUserTexts([attributes]).values()]
}

function userTextsOf({ attributes }: FieldComponentRecord): string[] {
  return [...mergeUserTexts(attributes)].map(([key, value]) => `${key}：${value}`)
}
