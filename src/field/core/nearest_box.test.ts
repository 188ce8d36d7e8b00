import { Box3, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { createNearestBoxSearch } from './nearest_box.ts'

const boxAt = (x: number, y: number, z: number, size = 1) => ({
  box: new Box3(new Vector3(x, y, z), new Vector3(x + size, y + size, z + size)),
})

test('the outward search finds what comparing with every box finds', () => {
  let seed = 7
  const random = () => {
    seed = (seed * 48271) % 2147483647
    return seed / 2147483647
  }
  const items = Array.from({ length: 400 }, (_, index) =>
    boxAt(900 * random(), 60 * random(), 90 * random(), index % 50 === 0 ? 120 : 3),
  )
  const nearestTo = createNearestBoxSearch(items)
  for (let count = 0; count < 200; count++) {
    const point = new Vector3(1100 * random() - 100, 80 * random(), 80 * random())
    const distances = items.map(({ box }) => box.distanceToPoint(point))
    const sorted = [...distances].sort((one, other) => one - other)
    const found = nearestTo(point)!
    expect(found.item).toBe(items[distances.indexOf(sorted[0]!)])
    expect([found.distance, found.secondDistance]).toEqual(sorted.slice(0, 2))
  }
})

test('of equally near boxes the first in the list is found', () => {
  const items = [boxAt(4, 0, 0), boxAt(0, 0, 0)]
  expect(createNearestBoxSearch(items)(new Vector3(2.5, 0.5, 0.5))?.item).toBe(items[0])
  expect(createNearestBoxSearch([])(new Vector3())).toBeNull()
})
