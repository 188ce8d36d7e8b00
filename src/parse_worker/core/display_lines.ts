import type {
  AnnotationLine,
  AnnotationRecord,
  AnnotationStyleRecord,
  PointTuple,
} from '../../base/model/decoded_objects.ts'
import {
  annotationDistance,
  annotationDot,
  annotationNormalize,
  annotationPoint,
  annotationPointMember,
  annotationVector,
  type DimensionFamily,
  dimensionChain,
  type NamedPoints,
  POINT_NAMES,
  SAME_POINT,
} from './annotation_points.ts'

/**
 * Checks on the lines that the core draws for an annotation. Dimensions of damaged or converted files have lines that
 * run far away, miss what they measure, or stand apart from their text.
 */

/** Nothing within this distance of an annotation, in model units, is ever taken for a stray. */
const NEVER_FAR = 5000

type DrawnAnnotation = Pick<AnnotationRecord, 'displayLines' | 'textPoint' | 'style' | 'plane'>

/** Text height as drawn; 0 without a style. */
function scaledTextHeight(style: AnnotationStyleRecord | null): number {
  return style ? style.textHeight * style.dimensionScale : 0
}

/** False when the ends make no line; nothing is appended then. */
export function appendAnnotationSegment(lines: AnnotationLine[], from: unknown, to: unknown): boolean {
  const ends = [annotationPoint(from), annotationPoint(to)] as const
  if (!ends[0] || !ends[1] || annotationDistance(...ends) <= SAME_POINT) return false
  lines.push({ from: ends[0], to: ends[1] })
  return true
}

export function appendAnnotationLines(
  lines: AnnotationLine[],
  given: readonly { from: unknown; to: unknown }[],
): { added: number; skipped: number } {
  const added = given.filter(({ from, to }) => appendAnnotationSegment(lines, from, to)).length
  return { added, skipped: given.length - added }
}

/** Where the ends of a line lie along the way from `first` to `second`, and how far off it; null without a way. */
function alongSpan({ from, to }: AnnotationLine, first: PointTuple, second: PointTuple) {
  const direction = annotationNormalize(annotationVector(first, second))
  if (!direction) return null
  const place = (end: PointTuple) => {
    const offset = annotationVector(first, end)
    const along = annotationDot(offset, direction)
    return {
      along,
      aside: Math.hypot(...offset.map((value, axis) => value - along * direction[axis]!)),
    }
  }
  const ends = [place(from), place(to)] as const
  const length = annotationDistance(first, second)
  return {
    length,
    start: Math.min(ends[0].along, ends[1].along),
    end: Math.max(ends[0].along, ends[1].along),
    aside: Math.max(ends[0].aside, ends[1].aside),
    tolerance: Math.max(length * 1e-5, 1e-5),
  }
}

/** One line runs all the way between the two points. */
export function annotationSegmentCovers(
  lines: readonly AnnotationLine[],
  first: PointTuple | null,
  second: PointTuple | null,
): boolean {
  if (!first || !second) return false
  return lines.some((line) => {
    const place = alongSpan(line, first, second)
    if (!place || place.aside > place.tolerance) return false
    return place.start <= place.tolerance && place.end >= place.length - place.tolerance
  })
}

/**
 * The core leaves a gap in a dimension's lines where the text stands. Without fonts it doesn't know the text's size, and
 * the line then ends anywhere on its way, often beside the world's origin. Such ends go back to the part that the line
 * belongs to.
 */
export function trimStrayEnds(
  lines: readonly AnnotationLine[],
  chain: readonly PointTuple[],
  style: AnnotationStyleRecord | null,
): AnnotationLine[] {
  // Dimension lines may run a little past their ends.
  const reach = scaledTextHeight(style)
  const trimmed: AnnotationLine[] = []
  for (const line of lines) {
    const part = chain.findIndex((point, index) => {
      const place = index > 0 && alongSpan(line, chain[index - 1]!, point)
      if (!place || place.aside > place.tolerance) return false
      return place.start < -reach || place.end > place.length + reach
    })
    if (part < 0) trimmed.push(line)
    else appendAnnotationSegment(trimmed, ...clampToSpan(line, chain[part - 1]!, chain[part]!))
  }
  return trimmed
}

function clampToSpan(
  { from, to }: AnnotationLine,
  first: PointTuple,
  second: PointTuple,
): [PointTuple, PointTuple] {
  const way = annotationVector(first, second)
  const clamp = (end: PointTuple): PointTuple => {
    const share = annotationDot(annotationVector(first, end), way) / annotationDot(way, way)
    return share <= 0 ? first : share >= 1 ? second : end
  }
  return [clamp(from), clamp(to)]
}

interface Box {
  min: PointTuple
  max: PointTuple
  diagonal: number
}

function boxOf(points: readonly PointTuple[]): Box {
  const bound = (pick: (...values: number[]) => number) =>
    [0, 1, 2].map((axis) => pick(...points.map((point) => point[axis]!))) as PointTuple
  const min = bound(Math.min)
  const max = bound(Math.max)
  return { min, max, diagonal: annotationDistance(min, max) }
}

const endsOf = (lines: readonly AnnotationLine[]) => lines.flatMap(({ from, to }) => [from, to])

/** Drops the lines that are too long or too far away to belong to the dimension; gives their number. */
export function sanitizeDimensionDisplayLines(
  annotation: DrawnAnnotation,
  points: NamedPoints | null,
): number {
  if (!points) return 0
  const own = [...Object.values(points).map(annotationPoint), annotation.textPoint, annotation.plane?.origin]
  const trusted = own.filter((point) => point != null)
  if (trusted.length < 2) return 0
  const box = boxOf(trusted)
  if (!Number.isFinite(box.diagonal) || box.diagonal <= SAME_POINT) return 0

  const height = scaledTextHeight(annotation.style)
  const longest = Math.max(NEVER_FAR, 4 * box.diagonal, 50 * height)
  const farthest = Math.max(NEVER_FAR, 2 * box.diagonal, 20 * height)
  const distanceFromBox = (point: PointTuple) =>
    Math.hypot(...point.map((value, axis) => Math.max(0, box.min[axis]! - value, value - box.max[axis]!)))
  const kept = annotation.displayLines.filter(
    ({ from, to }) =>
      annotationDistance(from, to) <= longest &&
      distanceFromBox(from) <= farthest &&
      distanceFromBox(to) <= farthest,
  )
  const dropped = annotation.displayLines.length - kept.length
  annotation.displayLines = kept
  return dropped
}

/** Moves a text point that lies far away from the annotation's lines to their middle; true when it did. */
export function repairDetachedAnnotationAnchor(annotation: DrawnAnnotation): boolean {
  const { displayLines, textPoint, style } = annotation
  if (!textPoint || displayLines.length === 0) return false
  const { min, max, diagonal } = boxOf(endsOf(displayLines))
  const longest = Math.max(...displayLines.map(({ from, to }) => annotationDistance(from, to)))
  const middle = min.map((value, axis) => (value + max[axis]!) / 2) as PointTuple
  const allowed = Math.max(NEVER_FAR, 20 * longest, 3 * diagonal, 100 * (style?.textHeight ?? 0))
  if (annotationDistance(textPoint, middle) <= allowed) return false
  annotation.textPoint = middle
  return true
}

/** The display lines leave out a part of what the dimension measures. */
export function dimensionDisplayNeedsCompletion(
  family: DimensionFamily | null,
  { displayLines, textPoint, style }: DrawnAnnotation,
  points: NamedPoints | null,
): boolean {
  if (family === 'linear' || family === 'radial') {
    const chain = dimensionChain(family, points)
    return chain.some(
      (point, index) => index > 0 && !annotationSegmentCovers(displayLines, chain[index - 1]!, point),
    )
  }
  if (family !== 'angular' || displayLines.length === 0) return false
  const { centre, firstArrow, secondArrow } = POINT_NAMES
  const chord = annotationDistance(
    annotationPointMember(points, firstArrow),
    annotationPointMember(points, secondArrow),
  )
  if (!textPoint || !annotationPointMember(points, centre)) return false
  const nearest = Math.min(...displayLines.map((line) => distanceToLine(textPoint, line)))
  return nearest > Math.max(4 * scaledTextHeight(style), 0.25 * chord, 1)
}

function distanceToLine(point: PointTuple, { from, to }: AnnotationLine): number {
  const way = annotationVector(from, to)
  const share = annotationDot(annotationVector(from, point), way) / annotationDot(way, way)
  const held = Math.min(1, Math.max(0, share))
  return annotationDistance(point, from.map((value, axis) => value + held * way[axis]!) as PointTuple)
}
