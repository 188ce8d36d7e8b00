import { Matrix4 } from 'three'
import type { SelectionItem } from '../../base/model/selection_item.ts'
import type { App } from '../app.ts'
import { applyPivotDelta, captureTransformSnapshot } from '../core/transform_snapshot.ts'
import type { TransformSnapshot } from '../records.ts'

/** The objects that a tool is going to move when it has its points, as they were when it started. */
export interface PlannedTransform {
  readonly before: TransformSnapshot
  readonly selectionItems: readonly SelectionItem[]
}

/** What the tools share that move the selection once they have their points. */
export function createPlannedTransforms({ session, shell, selection, edit }: App) {
  /** What the tool is going to move. Null when it can't, which the user is told; `unsafe`: for objects that can't be moved. */
  function planSelection(word: string, unsafe: string): PlannedTransform | null {
    shell.closeFloatingMenus()
    const roots = session.opened.currentModel ? selection.transformableRoots() : []
    const before = captureTransformSnapshot(roots)
    if (before.ok) return { before, selectionItems: selection.currentSelectionItems() }
    shell.showToast(roots.length === 0 ? `请先选择需要${word}的未锁定物件` : unsafe)
    return null
  }

  /** Ends the tool. Moves all of the objects, as one undo entry, or none; then false. */
  function carryOut({ before, selectionItems }: PlannedTransform, matrix: Matrix4, label: string): boolean {
    const isMoved = applyPivotDelta(before, new Matrix4(), matrix).ok
    if (isMoved) {
      edit.refreshAfterTransform(before.roots, { selectsNext: true })
      edit.reselectObjects(before.roots, 'mixed', { preserveView: true, selectionItems })
      edit.recordTransformEdit(label, before, 'mixed', { selectionItems })
    }
    shell.setToolMode('select')
    return isMoved
  }

  return { planSelection, carryOut }
}

export type PlannedTransforms = ReturnType<typeof createPlannedTransforms>
