import { expect, test } from 'vitest'
import type { AnnotationLine, AnnotationStyleRecord, PointTuple } from '../../base/model/decoded_objects.ts'
import { annotationArrowLength, appendAnnotationArrow } from './arrowheads.ts'
import { appendDimensionGeometry, appendLeaderGeometry } from './fallback_lines.ts'

const styled = (more: Partial<AnnotationStyleRecord>) =>
  ({ textHeight: 2.5, dimensionScale: 1, arrowLength: 1, ...more }) as AnnotationStyleRecord
const withoutArrows = styled({ suppressArrow1: true, suppressArrow2: true })
const plane = {
  origin: [0, 0, 0] as PointTuple,
  xAxis: [1, 0, 0] as PointTuple,
  yAxis: [0, 1, 0] as PointTuple,
  zAxis: [0, 0, 1] as PointTuple,
}
const drawing = (points: Record<string, number[]>, style: AnnotationStyleRecord | null = withoutArrows) => ({
  lines: [] as AnnotationLine[],
  points,
  plane,
  style,
})

test.each([
  ['no longer than the dimension allows', styled({ arrowLength: 18 }), 10, 4.2],
  ['from the text, at the scale of the style', styled({ arrowLength: 0, dimensionScale: 10 }), 1000, 17.5],
  ['without a style', null, 10, 1],
])('length of an arrowhead: %s', (_, style, span, length) => {
  expect(annotationArrowLength(style, false, span)).toBeCloseTo(length)
})

test.each([
  [0, 0],
  [1, 3],
  [2, 3],
  [3, 8],
  [4, 1],
  [6, 2],
  [7, 4],
  [12, 3],
])('an arrowhead of type %i has %i strokes', (type, strokes) => {
  const lines: AnnotationLine[] = []
  expect(appendAnnotationArrow(lines, [0, 0, 0], [0, 0, 5], plane, 1, type)).toBe(strokes)
  expect(lines).toHaveLength(strokes)
})

test('an arrowhead opens from its tip towards the line', () => {
  const lines: AnnotationLine[] = []
  appendAnnotationArrow(lines, [10, 0, 0], [0, 0, 0], plane, 2, 2)
  expect(lines.map(({ from, to }) => [...from, ...to])).toEqual([
    [10, 0, 0, 8, -0.76, 0],
    [10, 0, 0, 8, 0.76, 0],
    [8, -0.76, 0, 8, 0.76, 0],
  ])
})

const width = { defpt1: [0, 0, 0], defpt2: [10, 0, 0], arrowpt1: [0, 5, 0], arrowpt2: [10, 5, 0] }
const bentRadius = { centerpt: [0, 0, 0], radiuspt: [3, 4, 0], kneept: [6, 8, 0], dimlinept: [9, 8, 0] }
const coordinate = { defpt: [3, 7, 0], kinkpt1: [14, 7, 0], kinkpt2: [16, 10, 0], leaderpt: [20, 10, 0] }

test.each([
  ['a length', 'linear', width, ['0,5>10,5', '0,0>0,5', '10,0>10,5']],
  ['a radius', 'radial', bentRadius, ['3,4>6,8', '6,8>9,8']],
  ['a radius without a text point', 'radial', { centerpt: [0, 0, 0], radiuspt: [3, 4, 0] }, ['3,4>0,0']],
  ['a coordinate', 'ordinate', coordinate, ['3,7>14,7', '14,7>16,10', '16,10>20,10']],
  ['a coordinate without a line', 'ordinate', { defpt: [3, 7, 0] }, []],
] as const)('%s is drawn from its points', (_, family, points, expected) => {
  const drawn = drawing(points as never)
  expect(appendDimensionGeometry(family, drawn, undefined)).toBe(expected.length)
  expect(drawn.lines.map(({ from, to }) => `${from.slice(0, 2)}>${to.slice(0, 2)}`)).toEqual(expected)
})

test('only what is missing is added to the lines that are there', () => {
  const drawn = drawing(width, styled({}))
  drawn.lines.push({ from: [-1, 5, 0], to: [11, 5, 0] })
  expect(appendDimensionGeometry('linear', drawn, undefined)).toBe(6)
})

test.each([
  ['the long way, as authored', (3 * Math.PI) / 2, 36, [-1, 0]],
  ['the short way, as authored', Math.PI / 2, 12, [Math.SQRT1_2, -Math.SQRT1_2]],
  ['forwards without an authored angle', undefined, 36, [-1, 0]],
] as const)('an arc from 0° to 270° runs %s', (_, angle, pieces, [x, y]) => {
  const drawn = drawing({ centerpt: [0, 0, 0], arrowpt1: [1, 0, 0], arrowpt2: [0, -1, 0] })
  expect(appendDimensionGeometry('angular', drawn, angle)).toBe(pieces)
  const farthest = Math.min(...drawn.lines.map(({ to }) => Math.hypot(to[0] - x, to[1] - y)))
  expect(farthest).toBeLessThan(0.1)
  expect(drawn.lines.at(-1)!.to[1]).toBeCloseTo(-1)
})

test('a leader is the line through its corners with an arrowhead at the first', () => {
  const lines: AnnotationLine[] = []
  const corners: PointTuple[] = [
    [0, 0, 0],
    [3, 3, 0],
    [8, 3, 0],
  ]
  expect(appendLeaderGeometry({ lines, plane, style: null }, corners)).toBe(5)
  expect(lines[0]).toEqual({ from: [0, 0, 0], to: [3, 3, 0] })
  expect(lines[2]!.from).toEqual([0, 0, 0])
})
