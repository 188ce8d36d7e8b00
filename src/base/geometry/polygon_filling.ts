import earcut from 'earcut'
import { dividePolygon, ringArea } from './divided_polygon.ts'

/** With ten times as many holes the library takes a hundred times as long: half a minute for a sheet with 5,000. */
const MANY_HOLES = 64

/** As a share of the area. */
const SMALLEST_ERROR = 1e-6

/**
 * Fills a polygon with triangles. `flat` holds two coordinates for each corner, those of the outline first; `holes` says at
 * which corner each hole begins. Answers three corners for each triangle, and nothing when the polygon can't be filled.
 */
export function fillPolygon(flat: readonly number[], holes: readonly number[] = []): number[] {
  if (holes.length < MANY_HOLES || !flat.every(isPlace)) return earcut(flat, holes, 2)
  const triangles = dividePolygon(flat, holes).flatMap((piece) =>
    earcut(piece.flatMap((corner) => [flat[corner * 2]!, flat[corner * 2 + 1]!])).map((at) => piece[at]!),
  )
  const error = fillingError(flat, holes, triangles)
  if (error < SMALLEST_ERROR) return triangles
  // Holes that overlap: neither way is made for them.
  const others = earcut(flat, holes, 2)
  return fillingError(flat, holes, others) < error ? others : triangles
}

/** Damaged files have other numbers, too. */
const isPlace = (value: number) => Number.isFinite(Math.fround(value))

/** How much is left open or filled twice, as a share of the area. */
function fillingError(
  flat: readonly number[],
  holes: readonly number[],
  triangles: readonly number[],
): number {
  const areas = [0, ...holes].map((start, ring) =>
    Math.abs(ringArea(flat, start, holes[ring] ?? flat.length / 2)),
  )
  const area = areas.reduce((rest, hole) => rest - hole)
  let filled = 0
  for (let at = 0; at < triangles.length; at += 3) {
    const [a, b, c] = [triangles[at]! * 2, triangles[at + 1]! * 2, triangles[at + 2]! * 2]
    const [x, y] = [flat[a]!, flat[a + 1]!]
    filled += Math.abs((flat[b]! - x) * (flat[c + 1]! - y) - (flat[c]! - x) * (flat[b + 1]! - y))
  }
  return Math.abs(filled / area - 1)
}
