import type { Line, Object3D } from 'three'
import { dataOf } from '../../display/core/user_data_keys.ts'
import { curveSegmentsInOrder } from '../../model_loading/core/object_metadata.ts'
import type { CurveSegmentGroup } from '../../parse_worker/records.ts'
import type { ExplodableKind } from './explosion_manager.ts'

/** A joined curve comes apart into the segments that it was drawn with. */
export const curveSegments: ExplodableKind<CurveSegmentGroup> = {
  name: 'Curve',
  rangesOf: validateCurveSegmentGroups,
  numberOf: ({ segmentIndex }) => segmentIndex,
  nameOf: ({ segmentIndex }) => `段 ${segmentIndex + 1}`,
  dataOf: () => ({ objectType: 'Curve', curveSegmentGroups: undefined }),
  geometryMark: 'tavikSharedCurveSegmentGeometry',
}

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
