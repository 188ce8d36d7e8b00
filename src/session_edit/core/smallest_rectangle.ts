/** Places in a plane, two numbers each. */
type Places = Float64Array

/**
 * Which way the smallest rectangle around places lies: the direction of one of its sides, of length 1. One side of it always runs along
 * their outline. Null for places that are all the same.
 */
export function smallestRectangle(places: Places): readonly [x: number, y: number] | null {
  const hull = convexHull(places)
  const count = hull.length / 2
  if (count < 2) return null
  const along = (corner: number, x: number, y: number) => {
    const at = (corner % count) * 2
    return hull[at]! * x + hull[at + 1]! * y
  }
  /** From this corner on, the one that lies farthest in a direction: around a convex outline it only moves on. */
  const farthest = (from: number, x: number, y: number) => {
    let corner = from
    while (along(corner + 1, x, y) > along(corner, x, y)) corner++
    return corner
  }
  let best: readonly [number, number] | null = null
  let smallest = Number.POSITIVE_INFINITY
  let [right, top, left] = [1, 1, 1]
  for (let corner = 0; corner < count; corner++) {
    const next = ((corner + 1) % count) * 2
    const [wayX, wayY] = [hull[next]! - hull[corner * 2]!, hull[next + 1]! - hull[corner * 2 + 1]!]
    const length = Math.hypot(wayX, wayY)
    // Only places that are all the same leave two corners without a way between them.
    if (length === 0) return null
    const [x, y] = [wayX / length, wayY / length]
    right = farthest(Math.max(right, corner + 1), x, y)
    top = farthest(Math.max(top, right), -y, x)
    left = farthest(Math.max(left, top), -x, -y)
    const width = along(right, x, y) - along(left, x, y)
    const height = along(top, -y, x) - along(corner, -y, x)
    // Of straight things, which have no area, the length decides.
    const size = width * height + 1e-9 * (width + height) ** 2
    if (size >= smallest) continue
    smallest = size
    best = [x, y]
  }
  return best
}

/** The corners of the outline, to the left round it. */
function convexHull(places: Places): Float64Array {
  const outer = withoutInner(places)
  const order = Array.from({ length: outer.length / 2 }, (_, place) => place * 2).sort(
    (one, other) => outer[one]! - outer[other]! || outer[one + 1]! - outer[other + 1]!,
  )
  const hull: number[] = []
  for (const row of [order, order.toReversed()]) {
    const start = hull.length
    for (const at of row) {
      const [x, y] = [outer[at]!, outer[at + 1]!]
      while (hull.length > start + 2 && !turnsLeft(hull, x, y)) hull.length -= 2
      hull.push(x, y)
    }
    // Where one half ends the other begins.
    hull.length -= 2
  }
  return Float64Array.from(hull)
}

function turnsLeft(hull: readonly number[], x: number, y: number): boolean {
  const [fromX, fromY, atX, atY] = hull.slice(-4) as [number, number, number, number]
  return (atX - fromX) * (y - fromY) > (atY - fromY) * (x - fromX)
}

const columnCount = 512

/** Of very many places only the highest and the lowest in each of some hundred columns: the outline runs through them, or beside. */
function withoutInner(places: Places): Places {
  if (places.length <= 4 * columnCount) return places
  let [left, right] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY]
  for (let at = 0; at < places.length; at += 2) {
    left = Math.min(left, places[at]!)
    right = Math.max(right, places[at]!)
  }
  const perColumn = (right - left) / (columnCount - 1) || 1
  const outer = new Float64Array(4 * columnCount).fill(Number.NaN)
  for (let at = 0; at < places.length; at += 2) {
    const [x, y] = [places[at]!, places[at + 1]!]
    const column = 4 * Math.floor((x - left) / perColumn)
    if (!(outer[column + 1]! <= y)) outer.set([x, y], column)
    if (!(outer[column + 3]! >= y)) outer.set([x, y], column + 2)
  }
  return outer.filter((value) => !Number.isNaN(value))
}
