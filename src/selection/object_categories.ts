import type { Object3D } from 'three'
import type { App } from './app.ts'
import { type SelectionCategory, selectionCategoryOf } from './core/categories.ts'

/** What an object of the model counts as, together with the thing that it is a part of. */
export function createObjectCategories({ session, loading }: App) {
  /** The whole block unless the user took it apart, the whole annotation, else the object itself. */
  function categoryRootOf(object: Object3D): Object3D {
    const block = loading.componentBlockOf(object)
    const { sessionGroupRegistry: groups } = session.edit
    if (block && !groups.isImportedGroupingIgnored({ owner: block, key: block.uuid })) return block
    return loading.isAnnotationObject(object) ? loading.annotationOwnerOf(object) : object
  }

  function categoryOf(object: Object3D): SelectionCategory | null {
    const root = categoryRootOf(object)
    return selectionCategoryOf(loading.objectTypeOf(root), loading.findBrepFaceCount(root))
  }

  return { categoryRootOf, categoryOf }
}

export type ObjectCategories = ReturnType<typeof createObjectCategories>
