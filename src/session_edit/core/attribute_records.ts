import type { Object3D } from 'three'
import { dataOf, type SceneObjectData } from '../../base/model/object_data.ts'

/**
 * What the file says about an object. Placements of a block share these records, so an edit never writes into one: it puts
 * another in its place, and its undo puts the first one back.
 */
export type AttributeRecord = SceneObjectData['attributes']

export interface AttributeChange {
  readonly object: Object3D
  readonly before: AttributeRecord
  readonly after: AttributeRecord
}

export function putAttributes(object: Object3D, record: AttributeRecord) {
  dataOf(object).attributes = record
}

export function reversed({ object, before, after }: AttributeChange): AttributeChange {
  return { object, before: after, after: before }
}
