import type { Object3D } from 'three'
import { isBlockInstance } from '../../shell/core/ancestor_cache.ts'

/** Only objects of one family can be joined. */
export type JoinFamily = 'curve' | 'surface' | 'mesh' | 'block'

const familyWords: Readonly<Record<string, string>> = {
  curve: '曲线',
  surface: '曲面',
  mesh: '网格',
  block: '图块',
}

export function joinFamilyWord(family: string): string {
  return familyWords[family] ?? '物件'
}

const typesOfFamily: Readonly<Record<Exclude<JoinFamily, 'block'>, ReadonlySet<string>>> = {
  curve: new Set([
    'curve',
    'line',
    'linecurve',
    'polyline',
    'polylinecurve',
    'polycurve',
    'nurbscurve',
    'arc',
    'arccurve',
    'circle',
    'ellipse',
  ]),
  surface: new Set(['surface', 'brep', 'extrusion']),
  mesh: new Set(['mesh']),
}

/** Null for what cannot be joined. */
function joinFamilyOf(object: Object3D, objectType: string): JoinFamily | null {
  if (isBlockInstance(object)) return 'block'
  const type = objectType.trim().toLowerCase()
  const families = Object.keys(typesOfFamily) as (keyof typeof typesOfFamily)[]
  return families.find((family) => typesOfFamily[family].has(type)) ?? null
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

export function planJoin(objects: readonly Object3D[], typeOf: (object: Object3D) => string): JoinPlan {
  if (objects.length === 0) return { ok: false, reason: 'no-selection' }
  if (objects.length === 1) return { ok: false, reason: 'multiple-objects-required' }
  const families = new Set(objects.map((object) => joinFamilyOf(object, typeOf(object))))
  if (families.has(null)) return { ok: false, reason: 'unsupported-object-type' }
  const [family] = families
  return families.size === 1 ? { ok: true, family: family! } : { ok: false, reason: 'mixed-object-types' }
}
