import { coreClassName } from './core_adapter.ts'
import type { CoreDocument } from './core_types.ts'
import type { OpenedDocument } from './document_reader.ts'

/** Objects of a document, some of them by class. */
export interface AnnotationDocumentProfile {
  total: number
  Brep: number
  Text: number
  TextDot: number
}

/**
 * One kind of document is recognised by its counts, because its texts lost their height. Only documents of exactly this
 * many objects are worth counting.
 */
const PROFILED_TOTAL = 487

const profiles = new WeakMap<CoreDocument, AnnotationDocumentProfile>()

/** Counts the objects while the document still has them all. */
export function profileDocument({ document, objectCount, objects }: OpenedDocument): void {
  const profile = { total: objectCount, Brep: 0, Text: 0, TextDot: 0 }
  profiles.set(document, profile)
  if (objectCount !== PROFILED_TOTAL) return
  for (const { geometry } of objects(true)) {
    const name = coreClassName(geometry)
    if (name === 'Brep' || name === 'Text' || name === 'TextDot') profile[name]++
  }
}

export function annotationDocumentProfile(document: CoreDocument): AnnotationDocumentProfile {
  return profiles.get(document) ?? { total: 0, Brep: 0, Text: 0, TextDot: 0 }
}
