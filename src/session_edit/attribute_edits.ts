import type { Object3D } from 'three'
import type { App } from '../app.ts'
import type { SelectionItem } from '../selection/records.ts'
import { type AttributeChange, isExpected, putAttributes } from './core/attribute_records.ts'
import type { LabelColors } from './label_colors.ts'
import type { SelectionQueries } from './selection_queries.ts'
import type { StructureRefresh } from './structure_refresh.ts'

/** What edits of names, layers and colours share: writing the records, and showing what came of it. */
export function createAttributeEdits(
  { session, loading, display, selection, edit }: App,
  { partsOf, shownInsteadOf }: SelectionQueries,
  structure: StructureRefresh,
  { followColor }: LabelColors,
) {
  function canWrite(change: AttributeChange): boolean {
    return (
      isExpected(change) &&
      selection.isAttachedToModel(change.object) &&
      !session.edit.deletedLayerIndices.has(change.after?.layerIndex ?? -1)
    )
  }

  /** The parts of an object that came apart since follow it. */
  function writeAttributes({ object, before, after }: AttributeChange) {
    for (const shown of [object, ...partsOf(object)]) {
      if (!isExpected({ object: shown, before, after })) continue
      putAttributes(shown, after)
      followColor(shown, before?.drawColor, after?.drawColor)
    }
  }

  /** False when the change could not be shown and was taken back. */
  function changeAndRefresh(change: () => void, takeBack: () => void, refresh: () => void): boolean {
    structure.beginStructureEdit()
    try {
      change()
      refresh()
      return true
    } catch (error) {
      console.error('[Tavik session edit] refresh failed', error)
      takeBack()
      structure.rebuildAfterStructureEdit()
      return false
    }
  }

  /** What can still be seen of the objects is selected afterwards. */
  function refreshAfterAttributeEdit(
    roots: readonly Object3D[],
    selectionItems: readonly SelectionItem[],
    { keepLocked = false } = {},
  ) {
    structure.rebuildAfterStructureEdit()
    loading.renderLayerPanel()
    const selectable = shownInsteadOf(roots).filter(
      (root) => isSeen(root) && (keepLocked || !loading.isEffectivelyLocked(root)),
    )
    edit.reselectObjects(selectable, 'mixed', { preserveView: true, selectionItems })
    display.requestRedraw({ markup: true, fullFrame: true })
  }

  function isSeen(root: Object3D): boolean {
    return (
      selection.isAttachedToModel(root) && loading.collectDrawableObjects(root).some(loading.isVisibleInModel)
    )
  }

  return { canWrite, writeAttributes, changeAndRefresh, refreshAfterAttributeEdit }
}

export type AttributeEdits = ReturnType<typeof createAttributeEdits>
