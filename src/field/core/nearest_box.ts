import { Box3, Vector3 } from 'three'

export interface NearestBox<Item> {
  readonly item: Item
  /** 0 inside the box. */
  readonly distance: number
  /** Of the next nearest; infinite without one. */
  readonly secondDistance: number
}

interface Boxed {
  readonly box: Box3
  /** The box, and the space beside it that counts as its own. */
  readonly reach: Box3
}

export interface BoxSearch<Item> {
  /** Of equally near ones the first in the list. */
  nearestTo(point: Vector3): NearestBox<Item> | null
  /** All within whose reach the point lies. */
  reachingTo(point: Vector3): Item[]
}

interface Entry<Item> {
  readonly item: Item
  readonly order: number
  readonly middle: Vector3
}

/** A part of space: two smaller ones, or the few boxes that lie there. */
interface Region<Item> {
  readonly around: Box3
  readonly halves: readonly [Region<Item>, Region<Item>] | null
  readonly entries: readonly Entry<Item>[]
}

const mostInRegion = 8

/**
 * Prepares searches for the boxes at a point. Space is halved again and again where boxes lie: a search looks into a few parts of it,
 * also where one wall is as long as the façade, or something stands far away. Pauses often.
 */
export function* createBoxSearch<Item extends Boxed>(
  items: readonly Item[],
): Generator<void, BoxSearch<Item>> {
  const whole = yield* regionOf(
    items.map((item, order) => ({ item, order, middle: item.box.getCenter(new Vector3()) })),
  )

  function nearestTo(point: Vector3): NearestBox<Item> | null {
    let nearest: Entry<Item> | null = null
    let distance = Number.POSITIVE_INFINITY
    let secondDistance = Number.POSITIVE_INFINITY
    const visit = ({ halves, entries }: Region<Item>) => {
      for (const entry of entries) {
        const found = entry.item.box.distanceToPoint(point)
        if (found < distance || (found === distance && entry.order < nearest!.order)) {
          secondDistance = distance
          distance = found
          nearest = entry
        } else if (found < secondDistance) {
          secondDistance = found
        }
      }
      if (!halves) return
      const toLow = halves[0].around.distanceToPoint(point)
      const toHigh = halves[1].around.distanceToPoint(point)
      const isLowFirst = toLow <= toHigh
      if (Math.min(toLow, toHigh) <= secondDistance) visit(halves[isLowFirst ? 0 : 1])
      if (Math.max(toLow, toHigh) <= secondDistance) visit(halves[isLowFirst ? 1 : 0])
    }
    visit(whole)
    return nearest && { item: (nearest as Entry<Item>).item, distance, secondDistance }
  }

  function reachingTo(point: Vector3): Item[] {
    const found: Item[] = []
    const visit = ({ around, halves, entries }: Region<Item>) => {
      if (!around.containsPoint(point)) return
      for (const { item } of entries) if (item.reach.containsPoint(point)) found.push(item)
      halves?.forEach(visit)
    }
    visit(whole)
    return found
  }

  return { nearestTo, reachingTo }
}

function* regionOf<Item extends Boxed>(entries: readonly Entry<Item>[]): Generator<void, Region<Item>> {
  yield
  const around = new Box3()
  const middles = new Box3()
  for (const { item, middle } of entries) {
    around.union(item.reach)
    middles.expandByPoint(middle)
  }
  const { x, y, z } = middles.getSize(new Vector3())
  const axis = x >= Math.max(y, z) ? 'x' : y >= z ? 'y' : 'z'
  const border = (middles.min[axis] + middles.max[axis]) / 2
  const low = entries.filter(({ middle }) => middle[axis] < border)
  // Many may lie in one place.
  if (entries.length <= mostInRegion || low.length === 0) return { around, halves: null, entries }
  const high = entries.filter(({ middle }) => middle[axis] >= border)
  return { around, halves: [yield* regionOf(low), yield* regionOf(high)], entries: [] }
}
