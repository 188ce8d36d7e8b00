import type { Object3D } from 'three'
import type { App } from '../app.ts'
import { captureTransformSnapshot, isMoved, restoreTransformSnapshot } from '../core/transform_snapshot.ts'
import type { SelectionQueries } from '../selection_queries.ts'

/** What follows every transform of the session, and the way back to where the objects were at first. */
export function createTransformRefresh(
  { session, shell, loading, display, navigation, selection, field, edit }: App,
  { transformTargets }: SelectionQueries,
) {
  function refreshAfterTransform(roots: readonly Object3D[]) {
    if (roots.includes(session.display.sectionPlaneHandle)) {
      display.scheduleSectionRefresh()
      return
    }
    display.modelChanged()
    loading.refreshIndexedPlaces(roots)
    shell.withPassCache(refreshScene)
  }

  function refreshScene() {
    navigation.updateSceneBounds()
    const { enabled, capEnabled, edgeEnabled } = session.display.sectionPlaneState
    if (enabled && (capEnabled || edgeEnabled)) display.scheduleSectionCapRebuild()
    navigation.setWorkingBounds(selection.primarySelectionBounds())
    shell.runClipRangePass()
    loading.scheduleAnnotationLodUpdate(true)
    selection.renderSelectionDetails()
    field.scheduleMarkupRedraw()
  }

  /** Those that stand elsewhere than before the first transform of the session, and where that was. */
  function originsOfMoved(roots: readonly Object3D[]) {
    return roots.flatMap((root) => {
      const origin = session.edit.sessionTransformOrigins.get(root)
      if (root.matrixAutoUpdate) root.updateMatrix()
      return origin && isMoved(root, origin.localMatrix, root.matrix) ? [origin] : []
    })
  }

  function resetSessionAdjustments() {
    const entries = originsOfMoved(transformTargets().roots)
    if (entries.length === 0) {
      shell.showToast('当前选择还没有本次会话调整可还原')
      return
    }
    const roots = entries.map(({ object }) => object)
    const before = captureTransformSnapshot(roots)
    if (!before.ok || entries.some(({ object, parent }) => object.parent !== parent)) {
      shell.showToast('物件层级已经变化，暂时无法安全还原')
      return
    }
    restoreTransformSnapshot({ ok: true, reason: null, roots, entries })
    refreshAfterTransform(roots)
    edit.recordTransformEdit(`还原 ${roots.length} 个物件调整`, before)
    edit.attachTransformGizmo()
    shell.vibrate(20)
    shell.showToast(`已还原 ${roots.length} 个物件在本次会话中的调整`)
  }

  return {
    refreshAfterTransform,
    hasSessionTransforms: (roots: readonly Object3D[]) => originsOfMoved(roots).length > 0,
    resetSessionAdjustments,
  }
}
