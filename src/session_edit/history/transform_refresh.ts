/*
 * Brings display, index, bounds and selection details up to date after objects moved, and can put
 * the selected objects back to where they stood before their first transform of the session. That
 * way back reads sessionTransformOrigins, which maps each object to the snapshot holding its first
 * place. A reset is recorded as a transform edit itself, so it can be undone.
 */
import type { Object3D } from 'three'
import type { App, Module } from '../app.ts'
import {
  captureTransformSnapshot,
  isMovedSince,
  restoreTransformSnapshot,
} from '../core/transform_snapshot.ts'
import type { SessionEditParts } from '../parts.ts'
import type { TransformSnapshot } from '../records.ts'
import type { SelectionQueries } from '../selection_queries.ts'

/** What follows every transform of the session, and the way back to where the objects were at first. */
export function createTransformRefresh(
  { session, display, shell, opened, navigation, selection, markupTools, edit, notices }: App,
  { transformTargets }: SelectionQueries,
) {
  const refreshAfterTransform: SessionEditParts['refreshAfterTransform'] = (
    roots,
    { selectsNext = false } = {},
  ) => {
    // The handle of the section plane is not part of the model, so neither index nor bounds change
    // when it moves.
    if (roots.includes(session.display.sectionPlaneHandle)) {
      display.scheduleSectionRefresh()
      return
    }
    display.modelChanged()
    opened.refreshIndexedPlaces(roots)
    display.updateSceneBounds()
    notices.tell('objectsMoved', roots)
    if (session.display.sectionPlaneState.enabled) display.scheduleSectionRefresh({ moved: roots })
    display.scheduleAnnotationLodUpdate(true)
    markupTools.scheduleMarkupRedraw()
    // A caller that selects right afterwards passes selectsNext, which spares working out the
    // details of a selection about to be replaced.
    if (!selectsNext) opened.withPassCache(refreshSelected)
  }

  function refreshSelected() {
    display.setWorkingBounds(selection.primarySelectionBounds())
    navigation.updateCameraClipRange()
    selection.renderSelectionDetails()
  }

  /** Snapshots from before the first transform of the session, and which of their objects stand elsewhere now. */
  function originsOf(roots: readonly Object3D[]) {
    // Objects moved together share one snapshot, so the set keeps each snapshot once.
    const { sessionTransformOrigins: origins } = session.edit
    const wanted = new Set(roots)
    const snapshots = new Set<TransformSnapshot>()
    for (const root of roots) if (origins.has(root)) snapshots.add(origins.get(root)!)
    return [...snapshots].map((snapshot) => ({
      snapshot,
      // The index is the object's position in snapshot.roots. Say A and B move first, then B and
      // C: the second snapshot holds B as well, but is the origin of C only, so B is judged by the
      // first alone.
      isMoved: (root: Object3D, index: number) =>
        wanted.has(root) && origins.get(root) === snapshot && isMovedSince(snapshot, index),
    }))
  }

  const hasSessionTransforms = (roots: readonly Object3D[]) =>
    originsOf(roots).some(({ snapshot, isMoved }) => snapshot.roots.some(isMoved))

  function resetSessionAdjustments() {
    const origins = originsOf(transformTargets().roots)
    const roots = origins.flatMap(({ snapshot, isMoved }) => snapshot.roots.filter(isMoved))
    if (roots.length === 0) {
      shell.showToast('当前选择还没有本次会话调整可还原')
      return
    }
    // Taken before anything is restored, as this becomes the state that undo returns to.
    const before = captureTransformSnapshot(roots)
    // An object under another parent than in its snapshot stops the whole reset. The check comes
    // before the first restore, so no part of the selection is moved back alone.
    const isReparented = ({ snapshot: { roots, parents }, isMoved }: (typeof origins)[number]) =>
      roots.some((root, index) => root.parent !== parents[index] && isMoved(root, index))
    if (!before.ok || origins.some(isReparented)) {
      shell.showToast('物件层级已经变化，暂时无法安全还原')
      return
    }
    for (const { snapshot, isMoved } of origins) restoreTransformSnapshot(snapshot, isMoved)
    opened.withPassCache(() => {
      refreshAfterTransform(roots)
      // recordTransformEdit compares this snapshot with the places of now, so it has to come after
      // the restore. The origins stay in the map, and a later move can be reset to the same first
      // places.
      edit.recordTransformEdit(`还原 ${roots.length} 个物件调整`, before)
      edit.attachTransformGizmo()
    })
    shell.vibrate(20)
    shell.showToast(`已还原 ${roots.length} 个物件在本次会话中的调整`)
  }

  return {
    refreshAfterTransform,
    hasSessionTransforms,
    resetSessionAdjustments,
  } satisfies Module
}
