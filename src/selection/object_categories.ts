import type { Object3D } from 'three'
import type { App } from './app.ts'
import { type SelectionCategory, selectionCategoryOf } from './core/categories.ts'

/** What an object of the model counts as, together with the thing that it is a part of. */
export function createObjectCategories({ opened }: App) {
  /** The whole block, the whole annotation, else the object itself. */
  const categoryRootOf = (object: Object3D): Object3D =>
    opened.componentBlockOf(object) ?? opened.annotationOwnerOf(object)

  function categoryOf(object: Object3D): SelectionCategory | null {
    const root = categoryRootOf(object)
    return selectionCategoryOf(opened.objectTypeOf(root), opened.findBrepFaceCount(root))
  }

  return { categoryRootOf, categoryOf }
}

export type ObjectCategories = ReturnType<typeof createObjectCategories>
