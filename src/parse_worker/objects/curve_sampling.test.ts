import { expect, test } from 'vitest'
import { readingCore } from '../../../tests/support/fixtures.ts'
import type { CurveSegmentGroup } from '../../base/model/decoded_objects.ts'
import { curveProfile, curveToPoints } from './curve_sampling.ts'

const core = await readingCore()

const line = () => new core.LineCurve([0, 0, 0], [5, 0, 0])
const arc = (degrees: number) => new core.Arc(new core.Circle(5), (degrees * Math.PI) / 180)
const arcCurve = (degrees: number) => core.ArcCurve.createFromArc(arc(degrees))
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

function sample(curve: unknown, quality: string, limit = 2048) {
  const groups: CurveSegmentGroup[] = []
  const points = curveToPoints(curve as never, curveProfile(quality), { groups, limit })
  return { points, groups: groups.map(({ segmentIndex, start, count }) => [segmentIndex, start, count]) }
}

test.each([
  ['a line', line(), 'ultra', 2],
  ['an arc of hardly any angle', arcCurve(0.01), 'balanced', 3],
  ['a quarter circle', arcCurve(90), 'balanced', 181],
  ['a half circle', arcCurve(180), 'ultra', 901],
  ['a full circle', arcCurve(360), 'performance', 181],
  ['a free curve of few spans', nurbs(3, 8), 'balanced', 256],
  ['a free curve of many spans', nurbs(3, 43), 'balanced', 512],
  ['a free curve of degree 1', nurbs(1, 700), 'performance', 700],
  ['a polyline', polyline(3000), 'performance', 3000],
  ['an unknown quality', nurbs(3, 8), 'best', 256],
])('points of %s', (_, curve, quality, count) => {
  const { points } = sample(curve, quality)
  expect(points).toHaveLength(count)
  expect(points[0]).toEqual(curve.pointAtStart)
  for (const axis of [0, 1, 2]) expect(points.at(-1)![axis]).toBeCloseTo(curve.pointAtEnd[axis])
})

test('the corners of a free curve are points of it', () => {
  const joined = polyCurve(arcCurve(90), new core.LineCurve([0, 5, 0], [-7, 5, 0])).toNurbsCurve()
  const { points } = sample(joined, 'performance')
  const fromCorner = points.map(([x, y]) => Math.hypot(x, y - 5))
  expect(Math.min(...fromCorner)).toBeLessThan(1e-9)
  expect(Math.abs(points.length - 96)).toBeLessThanOrEqual(1)
})

test('the segments of a curve share their joints', () => {
  const joined = sample(polyCurve(line(), arcCurve(90)), 'balanced')
  expect(joined.points).toHaveLength(182)
  expect(joined.groups).toEqual([
    [0, 0, 2],
    [1, 1, 181],
  ])
  expect(sample(polyline(3), 'balanced').groups).toEqual([
    [0, 0, 2],
    [1, 1, 2],
  ])
})

test.each([
  ['a line', line(), 2048],
  ['a polyline of one edge', polyline(2), 2048],
  ['a joined curve of one segment', polyCurve(line()), 2048],
  ['more edges than the limit', polyline(4), 2],
])('%s has no segments to tell apart', (_, curve, limit) => {
  expect(sample(curve, 'balanced', limit).groups).toEqual([])
})
