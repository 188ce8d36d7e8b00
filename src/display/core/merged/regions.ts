import type { Matrix4 } from 'three'
import { middlingUnitMm } from '../../../base/geometry/units.ts'

/** Positions of merged objects have 24 bits: what lies so many millimetres from where they count from may be a millimetre off. */
const regionMm = 2 ** 24

/** Names the region that an object stands in. */
export type RegionOf = (matrixWorld: Matrix4) => string

/**
 * Objects that are far apart can't be merged and still be drawn where they stand, as where half of a file lies at the origin and half
 * in survey coordinates. The region in whose middle the first object stands has no name: it holds most models whole.
 */
export function createRegions({ elements: first }: Matrix4, millimetersPerUnit: number | null): RegionOf {
  const size = regionMm / (millimetersPerUnit ?? middlingUnitMm)
  return ({ elements }) => {
    const x = Math.round((elements[12]! - first[12]!) / size)
    const y = Math.round((elements[13]! - first[13]!) / size)
    const z = Math.round((elements[14]! - first[14]!) / size)
    return x || y || z ? `${x} ${y} ${z} ` : ''
  }
}
