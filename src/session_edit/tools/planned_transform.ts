import { Matrix4, type Object3D } from 'three'
import type { App } from '../app.ts'
import { applyPivotDelta, captureTransformSnapshot } from '../core/transform_snapshot.ts'
import type { PlannedTransform } from '../records.ts'

/** What the tools share that move the selection once they have their points. */
export function createPlannedTransforms({ shell, selection, field, edit }: App) {
  /** None when one of the objects cannot be moved. */
  function planTransform(roots: readonly Object3D[]): PlannedTransform | null {
    const before = captureTransformSnapshot(roots)
    return before.ok ? { before, selectionItems: selection.currentSelectionItems() } : null
  }

  /** Moves all of the objects, as one undo entry, or none. */
  function carryOut({ before, selectionItems }: PlannedTransform, matrix: Matrix4, label: string): boolean {
    if (!applyPivotDelta(before, new Matrix4(), matrix).ok) return false
    edit.refreshAfterTransform(before.roots)
    edit.reselectObjects(before.roots, 'mixed', { preserveView: true, selectionItems })
    edit.recordTransformEdit(label, before, 'mixed', { selectionItems })
    leaveTool()
    return true
  }

  /** Leaving the mode drops the tool's session. */
  function leaveTool() {
    selection.dropSnapPreview()
    shell.setToolMode('select')
    field.redrawMarkupLayer()
  }

  return { planTransform, carryOut, leaveTool }
}

export type PlannedTransforms = ReturnType<typeof createPlannedTransforms>
