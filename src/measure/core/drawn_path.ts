import { Line3, Vector3 } from 'three'
import type { Point3 } from '../../base/geometry/points.ts'
import { boundsDiagonal } from '../../base/geometry/polyline.ts'

/** Of a path's extent: no more than two pixels even when a phone's screen shows a tenth of it. */
const mostDeviation = 1 / 5000

/**
 * The points of a curve that its mark needs to look the same. Marks are stored with every issue and view, and with thousands
 * of points they would soon fill the web view's storage.
 */
export function drawnPath(path: readonly Point3[]): Point3[] {
  const tolerance = boundsDiagonal(path) * mostDeviation
  const points = path.map((point) => new Vector3(...point))
  const isKept = points.map((_, index) => index === 0 || index === points.length - 1)
  const nearest = new Vector3()
  const ranges: [number, number][] = [[0, points.length - 1]]
  for (const [first, last] of ranges) {
    if (last - first < 2) continue
    const chord = new Line3(points[first], points[last])
    let farthest = first
    let distance = tolerance
    for (let index = first + 1; index < last; index++) {
      const away = chord.closestPointToPoint(points[index]!, true, nearest).distanceTo(points[index]!)
      if (away <= distance) continue
      farthest = index
      distance = away
    }
    if (farthest === first) continue
    isKept[farthest] = true
    ranges.push([first, farthest], [farthest, last])
  }
  return path.filter((_, index) => isKept[index])
}
