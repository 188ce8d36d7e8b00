import { validateCurveSegmentGroups } from '../../base/model/curve_segments.ts'
import type { CurveSegmentGroup } from '../../base/model/decoded_objects.ts'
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
