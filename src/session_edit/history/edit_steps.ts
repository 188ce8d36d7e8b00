import type { Object3D } from 'three'
import { isEdgeOverlay } from '../../base/model/object_data.ts'
import { isRenderable } from '../../base/model/object_kinds.ts'
import type { App } from '../app.ts'
import type { StepOutcome } from '../records.ts'
import type { SelectionQueries } from '../selection_queries.ts'

/**
 * What every step of the undo history goes by. An object may have left since its edit: the parts of an explosion go for good
 * when they are joined, deleted objects and those on deleted layers may come back. What is gone is passed over; what may come
 * back changes with the others, unseen, so that it comes back as the history says. A step counts as done only when it changed
 * something that is there.
 */
export function createEditSteps({ session, opened, selection }: App, { shownInsteadOf }: SelectionQueries) {
  const isInModel = (object: Object3D) => opened.isDescendantOf(object, session.opened.currentModel)

  /** Something is drawn of the object, or of its parts when it came apart. */
  const isThere = (object: Object3D) => isInModel(object) && isAnyPartThere(object)

  const isAnyPartThere = (object: Object3D): boolean =>
    (isRenderable(object) &&
      !isEdgeOverlay(object) &&
      shownInsteadOf([object]).some(selection.isAttachedToModel)) ||
    object.children.some(isAnyPartThere)

  /** A step that changed these objects changed something that is there. */
  const isAnythingThere = (objects: readonly Object3D[]) => objects.some(isThere)

  /** `write` answers whether it changed the object. */
  function changeEach<Change extends { readonly object: Object3D }>(
    changes: readonly Change[],
    write: (change: Change) => boolean,
  ): StepOutcome {
    const left = changes.filter(({ object }) => isInModel(object))
    if (left.length === 0) return 'gone'
    return isAnythingThere(left.filter(write).map(({ object }) => object))
  }

  /** For a change that lets objects come or go; answers whether any of them did. */
  function changePresence(objects: readonly Object3D[], change: () => void): boolean {
    const former = objects.map(isThere)
    change()
    return objects.some((object, index) => isThere(object) !== former[index])
  }

  return { isInModel, isAnythingThere, changeEach, changePresence }
}

export type EditSteps = ReturnType<typeof createEditSteps>
