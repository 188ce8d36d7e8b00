import { Box3, type Vector3 } from 'three'

export interface NearestBox<Item> {
  readonly item: Item
  /** 0 inside the box. */
  readonly distance: number
  /** Of the next nearest; infinite without one. */
  readonly secondDistance: number
}

const infinity = Number.POSITIVE_INFINITY

/**
 * Prepares a search for the box that is nearest to a point; of equally near ones the first in the list. The boxes lie sorted
 * along the longest side of all together. A search starts at the point's own place and goes outwards both ways until nothing
 * farther out can be nearer than what it has: a few dozen panels of a façade instead of all.
 */
export function createNearestBoxSearch<Item extends { readonly box: Box3 }>(
  items: readonly Item[],
): (point: Vector3) => NearestBox<Item> | null {
  const { min, max } = items.reduce((whole, { box }) => whole.union(box), new Box3())
  const side = (axis: 'x' | 'y' | 'z') => max[axis] - min[axis]
  const axis = side('x') >= Math.max(side('y'), side('z')) ? 'x' : side('y') >= side('z') ? 'y' : 'z'
  const sorted = items
    .map((item, order) => ({ item, order, middle: (item.box.min[axis] + item.box.max[axis]) / 2 }))
    .sort((one, other) => one.middle - other.middle)
  const reach = items.reduce((most, { box }) => Math.max(most, box.max[axis] - box.min[axis]), 0) / 2

  return (point) => {
    const place = point[axis]
    let right = countBelow(sorted, place)
    let left = right - 1
    let nearest: (typeof sorted)[number] | null = null
    let distance = infinity
    let secondDistance = infinity
    while (left >= 0 || right < sorted.length) {
      const toLeft = left >= 0 ? place - sorted[left]!.middle : infinity
      const toRight = right < sorted.length ? sorted[right]!.middle - place : infinity
      if (Math.min(toLeft, toRight) - reach > secondDistance) break
      const next = sorted[toLeft <= toRight ? left-- : right++]!
      const found = next.item.box.distanceToPoint(point)
      if (found < distance || (found === distance && next.order < nearest!.order)) {
        secondDistance = distance
        distance = found
        nearest = next
      } else if (found < secondDistance) {
        secondDistance = found
      }
    }
    return nearest && { item: nearest.item, distance, secondDistance }
  }
}

function countBelow(sorted: readonly { readonly middle: number }[], place: number): number {
  let [low, high] = [0, sorted.length]
  while (low < high) {
    const half = (low + high) >>> 1
    if (sorted[half]!.middle < place) low = half + 1
    else high = half
  }
  return low
}
