import type { Object3D } from 'three'
import type { App } from '../app.ts'
import {
  captureTransformSnapshot,
  isMovedSince,
  placesOf,
  restoreTransformSnapshot,
} from '../core/transform_snapshot.ts'
import type { TransformSnapshot } from '../records.ts'
import type { SelectionQueries } from '../selection_queries.ts'
import type { SessionEditServices } from '../services.ts'

/** What follows every transform of the session, and the way back to where the objects were at first. */
export function createTransformRefresh(
  { session, shell, loading, display, navigation, selection, field, edit }: App,
  { transformTargets }: SelectionQueries,
) {
  const refreshAfterTransform: SessionEditServices['refreshAfterTransform'] = (
    roots,
    { selectsNext = false } = {},
  ) => {
    if (roots.includes(session.display.sectionPlaneHandle)) {
      display.scheduleSectionRefresh()
      return
    }
    display.modelChanged()
    loading.refreshIndexedPlaces(roots)
    navigation.updateSceneBounds()
    const { enabled, capEnabled, edgeEnabled } = session.display.sectionPlaneState
    if (enabled && (capEnabled || edgeEnabled)) display.scheduleSectionCapRebuild()
    loading.scheduleAnnotationLodUpdate(true)
    field.scheduleMarkupRedraw()
    if (!selectsNext) shell.withPassCache(refreshSelected)
  }

  function refreshSelected() {
    navigation.setWorkingBounds(selection.primarySelectionBounds())
    shell.runClipRangePass()
    selection.renderSelectionDetails()
  }

  /** Where those were before the first transform of the session that stand elsewhere now. */
  function originsOfMoved(roots: readonly Object3D[]): TransformSnapshot[] {
    const { sessionTransformOrigins: origins } = session.edit
    const wanted = new Set(roots)
    const snapshots = new Set(roots.flatMap((root) => origins.get(root) ?? []))
    return [...snapshots]
      .map((snapshot) =>
        placesOf(
          snapshot,
          (root, index) =>
            wanted.has(root) && origins.get(root) === snapshot && isMovedSince(snapshot, index),
        ),
      )
      .filter((places) => places.roots.length > 0)
  }

  function resetSessionAdjustments() {
    const origins = originsOfMoved(transformTargets().roots)
    if (origins.length === 0) {
      shell.showToast('当前选择还没有本次会话调整可还原')
      return
    }
    const roots = origins.flatMap((places) => places.roots)
    const before = captureTransformSnapshot(roots)
    const isReparented = ({ roots, parents }: TransformSnapshot) =>
      roots.some(({ parent }, index) => parent !== parents[index])
    if (!before.ok || origins.some(isReparented)) {
      shell.showToast('物件层级已经变化，暂时无法安全还原')
      return
    }
    origins.forEach(restoreTransformSnapshot)
    shell.withPassCache(() => {
      refreshAfterTransform(roots)
      edit.recordTransformEdit(`还原 ${roots.length} 个物件调整`, before)
      edit.attachTransformGizmo()
    })
    shell.vibrate(20)
    shell.showToast(`已还原 ${roots.length} 个物件在本次会话中的调整`)
  }

  return {
    refreshAfterTransform,
    hasSessionTransforms: (roots: readonly Object3D[]) => originsOfMoved(roots).length > 0,
    resetSessionAdjustments,
  }
}
