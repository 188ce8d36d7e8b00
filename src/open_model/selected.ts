import type { Object3D } from 'three'
import type { FieldComponentRecord } from '../base/model/component_record.ts'
import type { SelectionItem } from '../base/model/selection_item.ts'
import type { App, Module } from './app.ts'

/** What is selected, with all that is said of it. */
export interface NewSelection {
  readonly items: readonly SelectionItem[]
  /** Those of several items or of a group. */
  readonly roots?: readonly Object3D[]
  readonly kind?: string
  readonly displayName?: string
  readonly componentRecord?: FieldComponentRecord | null
}

/** Which objects are selected, and which belong to one component. Both are written as a whole: no part speaks of something else. */
export function createSelected({ session }: App) {
  const state = session.opened

  function select({ items, roots = [], kind = '', displayName = '', componentRecord = null }: NewSelection) {
    const members = new Set<Object3D>()
    for (const item of items) for (const member of item.members) members.add(member)
    state.selectionItems = items
    state.primarySelectedObject = items[0]?.root ?? null
    state.selectedMembers = members
    state.selectionRoots = roots
    state.selectionKind = kind
    describeSelection({ displayName, componentRecord })
  }

  function describeSelection({
    items = state.selectionItems,
    displayName,
    componentRecord,
  }: Pick<NewSelection, 'displayName' | 'componentRecord'> & Partial<Pick<NewSelection, 'items'>>) {
    state.selectionItems = items
    if (displayName !== undefined) state.selectionDisplayName = displayName
    if (componentRecord !== undefined) state.selectedComponentRecord = componentRecord
  }

  function noteComponents(
    byObject: WeakMap<Object3D, FieldComponentRecord>,
    byLabel: WeakMap<Object3D, FieldComponentRecord>,
  ) {
    state.fieldRecordByObject = byObject
    state.componentByLabel = byLabel
  }

  return {
    select,
    describeSelection,
    noteComponents,
    forgetComponents: () => noteComponents(new WeakMap(), new WeakMap()),
  } satisfies Module
}
