/*
 * Measures small hand-built three.js lines and compares the results with lengths worked out by
 * hand. Several cases share one right-angled path with steps of 300 and 400, so 700 means the
 * whole and 300 or 400 one side. Scales are set on the line or its parent group to cover lengths
 * in the world.
 */
import { BufferGeometry, Group, Line, Vector3 } from 'three'
import { expect, test } from 'vitest'
import type { Point3 } from '../../base/geometry/points.ts'
import { polylineLength, polylineMidpoint } from '../../base/geometry/polyline.ts'
import { authoredSegments, measureRenderCurveLength, measureTappedParts } from './curve_length.ts'

/**
 * An empty `bends` still sets the entry and lets a PolyCurve fall into sides; without the entry
 * the same curve counts as one whole.
 */
function curve(points: Point3[], curveType: string, bends?: number[]): Line {
  const line = new Line(new BufferGeometry().setFromPoints(points.map((point) => new Vector3(...point))))
  line.userData = { attributes: { geometry: { curveType } } }
  if (bends) line.geometry.userData['tavikCurveBends'] = bends
  return line
}

const corner: Point3[] = [
  [0, 0, 0],
  [300, 0, 0],
  [300, 400, 0],
]

test.each([
  ['LineCurve', false],
  ['PolylineCurve', false],
  ['ArcCurve', true],
  ['NurbsCurve', true],
])('%s: what bends between its points is only measured approximately', (curveType, approximate) => {
  expect(measureRenderCurveLength(curve(corner, curveType))).toMatchObject({ value: 700, approximate })
})

test('a curve in a scaled and turned block has the length that it has in the model', () => {
  const block = new Group()
  const line = curve(corner, 'PolylineCurve')
  block.add(line)
  block.scale.setScalar(25.4)
  block.rotation.set(0.3, 1, -2)
  expect(measureRenderCurveLength(line)!.value).toBeCloseTo(700 * 25.4, 8)
})

test('of a joined curve the tapped segments are measured, else the whole', () => {
  const joined = curve(corner, 'PolyCurve', [])
  expect(authoredSegments(joined)!.map(({ measured }) => measured.value)).toEqual([300, 400])
  const valuesAt = (line: Line, ...steps: number[]) =>
    measureTappedParts(line, steps, () => true).map(({ measured }) => measured.value)
  // Step 1 runs from point 1 to point 2, the side of 400. Results follow the order of the sides,
  // not of the taps: 1, 0 gives 300 before 400.
  expect([valuesAt(joined, 1), valuesAt(joined, 1, 0)]).toEqual([[400], [300, 400]])
  expect(valuesAt(curve(corner, 'PolyCurve'), 1)).toEqual([700])
})

test('of a finely traced curve a side is meant where it shows, else the whole', () => {
  const traced = Array.from({ length: 3000 }, (_, step): Point3 => [300 + step, (step % 2) * 4, 0])
  const line = curve([[0, 0, 0], ...traced], 'PolylineCurve')
  const isSeen = (points: readonly Point3[]) => polylineLength(points) > 100
  const valueAt = (step: number) => measureTappedParts(line, [step], isSeen)[0]!.measured.value
  // Step 0 is 300 long and passes `isSeen`; step 1000 is about 4.12 long and doesn't, so all 3000
  // steps are measured.
  expect([valueAt(0), valueAt(1000)]).toEqual([300, expect.closeTo(300 + 2999 * Math.hypot(1, 4), 6)])
})

test('a bent part is as long as the file says, also in a scaled block; what was stretched is measured as it is drawn', () => {
  // The bend starts at point 1, takes 2 steps and is 750 long, though its drawn steps add up to
  // 700: 300 + 750 = 1050.
  const joined = curve([...corner, [0, 400, 0]], 'PolyCurve', [1, 2, 750, 0])
  const values = () => authoredSegments(joined)!.map(({ measured }) => [measured.value, measured.approximate])
  expect(measureRenderCurveLength(joined)).toMatchObject({ value: 1050, approximate: false })
  joined.scale.setScalar(2)
  expect(values()).toEqual([
    [600, false],
    [1500, false],
  ])
  // x is still doubled, so no single factor fits the 750. The drawn steps count instead: 400 + 600
  // = 1000.
  joined.scale.y = 1
  expect(values()).toEqual([
    [600, false],
    [1000, true],
  ])
})

test.each([
  ['ArcCurve', 2 * Math.PI],
  ['NurbsCurve', 2 * Math.PI],
  ['PolylineCurve', 96 * 2 * Math.sin(Math.PI / 96)],
])('a ring of 96 points, a %s, is as long as what was drawn', (curveType, length) => {
  // The 97th point closes the ring. The chords add up to about 6282.06 and the true circle to
  // 6283.19, which three decimals tell apart.
  const ring = Array.from({ length: 97 }, (_, step): Point3 => {
    const angle = (step * Math.PI) / 48
    return [1000 * Math.cos(angle), 1000 * Math.sin(angle), 5]
  })
  expect(measureRenderCurveLength(curve(ring, curveType))!.value).toBeCloseTo(1000 * length, 3)
})

test('a curve without a length has no measure', () => {
  expect(measureRenderCurveLength(curve([corner[0]!, corner[0]!], 'LineCurve'))).toBeNull()
})

test('many short steps add up to the whole', () => {
  const steps = Array.from({ length: 1_000_001 }, (_, index): Point3 => [index * 0.1, 0, 0])
  // The tolerance is 5e-10, so the rounding errors of a million additions must not pile up.
  expect(polylineLength(steps)).toBeCloseTo(100_000, 9)
})

test('the middle of a polyline lies at half its length', () => {
  // Half of 700 is 350: the whole first step and 50 of the second.
  expect(polylineMidpoint(corner)).toEqual([300, 50, 0])
  expect(polylineMidpoint([corner[0]!, corner[0]!, corner[1]!])).toEqual([150, 0, 0])
  expect(polylineMidpoint([corner[1]!])).toEqual([300, 0, 0])
})
