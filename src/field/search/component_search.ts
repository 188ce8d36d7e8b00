import type { Object3D } from 'three'
import { componentName, normalizeBoardNumberKey } from '../../base/model/board_numbers.ts'
import { isPlainMesh } from '../../base/model/object_data.ts'
import type { AnnotationLabelRecord, ObjectSearchRecord } from '../../model_loading/records.ts'
import type { App } from '../app.ts'
import { queryComponents } from '../core/component_query.ts'
import type { FieldComponentRecord } from '../records.ts'

/** What the result list shows and what a tap on it selects. */
export interface FieldSearchResult {
  readonly object: Object3D
  readonly name: string
  readonly layerName: string
  /** The object itself doesn't carry the number: a text beside it does. */
  readonly isNearLabel: boolean
  readonly component: FieldComponentRecord | null
}

const mostResults = 30
const mostLabels = 12

/** A text never stands for one of these. */
const linearTypes = new Set(['Curve', 'Point', 'PointSet'])

export function createComponentSearch({ session, edit }: App) {
  const isPresent = ({ object }: { readonly object: Object3D }) => !edit.isSessionRemoved(object)

  function searchFieldComponents(text: string): FieldSearchResult[] {
    const typed = text.trim()
    if (!typed) return []
    const index = session.field.fieldSearchIndex
    if (!index) return searchWithoutIndex(typed.toLowerCase())
    const key = normalizeBoardNumberKey(typed)
    return queryComponents(index.records, typed, mostResults)
      .map(({ component }) => resultOf(component, key))
      .filter(isPresent)
  }

  /** By names, layers and texts, while a large model's index is still being built. */
  function searchWithoutIndex(typed: string): FieldSearchResult[] {
    const { objectRecords, annotationLabelRecords } = session.loading
    const found = objectRecords.filter((record) => record.corpus.includes(typed) && isPresent(record))
    const isWholeName = ({ name }: ObjectSearchRecord) => name.toLowerCase() === typed
    const wholeNamesFirst = [...found.filter(isWholeName), ...found.filter((record) => !isWholeName(record))]
    const labels = annotationLabelRecords.filter(({ lower }) => lower.includes(typed)).slice(0, mostLabels)
    const results = new Map<Object3D, FieldSearchResult>()
    for (const { object, name, layerName } of wholeNamesFirst.slice(0, mostResults)) {
      results.set(object, { object, name, layerName, isNearLabel: false, component: null })
    }
    for (const label of labels) {
      const nearest = nearestObjectToLabel(label)
      if (!nearest) continue
      const { object, layerName } = nearest
      results.set(object, { object, name: label.text, layerName, isNearLabel: true, component: null })
    }
    return [...results.values()].slice(0, mostResults)
  }

  function nearestObjectToLabel({ position }: AnnotationLabelRecord): ObjectSearchRecord | null {
    let nearest: ObjectSearchRecord | null = null
    let shortest = Number.POSITIVE_INFINITY
    for (const record of session.loading.objectRecords) {
      const distance = record.box.distanceToPoint(position)
      if (distance >= shortest || linearTypes.has(record.type) || !isPresent(record)) continue
      nearest = record
      shortest = distance
    }
    return nearest
  }

  return { searchFieldComponents }
}

function resultOf(component: FieldComponentRecord, key: string): FieldSearchResult {
  const { objects, boardNumbers, names, types, labels, layerPath } = component
  const isMeant = (number: string) => normalizeBoardNumberKey(number).includes(key)
  const found = boardNumbers.find(isMeant) ?? names.find(isMeant)
  const label = labels.find(({ boardNumber }) => isMeant(boardNumber))
  return {
    object: objects.find(isPlainMesh) ?? objects[0]!,
    name: found ?? (componentName(component) || names[0] || types[0] || ''),
    layerName: layerPath,
    isNearLabel: label?.method === 'nearest',
    component,
  }
}
