import type { Object3D } from 'three'
import type { SelectionItem } from '../../base/model/selection_item.ts'
import type { App } from '../app.ts'
import { type AttributeChange, putAttributes } from '../core/attribute_records.ts'
import type { LabelColors } from '../labels/label_colors.ts'
import type { StepOutcome } from '../records.ts'
import type { SelectionQueries } from '../selection_queries.ts'
import type { StructureRefresh } from '../structure/structure_refresh.ts'

/** What edits of names, layers and colours share: writing the records, and showing what came of it. */
export function createAttributeEdits(
  { opened, edit }: App,
  { partsOf, withParts, shownInsteadOf }: SelectionQueries,
  structure: StructureRefresh,
  { followColor }: LabelColors,
) {
  /** Gives an object another record, and with it the parts of one that came apart since. */
  function writeAttributes({ object, before, after }: AttributeChange): boolean {
    const write = (shown: Object3D) => {
      putAttributes(shown, after)
      followColor(shown, before?.drawColor, after?.drawColor)
    }
    write(object)
    partsOf(object).forEach(write)
    return true
  }

  /** Runs a step that changes these objects, and shows what came of it. */
  function changeAndRefresh(
    objects: () => readonly Object3D[],
    change: () => StepOutcome,
    selectChanged: () => void,
    extent?: { readonly onlyColors: boolean },
  ): StepOutcome {
    const changed = () => withParts(objects())
    structure.beginStructureEdit(changed())
    const outcome = change()
    structure.registerStructureEdit(changed(), extent)
    if (outcome === true) selectChanged()
    return outcome
  }

  function selectUnlocked(roots: readonly Object3D[], selectionItems: readonly SelectionItem[]) {
    const unlocked = shownInsteadOf(roots).filter((root) => !opened.isEffectivelyLocked(root))
    edit.reselectObjects(unlocked, 'mixed', { preserveView: true, selectionItems })
  }

  return { writeAttributes, changeAndRefresh, selectUnlocked }
}

export type AttributeEdits = ReturnType<typeof createAttributeEdits>
