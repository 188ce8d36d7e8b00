import { type Plane, Vector3 } from 'three'
import type { Point3 } from '../../base/geometry/points.ts'
import { distanceToPolyline } from '../../base/geometry/polyline.ts'
import { segmentPartInside } from '../../base/geometry/segment_part.ts'

/** What section planes leave of a path, as far as it holds together around a place on it; empty where nothing is left there. */
export function keptPath(path: readonly Point3[], planes: readonly Plane[], place: Vector3): Point3[] {
  const points = path.map((point) => new Vector3(...point))
  const parts: Vector3[][] = []
  let isOpen = false
  for (let at = 1; at < points.length; at++) {
    const [from, to] = [points[at - 1]!, points[at]!]
    const inside = segmentPartInside(
      planes.map((plane) => [plane.distanceToPoint(from), plane.distanceToPoint(to)] as const),
    )
    const [start, end] = inside ?? [1, 0]
    if (start >= end) {
      isOpen = false
      continue
    }
    if (!isOpen || start > 0) parts.push([from.clone().lerp(to, start)])
    parts.at(-1)!.push(from.clone().lerp(to, end))
    isOpen = end === 1
  }
  // A closed path may begin in the middle of what is left.
  const [first, last] = [parts[0], parts.at(-1)]
  if (parts.length > 1 && first![0]!.equals(last!.at(-1)!))
    parts.splice(0, 1, [...parts.pop()!, ...first!.slice(1)])
  const kept = parts.map((part) => part.map((point): Point3 => point.toArray()))
  const distanceTo = (part: readonly Point3[]) => distanceToPolyline(part, place)
  return kept.reduce((one, other) => (distanceTo(other) < distanceTo(one) ? other : one), kept[0] ?? [])
}
