import type { Object3D } from 'three'

/**
 * The distinct objects without those that lie below another of them, in the order given: moving or grouping the others
 * takes these along. The walks up end at `stopAt`.
 */
export function outermostObjects(objects: Iterable<Object3D>, stopAt: Object3D | null = null): Object3D[] {
  const distinct = new Set(objects)
  // Thousands of neighbours hang in the same parent: what is true above one of them is true above the next.
  let parent: Object3D | null = null
  let isBelowAnother = false
  return [...distinct].filter((object) => {
    if (object.parent !== parent) {
      parent = object.parent
      isBelowAnother = false
      for (let node = parent; node && node !== stopAt && !isBelowAnother; node = node.parent) {
        isBelowAnother = distinct.has(node)
      }
    }
    return !isBelowAnother
  })
}
