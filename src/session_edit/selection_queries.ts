import type { Object3D } from 'three'
import type { App } from '../app.ts'
import type { SelectionItem } from '../selection/records.ts'
import type { GroupRegistry } from './core/group_registry.ts'
import type { TransformTargets } from './records.ts'

/** What the edit commands ask about the selection. */
export function createSelectionQueries({ session, loading, selection }: App, groups: GroupRegistry) {
  function isLockedForEdit(object: Object3D): boolean {
    return (
      loading.isEffectivelyLocked(object) ||
      loading.collectDrawableObjects(object).some(loading.isEffectivelyLocked)
    )
  }

  const canGroup = (object: Object3D) => object !== session.loading.currentModel && !isLockedForEdit(object)

  function selectionHasLocked(items: readonly SelectionItem[] = selection.currentSelectionItems()): boolean {
    const parts = new Set(items.flatMap(({ roots, members }) => [...roots, ...members]))
    return [...parts].some(isLockedForEdit)
  }

  function transformableRoots(): Object3D[] {
    const items = selection.currentSelectionItems()
    if (selectionHasLocked(items)) return []
    const { currentModel } = session.loading
    return groups.outermostMutableRoots(
      items.flatMap(({ roots }) => roots),
      {
        stopAt: currentModel,
        canTransform: (object) => object !== currentModel && object !== session.edit.gizmoPivot,
      },
    )
  }

  function transformTargets(): TransformTargets {
    const { sectionPlanePlaced, sectionPlaneSelected, sectionPlaneState, sectionPlaneHandle } =
      session.display
    if (sectionPlanePlaced && sectionPlaneSelected && sectionPlaneState.viewportEnabled) {
      return { ok: true, roots: [sectionPlaneHandle], sectionPlane: true }
    }
    const roots = transformableRoots()
    return roots.length > 0
      ? { ok: true, roots, sectionPlane: false }
      : { ok: false, reason: 'empty-selection', roots }
  }

  return { canGroup, selectionHasLocked, transformableRoots, transformTargets }
}

export type SelectionQueries = ReturnType<typeof createSelectionQueries>
