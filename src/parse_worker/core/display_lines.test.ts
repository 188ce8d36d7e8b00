import { expect, test } from 'vitest'
import type { AnnotationLine, AnnotationStyleRecord, PointTuple } from '../../base/model/decoded_objects.ts'
import {
  annotationSegmentCovers,
  appendAnnotationLines,
  dimensionDisplayNeedsCompletion,
  repairDetachedAnnotationAnchor,
  sanitizeDimensionDisplayLines,
  trimStrayEnds,
} from './display_lines.ts'

const line = (...[x1, y1, x2, y2]: [number, number, number, number]): AnnotationLine => ({
  from: [x1, y1, 0],
  to: [x2, y2, 0],
})
const style = { textHeight: 2, dimensionScale: 1 } as AnnotationStyleRecord
const annotation = (displayLines: AnnotationLine[], textPoint: PointTuple | null = null) => ({
  displayLines,
  textPoint,
  style,
  plane: null,
})

test('lines without length or with an end that the file leaves unset are left out', () => {
  const lines: AnnotationLine[] = []
  const unset = -1.23432101234321e308
  const given = [line(0, 0, 5, 0), line(3, 3, 3, 3), line(0, 0, unset, 0), line(0, 0, 3.5e38, 0)]
  expect(appendAnnotationLines(lines, given)).toEqual({ added: 1, skipped: 3 })
  expect(lines).toEqual([line(0, 0, 5, 0)])
})

test.each([
  ['over both ends', line(-1, 0, 101, 0), true],
  ['the other way round', line(100, 0, 0, 0), true],
  ['short of an end', line(0, 0, 99, 0), false],
  ['beside it', line(0, 1, 100, 1), false],
])('a line that runs %s: covers is %s', (_, drawn, covers) => {
  expect(annotationSegmentCovers([drawn], [0, 0, 0], [100, 0, 0])).toBe(covers)
})

test.each([
  ['an end near the origin of the world', line(0, 50, 8000, 50), [line(7500, 50, 8000, 50)]],
  ['both ends beyond the same side', line(0, 50, 100, 50), []],
  ['a short extension', line(7499, 50, 8001, 50), [line(7499, 50, 8001, 50)]],
  ['an extension line', line(7500, 0, 7500, 9000), [line(7500, 0, 7500, 9000)]],
])('%s of a dimension from 7500 to 8000', (_, drawn, kept) => {
  const ends: PointTuple[] = [
    [7500, 50, 0],
    [8000, 50, 0],
  ]
  expect(trimStrayEnds([drawn], ends, style)).toEqual(kept)
})

test('lines that run far away from their dimension are dropped', () => {
  const far = annotation([line(0, 0, 4999, 0), line(0, 0, 6000, 0), line(9000, 0, 9001, 0)])
  expect(sanitizeDimensionDisplayLines(far, { defpt1: [0, 0, 0], defpt2: [6, 8, 0] })).toBe(2)
  expect(far.displayLines).toEqual([line(0, 0, 4999, 0)])
  const unknown = annotation([line(0, 0, 6000, 0)])
  expect(sanitizeDimensionDisplayLines(unknown, { defpt1: [0, 0, 0] })).toBe(0)
})

test.each([
  [4000, [4000, 0, 0], false],
  [6000, [50, 5, 0], true],
])('a text %i units away from its lines', (x, place, moved) => {
  const far = annotation([line(0, 0, 100, 0), line(0, 10, 100, 10)], [x, 0, 0])
  expect(repairDetachedAnnotationAnchor(far)).toBe(moved)
  expect(far.textPoint).toEqual(place)
})

const knee = { radiuspt: [0, 0, 0], kneept: [30, 40, 0], dimlinept: [60, 40, 0] }
const angle = { centerpt: [0, 0, 0], arrowpt1: [100, 0, 0], arrowpt2: [0, 100, 0] }

test.each([
  ['a radius along its knee', 'radial', knee, [line(0, 0, 30, 40), line(30, 40, 60, 40)], false],
  ['a radius without its landing', 'radial', knee, [line(0, 0, 30, 40)], true],
  ['an angle with lines near its text', 'angular', angle, [line(60, 70, 80, 70)], false],
  ['an angle with lines far from its text', 'angular', angle, [line(0, 0, 10, 0)], true],
  ['a coordinate', 'ordinate', { defpt: [0, 0, 0], leaderpt: [9, 0, 0] }, [line(1, 0, 9, 0)], false],
] as const)('%s is incomplete: %#', (_, family, points, lines, incomplete) => {
  const drawn = annotation([...lines], [70, 70, 0])
  expect(dimensionDisplayNeedsCompletion(family, drawn, points)).toBe(incomplete)
})
