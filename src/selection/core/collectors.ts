import type { Object3D } from 'three'
import type { SelectionItem } from '../../base/model/selection_item.ts'
import { type SelectionCategory, selectionCategories } from './categories.ts'

/** Gather what a selection command takes from a list of objects, and count what it leaves out because it is locked. */

export interface SelectableReaders {
  readonly isVisible: (object: Object3D) => boolean
  readonly itemOf: (object: Object3D) => SelectionItem | null
  readonly isLocked: (object: Object3D) => boolean
  readonly isAllowed: (object: Object3D) => boolean
}

/** Every object stands for one item; items that several objects share come once. */
export function collectSelectableItems(
  objects: Iterable<Object3D>,
  { isVisible, itemOf, isLocked, isAllowed }: SelectableReaders,
): { items: SelectionItem[]; skippedLocked: number } {
  const items = new Map<unknown, SelectionItem>()
  /** What belongs to an item that was found: a group is resolved once, not for each of its members. */
  const known = new Set<Object3D>()
  let skippedLocked = 0
  for (const object of objects) {
    if (!isVisible(object)) continue
    if (isLocked(object)) skippedLocked++
    else if (!known.has(object) && isAllowed(object)) {
      const item = itemOf(object)
      if (!item) continue
      if (item.roots.some(isLocked)) skippedLocked++
      else items.set(item.key, item)
      for (const member of item.members) known.add(member)
    }
  }
  return { items: [...items.values()], skippedLocked }
}

export interface CategoryReaders {
  readonly categoryOf: (object: Object3D) => SelectionCategory | null
  readonly rootOf: (object: Object3D) => Object3D
  readonly isVisible: (object: Object3D) => boolean
  readonly isLocked: (object: Object3D) => boolean
  readonly isClosedCurve: (root: Object3D) => boolean
}

/** The outermost objects of a category. One with several parts is visible when any part is, and locked when any is. */
export function collectCategoryRoots(
  objects: Iterable<Object3D>,
  category: string,
  { categoryOf, rootOf, isVisible, isLocked, isClosedCurve }: CategoryReaders,
): { roots: Object3D[]; skippedLocked: number } {
  if (!selectionCategories.some((known) => known === category)) {
    throw new RangeError(`Unsupported selection category: ${category}`)
  }
  const wantsClosed = category === 'closed-curve'
  const isKindOfCurve = wantsClosed || category === 'open-curve'
  const states = new Map<Object3D, { visible: boolean; locked: boolean }>()
  for (const object of objects) {
    if (categoryOf(object) !== (isKindOfCurve ? 'curve' : category)) continue
    const root = rootOf(object)
    if (isKindOfCurve && isClosedCurve(root) !== wantsClosed) continue
    const state = states.get(root) ?? { visible: false, locked: false }
    state.visible ||= isVisible(object)
    state.locked ||= isLocked(object) || isLocked(root)
    states.set(root, state)
  }
  const entries = [...states]
  return {
    roots: entries.filter(([, { visible, locked }]) => visible && !locked).map(([root]) => root),
    skippedLocked: entries.filter(([, { locked }]) => locked).length,
  }
}
