import type { Object3D } from 'three'

/**
 * Whether an object is one of these. A selected façade is hundreds of thousands of parts, and mostly all below the same parent are
 * among them or none: then one search answers for all of them, if they are asked about one after the other. Holds for as long as no
 * object gets another parent.
 */
export function membershipOf(members: ReadonlySet<Object3D>): (object: Object3D) => boolean {
  const counts = new Map<Object3D | null, number>()
  let parent: Object3D | null = null
  let count = 0
  for (const member of members) {
    if (member.parent !== parent) {
      counts.set(parent, count)
      parent = member.parent
      count = counts.get(parent) ?? 0
    }
    count++
  }
  counts.set(parent, count)
  counts.delete(null)

  let asked: Object3D | null = null
  let areAll: boolean | null = null
  return (object) => {
    if (object.parent === null) return members.has(object)
    if (object.parent !== asked) {
      asked = object.parent
      const found = counts.get(asked)
      areAll = found === undefined ? false : found === asked.children.length || null
    }
    return areAll ?? members.has(object)
  }
}
