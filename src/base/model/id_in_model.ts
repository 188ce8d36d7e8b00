import type { Object3D } from 'three'
import { dataOf } from './object_data.ts'

/** What was made in this session has an id for as long; a copy has that of its original in its attributes. */
export function ownId(object: Object3D): string {
  const { tavikSessionOnly, attributes } = dataOf(object)
  return tavikSessionOnly ? object.uuid : (attributes?.id ?? '')
}

export function idInModel(object: Object3D): string {
  return dataOf(object).tavikSessionOnly ? object.uuid : placedId(object)
}

/** Members of a block have the same id in all its placements: that of the placement goes before it. */
export function placedId(object: Object3D): string {
  const { instanceKey, attributes } = dataOf(object)
  if (instanceKey || !attributes?.id) return instanceKey ?? ''
  for (let node = object.parent; node; node = node.parent) {
    const placement = dataOf(node).instanceKey
    if (placement) return `${placement}/${attributes.id}`
  }
  return attributes.id
}
