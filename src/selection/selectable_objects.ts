import type { Object3D } from 'three'
import type { App } from './app.ts'

/** What the commands may take that gather objects: whatever a tap could select if it were in front. */
export function createSelectableObjects({ loading, display, selection }: App) {
  /** Also of a model that is cut: nobody means what the cut took away. */
  const isSeen = (object: Object3D) => loading.isVisibleInModel(object) && !display.isCutAway(object)

  const isSelectable = (object: Object3D) =>
    isSeen(object) &&
    !loading.isEffectivelyLocked(object) &&
    selection.evaluateSelectionFilter(object).allowed

  return { isSeen, isSelectable }
}

export type SelectableObjects = ReturnType<typeof createSelectableObjects>
