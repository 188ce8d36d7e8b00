import type { Line, Object3D } from 'three'
import type { CurveSegmentGroup, CurveType } from './file_records.ts'
import { dataOf } from './object_data.ts'
import { curveSegmentsInOrder } from './object_metadata.ts'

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
