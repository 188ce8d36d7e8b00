/*
 * Turns an annotation of the core into the plain record that the page gets. The style and points
 * are read first, then everything but the lines is described, and `drawAnnotation` adds the lines
 * to a copy. With a dimension scale other than 1 the lines are drawn twice, at that scale and at
 * 1. The style belongs to this code and is released even when reading fails; the annotation stays
 * with the caller.
 */
import type { AnnotationRecord, PointTuple } from '../../base/model/decoded_objects.ts'
import {
  annotationDistance,
  annotationNormalize,
  annotationPlane,
  annotationPoint,
  annotationPointMember,
  annotationVector,
  dimensionChain,
  dimensionFamily,
  POINT_NAMES,
  SAME_POINT,
} from '../core/annotation_points.ts'
import { resolvedAnnotationText } from '../core/measured_text.ts'
import { coreClassName, enumName, release, withCleanUp } from '../reading/core_adapter.ts'
import type { CoreAnnotation, CoreDocument, ReadingCore } from '../reading/core_types.ts'
import { type AnnotationSource, drawAnnotation } from './annotation_lines.ts'
import { annotationStyle, annotationStyleRecord, attempt, displayedLengthFactor } from './style.ts'

const TEXT_POINT_NAMES = {
  linear: POINT_NAMES.text,
  angular: POINT_NAMES.text,
  radial: POINT_NAMES.radiusText,
  ordinate: POINT_NAMES.ordinateText,
}

/** The caller deletes the annotation. */
export function extractAnnotationData(
  annotation: CoreAnnotation,
  { core, document }: { core: ReadingCore; document: CoreDocument },
): AnnotationRecord {
  const style = annotationStyle(annotation, core, document)
  return withCleanUp(
    () => {
      // A list means the corners of a leader, an object the named points of a dimension. A member
      // that is missing or can't be read becomes null, and the annotation is still described.
      const points = attempt(() => annotation.points, undefined) ?? null
      const source: AnnotationSource = Array.isArray(points)
        ? { annotation, style, core, points: null, corners: points.map(annotationPoint).filter(isPoint) }
        : { annotation, style, core, points, corners: [] }
      const record = describeAnnotation(source, document)
      // This has to come before the last `drawAnnotation`: that returns a copy of the record, so
      // `unscaledDisplayLines` must be on it by then. The scale is changed on copies, which leaves
      // the record itself at its own scale.
      if (record.style && record.style.dimensionScale !== 1) {
        const unscaled = { ...record, style: { ...record.style, dimensionScale: 1 } }
        record.unscaledDisplayLines = drawAnnotation(unscaled, source).displayLines
      }
      return drawAnnotation(record, source)
    },
    () => release(style),
  )
}

const isPoint = (point: PointTuple | null) => point !== null

/** Everything but the lines. */
function describeAnnotation(
  { annotation, style, points, corners }: AnnotationSource,
  document: CoreDocument,
): AnnotationRecord {
  const kind = coreClassName(annotation)
  const family = dimensionFamily(kind)
  const { annotationType: type, angle, radius } = annotation
  const annotationType = type ? enumName(type) : ''
  const plane = annotationPlane(annotation.plane)
  const { plainText, plainTextWithFields } = annotation
  const named = annotationPointMember(points, TEXT_POINT_NAMES[family ?? 'linear'])
  // A dimension has a named text point, a leader ends at its last corner, and a plain text falls
  // back to the origin of its plane.
  const textPoint = named ?? corners.at(-1) ?? plane?.origin ?? null
  const line = family === 'radial' || family === 'ordinate' ? dimensionChain(family, points) : corners
  return {
    kind,
    annotationType,
    dimensionStyleId: annotation.dimensionStyleId,
    text: resolvedAnnotationText(
      (plainText || plainTextWithFields).trim(),
      { kind, annotationType, plane, points, angle, radius },
      style ? displayedLengthFactor(annotation, style, document) : 1,
    ),
    plainTextWithFields: plainTextWithFields || plainText,
    plane,
    textPoint,
    textDirection: directionAtEnd(line, textPoint),
    displayLines: [],
    style: style && annotationStyleRecord(annotation, style, document),
    diagnostics: {
      skippedUnsafeDisplayLines: 0,
      generatedFallbackAndArrowLines: 0,
      repairedDetachedAnchor: 0,
    },
  }
}

/** Null when the line doesn't lead to the point. */
function directionAtEnd(line: readonly PointTuple[], point: PointTuple | null): PointTuple | null {
  // With a single point `end` is undefined, and with none both are, so there is no direction.
  const [before, end] = line.slice(-2)
  // Written as a negated `<=` so that a distance of NaN gives null too; `>` would let it through.
  if (!before || !end || !(annotationDistance(end, point) <= SAME_POINT)) return null
  return annotationNormalize(annotationVector(before, end))
}
