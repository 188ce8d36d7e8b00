import {
  annotationPlane,
  annotationPoint,
  annotationPointMember,
  dimensionFamily,
  POINT_NAMES,
} from '../core/annotation_points.ts'
import { resolvedAnnotationText } from '../core/measured_text.ts'
import { coreClassName, enumName, release, withCleanUp } from '../reading/core_adapter.ts'
import type { CoreAnnotation, CoreDocument, ReadingCore } from '../reading/core_types.ts'
import type { AnnotationRecord, PointTuple } from '../records.ts'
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
      const points = attempt(() => annotation.points, undefined) ?? null
      const source: AnnotationSource = Array.isArray(points)
        ? { annotation, style, core, points: null, corners: points.map(annotationPoint).filter(isPoint) }
        : { annotation, style, core, points, corners: [] }
      const record = describeAnnotation(source, document)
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
  { annotation, style, points }: AnnotationSource,
  document: CoreDocument,
): AnnotationRecord {
  const kind = coreClassName(annotation)
  const { annotationType: type, angle, radius } = annotation
  const annotationType = type ? enumName(type) : ''
  const plane = annotationPlane(annotation.plane)
  const { plainText, plainTextWithFields } = annotation
  const textPoint = annotationPointMember(points, TEXT_POINT_NAMES[dimensionFamily(kind) ?? 'linear'])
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
    textPoint: textPoint ?? plane?.origin ?? null,
    displayLines: [],
    style: style && annotationStyleRecord(annotation, style),
    diagnostics: {
      skippedUnsafeDisplayLines: 0,
      generatedFallbackAndArrowLines: 0,
      repairedDetachedAnchor: 0,
    },
  }
}
