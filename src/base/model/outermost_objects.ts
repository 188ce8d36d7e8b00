import type { Object3D } from 'three'

/**
 * The distinct objects without those that lie below another of them, in the order given: moving or grouping the others
 * takes these along. The walks up end at `stopAt`.
 */
export function outermostObjects(objects: Iterable<Object3D>, stopAt: Object3D | null = null): Object3D[] {
  const distinct = new Set(objects)
  return [...distinct].filter((object) => {
    for (let node = object.parent; node && node !== stopAt; node = node.parent) {
      if (distinct.has(node)) return false
    }
    return true
  })
}
