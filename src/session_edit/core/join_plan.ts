/*
 * Decides whether the selected objects can be joined: planJoin maps the type of each to a family
 * and answers with the one they share, or with the reason for a refusal.
 */
import type { Object3D } from 'three'
import type { ObjectType } from '../../base/model/object_types.ts'

/** Only objects of one family can be joined. */
export type JoinFamily = 'curve' | 'surface' | 'mesh' | 'block'

const familyByType: Readonly<Partial<Record<ObjectType | 'Unknown', JoinFamily>>> = {
  Curve: 'curve',
  Surface: 'surface',
  Brep: 'surface',
  Extrusion: 'surface',
  Mesh: 'mesh',
  InstanceReference: 'block',
}

export type JoinPlan =
  | { readonly ok: true; readonly family: JoinFamily }
  | {
      readonly ok: false
      readonly reason:
        | 'no-selection'
        | 'multiple-objects-required'
        | 'unsupported-object-type'
        | 'mixed-object-types'
    }

export function planJoin(
  objects: readonly Object3D[],
  typeOf: (object: Object3D) => ObjectType | 'Unknown',
): JoinPlan {
  if (objects.length === 0) return { ok: false, reason: 'no-selection' }
  if (objects.length === 1) return { ok: false, reason: 'multiple-objects-required' }
  const families = new Set(objects.map((object) => familyByType[typeOf(object)]))
  // Must come before the count: several objects of unsupported types give a set of one, undefined,
  // which would pass as a family. It also wins over mixed types.
  if (families.has(undefined)) return { ok: false, reason: 'unsupported-object-type' }
  const [family] = families
  return families.size === 1 ? { ok: true, family: family! } : { ok: false, reason: 'mixed-object-types' }
}
