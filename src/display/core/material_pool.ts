import type { Material } from 'three'
import { isOwnedMaterial } from '../../base/model/material_slots.ts'

/**
 * Materials that the display derives from others, shared by all objects for which the same one would come out. A façade
 * of 20,000 panels in forty colours then has forty materials: every further one costs a program set-up, and a state
 * change in each frame.
 *
 * Objects take a use with `take` and give it back with `release`; the last one disposes the material. A material that
 * somebody disposes directly leaves the pool by itself.
 */
export interface MaterialPool {
  /** `recipe` names everything besides the source that the new material depends on. */
  take(source: Material, recipe: string, make: () => Material): Material
  release(materials: Iterable<Material>): void
}

interface PoolEntry {
  uses: number
}

export function createMaterialPool(): MaterialPool {
  const derived = new WeakMap<Material, Map<string, Material>>()
  const entries = new WeakMap<Material, PoolEntry>()

  function add(siblings: Map<string, Material>, recipe: string, material: Material): PoolEntry {
    const entry = { uses: 0 }
    siblings.set(recipe, material)
    entries.set(material, entry)
    material.addEventListener('dispose', function leave() {
      material.removeEventListener('dispose', leave)
      entries.delete(material)
      if (siblings.get(recipe) === material) siblings.delete(recipe)
    })
    return entry
  }

  return {
    take(source, recipe, make) {
      let siblings = derived.get(source)
      if (!siblings) {
        siblings = new Map()
        derived.set(source, siblings)
      }
      const material = siblings.get(recipe) ?? make()
      const entry = entries.get(material) ?? add(siblings, recipe, material)
      entry.uses += 1
      return material
    },
    release(materials) {
      for (const material of materials) {
        const entry = entries.get(material)
        if (entry) entry.uses -= 1
        if (entry ? entry.uses <= 0 : isOwnedMaterial(material)) material.dispose()
      }
    },
  }
}
