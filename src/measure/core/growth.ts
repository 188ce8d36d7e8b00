import { Vector3 } from 'three'
import type { Point3 } from '../../base/geometry/points.ts'
import { distanceBetween, polylineLength, sumOf } from '../../base/geometry/polyline.ts'
import { ringArea } from './polygon_area.ts'

/** As a part of it: what differs less was only moved or turned. */
const sameSize = 1e-9
/** What is stretched differs more from one direction to another. */
const evenly = 1e-6

type Paths = readonly (readonly Point3[])[]

/** How many times as long paths are by now; `isEven` when they grew alike in all directions. */
export function lengthGrowth(then: Paths, now: Paths): { factor: number; isEven: boolean } {
  const lengthOf = (paths: Paths) => sumOf(paths.map(polylineLength))
  const factor = growth(lengthOf(then), lengthOf(now))
  const isEven = then.every((path, index) =>
    path.every((point, at) => {
      if (at === 0) return true
      const before = distanceBetween(path[at - 1]!, point)
      const after = distanceBetween(now[index]![at - 1]!, now[index]![at]!)
      return Math.abs(after - factor * before) <= evenly * factor * before
    }),
  )
  return { factor, isEven }
}

/** The same of what flat closed paths enclose, however they were stretched. */
export function areaGrowth(then: Paths, now: Paths): number {
  const areaOf = (paths: Paths) => sumOf(paths.map(ringArea))
  return growth(areaOf(then), areaOf(now))
}

function growth(then: number, now: number): number {
  const factor = now / then
  return Math.abs(factor - 1) <= sameSize ? 1 : factor
}

/** The lengths of an object's axes in the world, squared, and how far they lean: the same wherever it is moved or turned. */
export function shapeOf({ elements }: { readonly elements: readonly number[] }): number[] {
  const [x, y, z] = [0, 4, 8].map((at) => new Vector3().fromArray(elements, at)) as [
    Vector3,
    Vector3,
    Vector3,
  ]
  return [x.dot(x), y.dot(y), z.dot(z), x.dot(y), y.dot(z), z.dot(x)]
}

/** How many times as large an object is by now in every direction; null when it was stretched. */
export function evenGrowth(then: readonly number[], now: readonly number[]): number | null {
  const sizeOf = ([x = 0, y = 0, z = 0]: readonly number[]) => x + y + z
  const factor = sizeOf(now) / sizeOf(then)
  const isEven = now.every((value, at) => Math.abs(value - factor * then[at]!) <= evenly * sizeOf(now))
  return isEven ? growth(1, Math.sqrt(factor)) : null
}
