import type { Object3D } from 'three'
import { dataOf } from '../../base/model/object_data.ts'
import type { SelectionItem } from '../../base/model/selection_item.ts'
import type { App } from '../app.ts'
import type { AttributeRecord } from '../core/attribute_records.ts'
import { copyForSession, type SessionCopy } from '../core/session_copy.ts'
import type { LabelColors } from '../labels/label_colors.ts'
import type { AttributeEdits } from '../properties/attribute_edits.ts'
import type { HistoryEntry } from '../records.ts'
import type { SelectionQueries } from '../selection_queries.ts'
import type { EditSteps } from './edit_steps.ts'

interface CopyOptions {
  /** The record that an object's copy takes; its own when not given. */
  readonly attributesOf?: (object: Object3D) => AttributeRecord
  /** Moves the new copies, which stand in the model already; throws when they cannot stand where they should. */
  readonly place?: (copies: readonly Object3D[]) => void
}

/** Copies of model objects for this session: they come and go with undo and redo, always the same ones. */
export function createSessionCopies(
  { opened, display, selection }: App,
  { changeAndRefresh, selectUnlocked }: AttributeEdits,
  { followColor }: LabelColors,
  { isInModel, changePresence }: EditSteps,
  { withStandIns }: SelectionQueries,
) {
  /** Makes copies without putting them into the scene. */
  function copyObjects(
    roots: readonly Object3D[],
    attributesOf?: (object: Object3D) => AttributeRecord,
  ): SessionCopy[] {
    const labels: (readonly [original: Object3D, copied: Object3D])[] = []
    const copies = copyForSession(roots, {
      attributesOf,
      onCopied(original, copied) {
        opened.passOnObjectFlags(original, copied)
        if (dataOf(copied).tavikLabelRecipe) labels.push([original, copied])
      },
    })
    for (const [original, copied] of labels)
      followColor(copied, dataOf(original).attributes?.drawColor, dataOf(copied).attributes?.drawColor)
    return copies
  }

  function attachCopies(copies: readonly SessionCopy[]) {
    for (const { parent, copy } of copies) {
      if (!isInModel(parent)) continue
      const coming = withStandIns([copy])
      coming.forEach(opened.returnObjectFlags)
      parent.add(...coming)
      opened.unmarkSessionRemoved(coming)
    }
  }

  function detachCopies(copies: readonly SessionCopy[]) {
    const leaving = withStandIns(copies.map(({ copy }) => copy))
    takeOut(leaving)
    // What was measured and written on them goes, too.
    opened.markSessionRemoved(leaving)
    for (const object of leaving) {
      object.traverse(display.disposeSessionObjectMaterials)
      opened.keepObjectFlags(object)
    }
  }

  /** What was selected as one is one again. */
  function groupLike(items: readonly SelectionItem[], copies: readonly SessionCopy[]) {
    const copyOf = new Map(copies.map(({ source, copy }) => [source, copy]))
    for (const { roots } of items) {
      if (roots.length === 1) continue
      const group = { roots: roots.flatMap((root) => copyOf.get(root) ?? []) }
      opened.groups.createTemporaryGroup([group])
    }
  }

  /** The copies are selected after they came, and the originals after they went. */
  function copySteps(
    roots: readonly Object3D[],
    { attributesOf, place }: CopyOptions = {},
  ): Omit<HistoryEntry, 'label'> {
    const items = selection.currentSelectionItems()
    // Made once: undo and redo take the same copies away and back.
    let copies: readonly SessionCopy[] = []
    const copiedRoots = () => copies.map(({ copy }) => copy)
    const attach = () => {
      const isFirst = copies.length === 0
      if (isFirst) {
        copies = copyObjects(roots, attributesOf)
        groupLike(items, copies)
      }
      const change = () => attachCopies(copies)
      const isDone = changePresence(copiedRoots(), change)
      if (isFirst) place?.(copiedRoots())
      return isDone
    }
    const detach = () => changePresence(copiedRoots(), () => detachCopies(copies))
    return {
      redo: () => changeAndRefresh(copiedRoots, attach, () => selectUnlocked(copiedRoots(), [])),
      undo: () => changeAndRefresh(copiedRoots, detach, () => selectUnlocked(roots, items)),
    }
  }

  return { copySteps }
}

/** The library would look for each of them among all children of its parent. */
function takeOut(objects: readonly Object3D[]) {
  const leaving = new Set(objects)
  for (const parent of new Set(objects.map((object) => object.parent))) {
    if (parent) parent.children = parent.children.filter((child) => !leaving.has(child))
  }
  for (const object of objects) object.parent = null
}

export type SessionCopies = ReturnType<typeof createSessionCopies>
