/*
 * Checks when `canUseBrepTrimDisplayEdges` may call a face free of creases. `twoPieces` builds
 * surfaces that differ in their heights and in how often the middle knot is repeated, and the
 * table adds a sphere and an empty object whose missing methods throw, which must give false.
 */
import { expect, test } from 'vitest'
import { readingCore } from '../../../tests/support/fixtures.ts'
import type { CoreBrepFace } from '../reading/core_types.ts'
import { canUseBrepTrimDisplayEdges } from './display_edge_test.ts'

const core = await readingCore()

/** A cubic surface of two pieces; `rise` gives the heights of its seven control points along u, for each v. */
function twoPieces(rise: (v: number) => number[], repeated = 3): CoreBrepFace {
  const surface = core.NurbsSurface.create(3, false, 4, 4, 7, 4)
  // Always nine knots, as seven points of degree 3 need. With 0.5 repeated three times, control
  // row 3 may be a crease; repeated twice, it can't be.
  const knots = [0, 0, 0, ...[0.2, 0.3, 0.4].slice(repeated), ...Array(repeated).fill(0.5), 1, 1, 1]
  knots.forEach((knot, index) => {
    surface.knotsU().set(index, knot)
  })
  surface.knotsV().createUniformKnots(1)
  for (let v = 0; v < 4; v++) {
    rise(v).forEach((z, u) => {
      surface.points().set(u, v, [u, v, z, 1])
    })
  }
  return core.Brep.createFromSurface(surface).faces().get(0)
}

/**
 * Around row 3 the arch climbs evenly, 4, 5, 6, while the fold turns back, 5, 4, 5.
 */
const arch = [0, 3, 4, 5, 6, 7, 0]
const fold = [0, 3, 5, 4, 5, 3, 0]

test.each<[string, () => CoreBrepFace, boolean]>([
  [
    'a sphere',
    () =>
      core.Brep.createFromSphere(new core.Sphere([0, 0, 0], 5))
        .faces()
        .get(0),
    true,
  ],
  ['pieces that join smoothly', () => twoPieces(() => arch), true],
  ['pieces that join in a fold', () => twoPieces(() => fold), false],
  ['pieces with a fold on one side only', () => twoPieces((v) => (v === 3 ? fold : arch)), false],
  ['pieces that can have no fold', () => twoPieces(() => fold, 2), true],
  ['a face that fails to answer', () => ({}) as CoreBrepFace, false],
])('%s', (_, makeFace, expected) => {
  expect(canUseBrepTrimDisplayEdges(makeFace())).toBe(expected)
})
