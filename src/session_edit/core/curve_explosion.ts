import { type CurveSide, curveSidesOf, packedBends } from '../../base/model/curve_sides.ts'
import type { ExplodableKind } from './explosion_manager.ts'

/** A joined curve comes apart into the sides that it was drawn with. */
export const curveSides: ExplodableKind<CurveSide> = {
  name: 'Curve',
  rangesOf: curveSidesOf,
  numberOf: ({ number }) => number,
  nameOf: ({ number }) => `段 ${number + 1}`,
  dataOf: () => ({ objectType: 'Curve' }),
  geometryDataOf: ({ bend }) => ({
    tavikCurveBends: bend ? packedBends([{ ...bend, start: 0 }]) : [],
    tavikRunsBack: false,
  }),
  geometryMark: 'tavikSharedCurveSegmentGeometry',
}
