import type { Object3D } from 'three'
import type { App } from '../app.ts'
import type { StepOutcome } from '../records.ts'
import type { SelectionQueries } from '../selection_queries.ts'

/**
 * What every step of the undo history goes by. An object may have left since its edit: the parts of an explosion go for good
 * when they are joined, deleted objects and those on deleted layers may come back. What is gone is passed over; what may come
 * back changes with the others, unseen, so that it comes back as the history says. A step counts as done only when it changed
 * something that is there.
 */
export function createEditSteps({ session, loading, selection }: App, { shownInsteadOf }: SelectionQueries) {
  const isInModel = (object: Object3D) => loading.isDescendantOf(object, session.loading.currentModel)

  /** Everything that is drawn of the objects, or of their parts when they came apart. */
  const drawnOf = (objects: readonly Object3D[]) =>
    shownInsteadOf(objects.flatMap(loading.collectDrawableObjects))

  /** A step that changed these objects changed something that is there. */
  const isAnythingThere = (objects: readonly Object3D[]) =>
    objects.some((object) => drawnOf([object]).some(selection.isAttachedToModel))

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
    const findThere = () => drawnOf(objects).filter(selection.isAttachedToModel)
    const former = findThere()
    change()
    const there = findThere()
    return there.length !== former.length || there.some((object, index) => object !== former[index])
  }

  return { isInModel, isAnythingThere, changeEach, changePresence }
}

export type EditSteps = ReturnType<typeof createEditSteps>
