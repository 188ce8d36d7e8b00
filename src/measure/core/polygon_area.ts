import { Vector2, Vector3 } from 'three'
import { haveCrossingSides } from '../../base/geometry/crossing_sides.ts'
import type { Point3 } from '../../base/geometry/points.ts'
import { boundsDiagonal, distanceBetween } from '../../base/geometry/polyline.ts'

export type PolygonArea =
  | {
      readonly ok: true
      /** In square model units. */
      readonly value: number
      /** The corners; the last one is the first again. */
      readonly outline: readonly Point3[]
      /** The mean of the corners. */
      readonly centroid: Point3
      /** Square to the outline, which runs round it to the left. */
      readonly normal: Vector3
    }
  | { readonly ok: false; readonly reason: PolygonFailure }

type PolygonFailure =
  | 'insufficient_points'
  | 'open_polygon'
  | 'duplicate_adjacent_point'
  | 'degenerate_polygon'
  | 'non_planar_polygon'
  | 'self_intersecting_polygon'

interface PolygonOptions {
  /** The last point is joined to the first even when they lie apart. */
  readonly closed?: boolean
  /** How far corners may lie off the plane, beyond what the size of the outline allows. */
  readonly planarityTolerance?: number
}

/** The area that a flat outline encloses, or why it encloses none. */
export function closedPolygonArea(
  points: readonly Point3[],
  { closed = false, planarityTolerance = 0 }: PolygonOptions = {},
): PolygonArea {
  if (points.length < 3) return failed('insufficient_points')
  const tolerance = 1e-7 * Math.max(boundsDiagonal(points), 1)
  const areSame = (one: Point3, other: Point3) => distanceBetween(one, other) <= tolerance

  const comesBack = areSame(points[0]!, points.at(-1)!)
  if (!comesBack && !closed) return failed('open_polygon')
  const corners = comesBack ? points.slice(0, -1) : points
  if (corners.length < 3) return failed('insufficient_points')
  if (corners.some((corner, index) => areSame(corner, corners[(index + 1) % corners.length]!)))
    return failed('duplicate_adjacent_point')

  // Far from the origin the differences of large coordinates would lose the area.
  const origin = new Vector3(...corners[0]!)
  const places = corners.map((corner) => new Vector3(...corner).sub(origin))
  const normal = doubledArea(places)
  const value = normal.length() / 2
  if (!(value > 1e-12)) return failed('degenerate_polygon')
  normal.normalize()

  const flatness = Math.max(tolerance, planarityTolerance)
  if (places.some((place) => Math.abs(place.dot(normal)) > flatness)) return failed('non_planar_polygon')
  if (haveCrossingSides(flatten(places, normal), tolerance)) return failed('self_intersecting_polygon')
  const centroid = places.reduce((sum, place) => sum.add(place), new Vector3()).divideScalar(places.length)
  return {
    ok: true,
    value,
    outline: [...corners, corners[0]!],
    centroid: centroid.add(origin).toArray(),
    normal,
  }
}

/** What a flat closed line encloses, whose corners are known to be sound. */
export function ringArea(corners: readonly Point3[]): number {
  const origin = new Vector3(...corners[0]!)
  return doubledArea(corners.map((corner) => new Vector3(...corner).sub(origin))).length() / 2
}

const failed = (reason: PolygonFailure): PolygonArea => ({ ok: false, reason })

/** The normal of the outline; twice its area long. */
function doubledArea(places: readonly Vector3[]): Vector3 {
  const sum = new Vector3()
  const cross = new Vector3()
  places.forEach((place, index) => {
    sum.add(cross.crossVectors(place, places[(index + 1) % places.length]!))
  })
  return sum
}

/** Looks along the axis that the normal is nearest to: whatever crosses in space still does. */
function flatten(places: readonly Vector3[], normal: Vector3): Vector2[] {
  const [x, y, z] = normal.toArray().map(Math.abs) as [number, number, number]
  if (x >= y && x >= z) return places.map((place) => new Vector2(place.y, place.z))
  if (y >= z) return places.map((place) => new Vector2(place.x, place.z))
  return places.map((place) => new Vector2(place.x, place.y))
}
