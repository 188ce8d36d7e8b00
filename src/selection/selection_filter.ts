import type { Object3D } from 'three'
import type { App } from '../app.ts'
import { selectionCategoryOf, testSelectionFilter } from './core/categories.ts'
import type { SelectionFilterVerdict } from './records.ts'

export function createSelectionFilter({ session, loading }: App) {
  /** Judges the thing that a tap would select: the whole block, the whole annotation. */
  function evaluateSelectionFilter(object: Object3D): SelectionFilterVerdict {
    const filter = session.selection.selectionFilter
    if (!filter.enabled) return testSelectionFilter(null, filter)
    const instance = loading.instanceRootOf(object)
    const isAnnotation = loading.isAnnotationObject(object)
    const root = instance ?? (isAnnotation ? loading.annotationOwnerOf(object) : object)
    const { annotation } = root.userData
    const type = loading.objectTypeOf(root)
    const category = selectionCategoryOf({
      isInstance: instance !== null,
      type,
      annotationKind: annotation?.kind ?? type,
      hasDisplayLines: annotation?.displayLines?.length > 0,
      faceCount: loading.findBrepFaceCount(root),
    })
    return testSelectionFilter(category, filter)
  }

  return { evaluateSelectionFilter }
}
