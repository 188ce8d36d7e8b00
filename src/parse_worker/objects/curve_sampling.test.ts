/*
 * Samples curves made with the real reading core and checks how many points they get, that corners
 * are kept, and what is noted about bent parts. Curves go through `sample`, which returns the
 * points together with the flat `bends` list that `curveToPoints` fills. Expected counts follow
 * from the quality profiles, so a change to a profile changes the numbers here.
 */
import { expect, test } from 'vitest'
import { readingCore } from '../../../tests/support/fixtures.ts'
import { curveProfile, curveToPoints } from './curve_sampling.ts'

/**
 * Awaited at the top level because the table of cases below builds its curves while the module
 * loads.
 */
const core = await readingCore()

const line = () => new core.LineCurve([0, 0, 0], [5, 0, 0])
const arc = (degrees: number) => new core.Arc(new core.Circle(5), (degrees * Math.PI) / 180)
const arcCurve = (degrees: number) => core.ArcCurve.createFromArc(arc(degrees))
/**
 * The height alternates between 0 and 1, so a free curve through these control points never passes
 * for straight.
 */
const zigzag = (points: number) => Array.from({ length: points }, (_, index) => [index, index % 2, 0])
const nurbs = (degree: number, points: number) => core.NurbsCurve.create(false, degree, zigzag(points))

function polyline(points: number) {
  const vertices = new core.Polyline()
  for (const [x, y, z] of zigzag(points)) vertices.add(x, y, z)
  return vertices.toPolylineCurve()
}

function polyCurve(...curves: unknown[]) {
  const joined = new core.PolyCurve()
  for (const curve of curves) joined.appendCurve(curve)
  return joined
}

/**
 * `bends` holds four numbers for each bent part: first point, number of steps, length and radius.
 */
function sample(curve: unknown, quality: string) {
  const bends: number[] = []
  const points = curveToPoints(curve as never, curveProfile(quality), bends)
  return { points, bends }
}

// A quarter circle at 0.5 degrees per step has 90 / 0.5 + 1 = 181 points. Eight control points of
// degree 3 make 5 spans, and 5 × 24 is below the base of 256; 40 spans would give 960 but are
// capped at 512; 1000 spans need two points each, which overrides the cap.
test.each([
  ['a line', line(), 'ultra', 2],
  ['an arc of hardly any angle', arcCurve(0.01), 'balanced', 3],
  ['a quarter circle', arcCurve(90), 'balanced', 181],
  ['a half circle', arcCurve(180), 'ultra', 901],
  ['a full circle', arcCurve(360), 'performance', 181],
  ['a free curve of few spans', nurbs(3, 8), 'balanced', 256],
  ['a free curve of many spans', nurbs(3, 43), 'balanced', 512],
  ['a free curve of very many spans', nurbs(3, 1003), 'balanced', 2000],
  [
    'a free curve that is straight',
    core.NurbsCurve.create(false, 3, [
      [0, 0, 0],
      [1, 0, 0],
      [2, 0, 0],
      [9, 0, 0],
    ]),
    'ultra',
    2,
  ],
  ['a free curve of degree 1', nurbs(1, 700), 'performance', 700],
  ['a polyline', polyline(3000), 'performance', 3000],
  ['an unknown quality', nurbs(3, 8), 'best', 256],
])('points of %s', (_, curve, quality, count) => {
  const { points } = sample(curve, quality)
  expect(points).toHaveLength(count)
  for (const axis of [0, 1, 2]) expect(points[0]![axis]).toBeCloseTo(curve.pointAtStart[axis])
  for (const axis of [0, 1, 2]) expect(points.at(-1)![axis]).toBeCloseTo(curve.pointAtEnd[axis])
})

test('the corners of a free curve are points of it', () => {
  // The arc has radius 5 and ends at (0, 5), where the line turns off; distances are measured from
  // there.
  const joined = polyCurve(arcCurve(90), new core.LineCurve([0, 5, 0], [-7, 5, 0])).toNurbsCurve()
  const { points } = sample(joined, 'performance')
  const fromCorner = points.map(([x, y]) => Math.hypot(x, y - 5))
  expect(Math.min(...fromCorner)).toBeLessThan(1e-9)
  // The straight part needs none but its ends.
  expect(points.length).toBeLessThan(96)
})

test('of a joined curve only the bent parts are noted, with their true length', () => {
  const corners = new core.Polyline()
  for (const [x, y] of [
    [0, 5],
    [0, 8],
    [-1, 8],
  ] as const)
    corners.add(x, y, 0)
  const halfCircle = core.ArcCurve.createFromArc(
    core.Arc.createFromPoints([-1, 8, 0], [-2, 9, 0], [-3, 8, 0]),
  )
  const joined = sample(polyCurve(line(), arcCurve(90), corners.toPolylineCurve(), halfCircle), 'balanced')
  // Each part after the first drops the joint point it shares: the quarter circle adds 181 - 1 and
  // the half circle 361 - 1.
  expect(joined.points).toHaveLength(2 + 180 + 2 + 360)
  // The second bend starts at point 183, the last of the 2 + 180 + 2 points before it. The
  // straight parts leave no entry.
  expect(joined.bends).toEqual([
    ...[1, 180, expect.closeTo(2.5 * Math.PI, 9), 5],
    ...[183, 360, expect.closeTo(Math.PI, 9), expect.closeTo(1, 9)],
  ])
  for (const straight of [line(), polyline(3000), nurbs(1, 700)])
    expect(sample(straight, 'balanced').bends).toEqual([])
})

test('a free curve is as long as it truly is, however coarsely it is drawn', () => {
  const circle = arcCurve(360).toNurbsCurve()
  expect(sample(circle, 'performance').bends[2]).toBeCloseTo(10 * Math.PI, 6)
  const wave = nurbs(3, 2000)
  const [coarse, fine] = ['performance', 'ultra'].map((quality) => sample(wave, quality).bends[2])
  // Exactly equal, since the length is taken from the curve and not from the drawn points.
  expect(coarse).toBe(fine)
  const steps = Array.from({ length: 40_001 }, (_, step) =>
    wave.pointAt(wave.domain[0] + ((wave.domain[1] - wave.domain[0]) * step) / 40_000),
  )
  // `slice(1)` shifts the index, so `steps[step]` is the point before the current one.
  const length = steps
    .slice(1)
    .reduce((sum, [x, y], step) => sum + Math.hypot(x - steps[step][0], y - steps[step][1]), 0)
  expect(coarse! / length).toBeCloseTo(1, 3)
})
