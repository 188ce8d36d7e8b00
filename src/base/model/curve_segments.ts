import type { Line, Object3D } from 'three'
import type { CurveSegmentGroup, CurveType } from './decoded_objects.ts'
import { dataOf } from './object_data.ts'

const isCount = (value: number) => Number.isInteger(value) && value >= 0

/**
 * The segments of a joined curve in their order, as ranges of its points; neighbours share a point. Null for everything
 * else, and when the ranges do not run through the whole curve.
 */
export function validateCurveSegmentGroups(object: Object3D): CurveSegmentGroup[] | null {
  const { isLine, isLineSegments, geometry } = object as Line & { isLineSegments?: boolean }
  if (!isLine || isLineSegments) return null
  return curveSegmentsInOrder(
    dataOf(object).curveSegmentGroups ?? null,
    geometry.getAttribute('position').count,
  )
}

/** The class of the curve in the file; curves drawn in the session have one too. */
export function curveSourceType(curve: Line): CurveType {
  return dataOf(curve).attributes?.geometry?.curveType ?? 'NurbsCurve'
}

/**
 * The authored segments of a curve by their points, or null when they don't cover the curve from end to end, each
 * beginning at the point where the one before ends.
 */
export function curveSegmentsInOrder(
  groups: readonly CurveSegmentGroup[] | null,
  pointCount: number,
): CurveSegmentGroup[] | null {
  if (!groups || groups.length < 2) return null
  const ordered = [...groups].sort((a, b) => a.start - b.start || a.segmentIndex - b.segmentIndex)
  let joint = 0
  for (const { segmentIndex, start, count } of ordered) {
    if (!isCount(segmentIndex) || !isCount(count) || count < 2 || start !== joint) return null
    joint = start + count - 1
  }
  const segmentCount = new Set(ordered.map(({ segmentIndex }) => segmentIndex)).size
  return joint === pointCount - 1 && segmentCount === ordered.length ? ordered : null
}
