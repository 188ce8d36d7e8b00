import type { Object3D } from 'three'

/** Among so many siblings a look at each is as quick as a search. */
const fewSiblings = 64

interface SourceEntry {
  readonly source: Object3D
  /** The parent of its source when it was added. */
  readonly parent: Object3D | null
}

type Family<Entry> = Entry[] | Map<Object3D, Entry>

/**
 * Finds entries by the objects that they are for. The parts of a façade of placed blocks are hundreds of thousands, a few below each
 * parent: in one table, adding them would take longer than all else that is done with them.
 */
export function createSourceEntries<Entry extends SourceEntry>() {
  const families = new Map<Object3D | null, Family<Entry>>()
  let lastParent: Object3D | null | undefined
  let lastFamily: Family<Entry> | undefined

  function familyOf(parent: Object3D | null): Family<Entry> | undefined {
    if (parent !== lastParent) {
      lastFamily = families.get(parent)
      lastParent = parent
    }
    return lastFamily
  }

  /** A closed model must leave the memory. */
  function forgetLast() {
    lastParent = undefined
    lastFamily = undefined
  }

  function keepFamily(parent: Object3D | null, family: Family<Entry>) {
    families.set(parent, family)
    lastParent = parent
    lastFamily = family
  }

  return {
    get(source: Object3D): Entry | undefined {
      const family = familyOf(source.parent)
      if (!Array.isArray(family)) return family?.get(source)
      for (const entry of family) if (entry.source === source) return entry
      return undefined
    },

    add(entry: Entry) {
      const { source, parent } = entry
      const family = familyOf(parent)
      if (!family) keepFamily(parent, [entry])
      else if (!Array.isArray(family)) family.set(source, entry)
      else if (family.push(entry) > fewSiblings)
        keepFamily(parent, new Map(family.map((own) => [own.source, own])))
    },

    remove(entry: Entry) {
      const { source, parent } = entry
      const family = familyOf(parent)!
      if (Array.isArray(family)) family.splice(family.indexOf(entry), 1)
      else family.delete(source)
      if ((Array.isArray(family) ? family.length : family.size) > 0) return
      families.delete(parent)
      forgetLast()
    },

    /** Those whose sources were below this parent. */
    forEachBelow(parent: Object3D, look: (entry: Entry) => void) {
      familyOf(parent)?.forEach(look)
    },

    forEach(look: (entry: Entry) => void) {
      for (const family of families.values()) family.forEach(look)
    },

    clear() {
      families.clear()
      forgetLast()
    },
  }
}
