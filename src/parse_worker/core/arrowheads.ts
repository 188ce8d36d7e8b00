import type {
  AnnotationLine,
  AnnotationPlane,
  AnnotationStyleRecord,
  PointTuple,
} from '../../base/model/decoded_objects.ts'
import {
  annotationCross,
  annotationNormalize,
  annotationOffsetPoint,
  annotationVector,
} from './annotation_points.ts'
import { appendAnnotationSegment } from './display_lines.ts'

/**
 * Arrowheads as strokes. Their points are given in arrow lengths: first from the tip towards the point that the arrow
 * looks at, then to the side.
 */
type Stroke = [from: [along: number, aside: number], to: [along: number, aside: number]]

/** The codes that dimension styles have for arrowheads. */
const NO_ARROWHEAD = 0
const SOLID_TRIANGLE = 2

const ARROWHEADS: Record<number, Stroke[]> = {
  [NO_ARROWHEAD]: [],
  [SOLID_TRIANGLE]: triangle(1),
  3: outline(
    Array.from({ length: 8 }, (_, corner) => {
      const angle = (corner * Math.PI) / 4
      return [0.38 * Math.cos(angle), 0.38 * Math.sin(angle)]
    }),
  ),
  4: [
    [
      [-0.55, -0.55],
      [0.55, 0.55],
    ],
  ],
  5: triangle(0.72),
  6: triangle(1).slice(0, 2),
  7: outline([
    [-0.42, 0.42],
    [-0.42, -0.42],
    [0.42, -0.42],
    [0.42, 0.42],
  ]),
  8: triangle(1.3),
  9: triangle(1.65),
}

/** Its base is the last stroke. */
function triangle(length: number): Stroke[] {
  const left: Stroke[0] = [length, 0.38 * length]
  const right: Stroke[0] = [length, -0.38 * length]
  return [
    [[0, 0], left],
    [[0, 0], right],
    [left, right],
  ]
}

function outline(corners: Stroke[0][]): Stroke[] {
  return corners.map((corner, index) => [corner, corners[(index + 1) % corners.length]!])
}

/** Length of an arrowhead on a line that is `span` long, in model units. */
export function annotationArrowLength(
  style: AnnotationStyleRecord | null,
  isLeader: boolean,
  span: number,
): number {
  const authored = isLeader ? style?.leaderArrowLength : style?.arrowLength
  const length = [authored, 0.7 * (style?.textHeight ?? 0), Math.max(0.04 * span, 1)].find(
    (candidate) => candidate !== undefined && candidate > 1e-9,
  )!
  const scaled = length * (style?.dimensionScale ?? 1)
  return Math.max(1e-6, span > 1e-9 ? Math.min(scaled, 0.42 * span) : scaled)
}

/** Draws an arrowhead at `tip`; gives the number of its strokes. */
export function appendAnnotationArrow(
  lines: AnnotationLine[],
  tip: PointTuple,
  towards: PointTuple,
  plane: AnnotationPlane | null,
  length: number,
  type = SOLID_TRIANGLE,
): number {
  const direction = annotationNormalize(annotationVector(tip, towards))
  if (!direction) return 0
  const normal = annotationNormalize(plane?.zAxis ?? null) ?? [0, 0, 1]
  const anyAxis: PointTuple = Math.abs(direction[2]) < 0.9 ? [0, 0, 1] : [0, 1, 0]
  const side =
    annotationNormalize(annotationCross(normal, direction)) ??
    annotationNormalize(annotationCross(anyAxis, direction))!
  const place = ([along, aside]: Stroke[0]) =>
    annotationOffsetPoint(tip, direction, along * length, side, aside * length)
  const strokes = ARROWHEADS[type] ?? ARROWHEADS[SOLID_TRIANGLE]!
  return strokes.filter(([from, to]) => appendAnnotationSegment(lines, place(from), place(to))).length
}
