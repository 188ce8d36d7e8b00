/*
 * Appends segments and arrowheads for dimensions and leaders to a `lines` array that the caller
 * owns. Angular dimensions become an arc of short chords; other families follow a chain of points,
 * skipping stretches that existing lines cover, and get their arrowheads last. The array is both
 * changed and read again, so what it holds at the start decides what is added. Fewer than two
 * points in a chain or leader add nothing.
 */
import type {
  AnnotationLine,
  AnnotationPlane,
  AnnotationStyleRecord,
  PointTuple,
} from '../../base/model/decoded_objects.ts'
import {
  annotationDistance,
  annotationDot,
  annotationNormalize,
  annotationOffsetPoint,
  annotationPointMember,
  annotationVector,
  type DimensionFamily,
  dimensionChain,
  type NamedPoints,
  POINT_NAMES,
} from './annotation_points.ts'
import { annotationArrowLength, appendAnnotationArrow } from './arrowheads.ts'
import { annotationSegmentCovers, appendAnnotationSegment } from './display_lines.ts'

/**
 * Draws dimensions and leaders from their points, where the core's own lines are missing or leave out a part. All
 * operations give the number of lines that they appended.
 */
export interface AnnotationDrawing {
  lines: AnnotationLine[]
  points: NamedPoints | null
  plane: AnnotationPlane | null
  style: AnnotationStyleRecord | null
}

/** Longest piece of an arc. */
const ARC_STEP = Math.PI / 24

/** `angle`: the authored one of an angular dimension, in radians. */
export function appendDimensionGeometry(
  family: DimensionFamily,
  drawing: AnnotationDrawing,
  angle: number | undefined,
): number {
  if (family === 'angular') return appendArc(drawing, angle)
  const { lines, points } = drawing
  // Has to be read before the chain is appended: those segments land in the same array, and the
  // definition lines below would then be left out.
  const wasEmpty = lines.length === 0
  const chain = dimensionChain(family, points)
  // The filter runs for its side effect and counts the segments really appended. The first point
  // has no predecessor, so three points give two lines at most.
  let added = chain.filter((point, index) => {
    const before = chain[index - 1]
    return (
      before &&
      !annotationSegmentCovers(lines, before, point) &&
      appendAnnotationSegment(lines, before, point)
    )
  }).length
  // Each end of the dimension line is joined to its definition point; the index pairs them, so
  // `definitions` must keep the order of the chain.
  if (family === 'linear' && chain.length === 2 && wasEmpty) {
    const definitions = [POINT_NAMES.firstDefinition, POINT_NAMES.secondDefinition]
    added += definitions.filter((names, index) =>
      appendAnnotationSegment(lines, annotationPointMember(points, names), chain[index]),
    ).length
  }
  return added + appendDimensionArrows(family, drawing)
}

/** The arrowheads alone: linear dimensions have one at each end, the others one where they touch what they measure. */
export function appendDimensionArrows(family: DimensionFamily, drawing: AnnotationDrawing): number {
  const [first, second] = dimensionChain(family, drawing.points)
  if (!first || !second) return 0
  const span = annotationDistance(first, second)
  const added = appendArrow(drawing, 1, first, second, span)
  return family === 'linear' ? added + appendArrow(drawing, 2, second, first, span) : added
}

function appendArrow(
  { lines, plane, style }: AnnotationDrawing,
  end: 1 | 2,
  tip: PointTuple,
  towards: PointTuple,
  span: number,
): number {
  if (style?.[`suppressArrow${end}`]) return 0
  const length = annotationArrowLength(style, false, span)
  return appendAnnotationArrow(lines, tip, towards, plane, length, style?.[`arrowType${end}`])
}

function appendArc(drawing: AnnotationDrawing, angle: number | undefined): number {
  const { lines, points, plane } = drawing
  // The plane's origin can replace a missing centre, but nothing replaces the axes: without a
  // plane there is no arc.
  const centre = annotationPointMember(points, POINT_NAMES.centre) ?? plane?.origin
  const firstArrow = annotationPointMember(points, POINT_NAMES.firstArrow)
  const secondArrow = annotationPointMember(points, POINT_NAMES.secondArrow)
  const xAxis = annotationNormalize(plane?.xAxis ?? null)
  const yAxis = annotationNormalize(plane?.yAxis ?? null)
  if (!centre || !firstArrow || !secondArrow || !xAxis || !yAxis) return 0

  // Unequal arms are averaged: 10 and 12 give radius 11, while the arrowheads keep their own tips.
  const radius = (annotationDistance(centre, firstArrow) + annotationDistance(centre, secondArrow)) / 2
  const directionOf = (point: PointTuple) => {
    const arm = annotationVector(centre, point)
    return Math.atan2(annotationDot(arm, yAxis), annotationDot(arm, xAxis))
  }
  const start = directionOf(firstArrow)
  const sweep = arcSweep(directionOf(secondArrow) - start, angle)
  // Written as a negation so that a radius that is not a number also ends here.
  if (!(radius > 1e-9) || Math.abs(sweep) <= 1e-9) return 0

  // A quarter turn gives 12 pieces; the small subtraction keeps rounding from making it 13. Sweeps
  // under 60° still get 8.
  const pieces = Math.min(96, Math.max(8, Math.ceil(Math.abs(sweep) / ARC_STEP - 1e-9)))
  const arc = Array.from({ length: pieces + 1 }, (_, index) => {
    const direction = start + (sweep * index) / pieces
    return annotationOffsetPoint(
      centre,
      xAxis,
      radius * Math.cos(direction),
      yAxis,
      radius * Math.sin(direction),
    )
  })
  const added = arc.filter((point, index) => appendAnnotationSegment(lines, arc[index - 1], point)).length
  const length = radius * Math.abs(sweep)
  // Each arrowhead is aimed at the neighbouring arc point, so it follows the curve rather than the
  // straight line between both tips.
  return (
    added +
    appendArrow(drawing, 1, firstArrow, arc[1] ?? secondArrow, length) +
    appendArrow(drawing, 2, secondArrow, arc[pieces - 1] ?? firstArrow, length)
  )
}

/** The arc between two directions can run either way round: the authored angle tells which it is. */
function arcSweep(difference: number, angle: number | undefined): number {
  const fullTurn = 2 * Math.PI
  // `%` keeps the sign of its left side, so a turn is added: −90° becomes 270°, not −90°.
  const forwards = ((difference % fullTurn) + fullTurn) % fullTurn
  const backwards = fullTurn - forwards
  const authored = Math.min(Math.abs(angle ?? 0), fullTurn)
  if (!(authored > 1e-9)) return forwards
  // With 270° forwards and 90° backwards, an authored 90° gives −90°. A tie runs forwards.
  return Math.abs(authored - forwards) <= Math.abs(authored - backwards) ? forwards : -backwards
}

/** `points`: the leader's corners in world coordinates, the one with the arrowhead first. */
export function appendLeaderGeometry(
  { lines, plane, style }: Omit<AnnotationDrawing, 'points'>,
  points: readonly PointTuple[],
): number {
  const [tip, next] = points
  if (!tip || !next) return 0
  const added = points.filter((point, index) =>
    appendAnnotationSegment(lines, points[index - 1], point),
  ).length
  const length = annotationArrowLength(style, true, annotationDistance(tip, next))
  return added + appendAnnotationArrow(lines, tip, next, plane, length, style?.leaderArrowType)
}
