/*
 * Holds the box search against a plain comparison with every box, then bounds its cost where a
 * long wall and a distant box could spoil it, and settles ties and the empty list. Each test runs
 * the pausing generator through finish to get the search.
 */
import { Box3, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { finish } from '../../base/interaction/steps.ts'
import { createBoxSearch } from './nearest_box.ts'

const withReach = (box: Box3) => ({ box, reach: box.clone().expandByScalar(4) })
const boxAt = (x: number, y: number, z: number, size = 1) =>
  withReach(new Box3(new Vector3(x, y, z), new Vector3(x + size, y + size, z + size)))

test('the search finds what comparing with every box finds', () => {
  let seed = 7
  // The fixed seed gives the same boxes and points on every run; products stay below 2^53, so they
  // are exact.
  const random = () => {
    seed = (seed * 48271) % 2147483647
    return seed / 2147483647
  }
  const items = Array.from({ length: 400 }, (_, index) =>
    boxAt(900 * random(), 60 * random(), 90 * random(), index % 50 === 0 ? 120 : 3),
  )
  const { nearestTo, reachingTo } = finish(createBoxSearch(items))
  for (let count = 0; count < 200; count++) {
    const point = new Vector3(1100 * random() - 100, 80 * random(), 80 * random())
    const distances = items.map(({ box }) => box.distanceToPoint(point))
    const sorted = [...distances].sort((one, other) => one - other)
    const found = nearestTo(point)!
    // indexOf takes the first of equal distances, such as several zeros inside overlapping boxes,
    // which is also how the search settles ties.
    expect(found.item).toBe(items[distances.indexOf(sorted[0]!)])
    expect([found.distance, found.secondDistance]).toEqual(sorted.slice(0, 2))
    expect(new Set(reachingTo(point))).toEqual(
      new Set(items.filter(({ reach }) => reach.containsPoint(point))),
    )
  }
})

test('one wall as long as a façade, and something left far away, leave a search as short as it was', () => {
  let looks = 0
  // Counts looks at the items' boxes only; the regions' own boxes are plain Box3.
  class CountedBox extends Box3 {
    override distanceToPoint(point: Vector3) {
      looks++
      return super.distanceToPoint(point)
    }
  }
  const counted = ({ box }: { box: Box3 }) => withReach(new CountedBox().copy(box))
  const items = Array.from({ length: 1000 }, (_, index) =>
    counted(boxAt(10 * (index % 50), 0, 10 * Math.floor(index / 50), 9)),
  )
  const wall = withReach(new CountedBox(new Vector3(0, 20, 0), new Vector3(500, 21, 200)))
  const { nearestTo } = finish(createBoxSearch([wall, counted(boxAt(0, 1e9, 0)), ...items]))
  // The corner is at distance 0 from its own box and at least 1 from the others, so just one
  // answer is right.
  for (const item of items) expect(nearestTo(item.box.min)?.item).toBe(item)
  expect(looks / items.length).toBeLessThan(100)
})

test('of equally near boxes the first in the list is found', () => {
  const items = [boxAt(4, 0, 0), boxAt(0, 0, 0)]
  // Both are 1.5 away: 4 - 2.5 and 2.5 - 1.
  expect(finish(createBoxSearch(items)).nearestTo(new Vector3(2.5, 0.5, 0.5))?.item).toBe(items[0])
  expect(finish(createBoxSearch([])).nearestTo(new Vector3())).toBeNull()
})
