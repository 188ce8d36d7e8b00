import type { Object3D } from 'three'

/** With fewer questions than one for so many members, the families are not worth counting. */
const membersPerQuestion = 8

/**
 * Whether an object is one of these. A selected façade is hundreds of thousands of parts, and mostly all below the same parent are
 * among them or none: then one search answers for all of them, if they are asked about one after the other. Holds for as long as no
 * object gets another parent.
 */
export function membershipOf(members: ReadonlySet<Object3D>): (object: Object3D) => boolean {
  let questions = 0
  let counts: ReadonlyMap<Object3D, number> | null = null
  let asked: Object3D | null = null
  let areAll: boolean | null = null
  return (object) => {
    const { parent } = object
    if (!counts) {
      if (++questions * membersPerQuestion < members.size) return members.has(object)
      counts = countBelowParents(members)
    }
    if (!parent) return members.has(object)
    if (parent !== asked) {
      asked = parent
      const count = counts.get(parent) ?? 0
      areAll = count === 0 ? false : count === parent.children.length || null
    }
    return areAll ?? members.has(object)
  }
}

function countBelowParents(members: ReadonlySet<Object3D>): Map<Object3D, number> {
  const counts = new Map<Object3D, number>()
  let last: Object3D | null = null
  let count = 0
  const keepCount = () => last && counts.set(last, count)
  for (const { parent } of members) {
    if (parent !== last) {
      keepCount()
      last = parent
      count = (parent && counts.get(parent)) ?? 0
    }
    count++
  }
  keepCount()
  return counts
}
