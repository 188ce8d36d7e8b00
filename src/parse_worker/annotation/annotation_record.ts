import { coreClassName } from '../reading/core_adapter.ts'
import type { CoreDocument, CoreGeometry } from '../reading/core_types.ts'
import type { AnnotationRecord } from '../records.ts'

/** Without lines and text so far. */
export function extractAnnotationData(geometry: CoreGeometry, _document: CoreDocument): AnnotationRecord {
  return {
    kind: coreClassName(geometry),
    annotationType: '',
    dimensionStyleId: '',
    text: '',
    plainTextWithFields: '',
    plane: null,
    textPoint: null,
    displayLines: [],
    style: null,
    diagnostics: {
      skippedUnsafeDisplayLines: 0,
      generatedFallbackAndArrowLines: 0,
      repairedDetachedAnchor: 0,
    },
  }
}
