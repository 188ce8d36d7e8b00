import type { Object3D } from 'three'
import { outermostObjects } from '../../base/model/outermost_objects.ts'
import type { SessionGroup } from '../../base/model/selection_item.ts'
import type { GroupingOptions, GroupingResolution, ImportedGrouping } from '../records.ts'

/** A selected thing: its outermost objects, and everything that belongs to it. */
export interface GroupEntry {
  readonly roots: readonly Object3D[]
  readonly members?: readonly Object3D[]
}

export type GroupFailure =
  | 'no-selection'
  | 'immutable-object'
  | 'multiple-objects-required'
  | 'already-grouped'
  | 'temporary-group-conflict'

export type GroupCreation =
  { readonly ok: true; readonly group: SessionGroup } | { readonly ok: false; readonly reason: GroupFailure }

export interface GroupRegistry {
  /** The group that the object or an ancestor belongs to. */
  temporaryGroupFor(object: Object3D): SessionGroup | null
  /** Temporary group first, then a grouping of the file that was not dissolved, then the object itself. */
  resolveSelection(object: Object3D, options?: GroupingOptions): GroupingResolution
  isImportedGroupingIgnored(grouping: ImportedGrouping): boolean
  /** The distinct movable roots, without those inside another of them. */
  outermostMutableRoots(
    roots: readonly Object3D[],
    options?: Pick<GroupingOptions, 'stopAt' | 'canTransform'>,
  ): Object3D[]
  /** The user made a group of objects that are still there, or dissolved one. */
  isChanged(isThere: (object: Object3D) => boolean): boolean
  /** Drops every group and every dissolved grouping. */
  reset(): void
  /** `canGroup` refuses objects that must not be grouped; one of them refuses the whole group. */
  createTemporaryGroup(
    entries: readonly GroupEntry[],
    options?: {
      canGroup?: (root: Object3D) => boolean
      id?: string
      stopAt?: Object3D | null
      joinedAs?: SessionGroup['joinedAs']
    },
  ): GroupCreation
  /** False when there is no such group any more. */
  dissolveTemporaryGroup(groupId: string): boolean
  /** Dissolves every group that one of the objects belongs to; the ids of those groups. */
  removeTemporaryGroupsContaining(objects: readonly Object3D[]): string[]
  /** Dissolves a grouping of the file for this session; false when it was dissolved already. */
  ignoreImportedGrouping(grouping: ImportedGrouping): boolean
}

/**
 * Decides what one pick selects. It keeps the groups that the user made and the groupings of the file that the user
 * dissolved, both for this session only; the objects themselves know nothing of it.
 */
export function createGroupRegistry(): GroupRegistry {
  const groups = new Map<string, SessionGroup>()
  let groupOfMember = new WeakMap<Object3D, SessionGroup>()
  /** Each with what was in it. */
  const ignoredGroupings = new Map<unknown, readonly Object3D[]>()
  let nextNumber = 1

  function temporaryGroupFor(object: Object3D): SessionGroup | null {
    if (groups.size === 0) return null
    for (let node: Object3D | null = object; node; node = node.parent) {
      const group = groupOfMember.get(node)
      if (group) return group
    }
    return null
  }

  const createTemporaryGroup: GroupRegistry['createTemporaryGroup'] = (entries, options = {}) => {
    const { canGroup = () => true, id, stopAt, joinedAs } = options
    const given = entries.flatMap((entry) => entry.roots)
    if (given.length === 0) return refused('no-selection')
    if (!given.every(canGroup)) return refused('immutable-object')
    const roots = outermostObjects(given, stopAt)
    if (roots.length < 2) return refused('multiple-objects-required')

    const members = [...new Set([...roots, ...entries.flatMap((entry) => entry.members ?? [])])]
    const known = new Set(members.map(temporaryGroupFor))
    if (known.size === 1 && !known.has(null)) return refused('already-grouped')
    const groupId = id ?? `session-group-${nextNumber}`
    if (known.size > 1 || groups.has(groupId)) return refused('temporary-group-conflict')

    if (id === undefined) nextNumber++
    const group: SessionGroup = {
      id: groupId,
      kind: 'temporary-group',
      sessionOnly: true,
      roots,
      members,
      itemCount: roots.length,
      joinedAs,
    }
    groups.set(groupId, group)
    for (const member of members) groupOfMember.set(member, group)
    return { ok: true, group }
  }

  function dissolveTemporaryGroup(groupId: string): boolean {
    const group = groups.get(groupId)
    if (!group) return false
    groups.delete(groupId)
    for (const member of group.members) groupOfMember.delete(member)
    return true
  }

  function removeTemporaryGroupsContaining(objects: readonly Object3D[]): string[] {
    const ids = new Set(objects.flatMap((object) => groupOfMember.get(object)?.id ?? []))
    return [...ids].filter(dissolveTemporaryGroup)
  }

  function resolveSelection(object: Object3D, options: GroupingOptions = {}): GroupingResolution {
    const group = temporaryGroupFor(object)
    if (group) {
      const { id, kind, roots, members } = group
      return { kind, key: id, roots, members, group }
    }
    const grouping = options.importedGroupingOf?.(object)
    if (grouping && !isImportedGroupingIgnored(grouping)) return importedResolution(grouping, options.stopAt)

    const root = options.leafRootOf?.(object) ?? object
    const roots = [root]
    const members = options.membersOf ? withMembers(roots, options.membersOf(root)) : roots
    return { kind: 'object', key: options.keyOf?.(root) ?? root, roots, members }
  }

  function importedResolution(grouping: ImportedGrouping, stopAt?: Object3D | null): GroupingResolution {
    const { owner, kind = 'imported-group' } = grouping
    const roots = outermostObjects(grouping.roots ?? [], stopAt)
    return { kind, key: keyOf(grouping), owner, roots, members: withMembers(roots, grouping.members ?? []) }
  }

  const keyOf = ({ key, owner }: ImportedGrouping) => key ?? owner

  function isImportedGroupingIgnored(grouping: ImportedGrouping): boolean {
    return ignoredGroupings.has(keyOf(grouping))
  }

  function ignoreImportedGrouping(grouping: ImportedGrouping): boolean {
    if (isImportedGroupingIgnored(grouping)) return false
    ignoredGroupings.set(keyOf(grouping), grouping.roots ?? [])
    return true
  }

  function outermostMutableRoots(
    roots: readonly Object3D[],
    { canTransform = () => true, stopAt }: Pick<GroupingOptions, 'canTransform' | 'stopAt'> = {},
  ): Object3D[] {
    return outermostObjects(roots.filter(canTransform), stopAt)
  }

  const isChanged: GroupRegistry['isChanged'] = (isThere) =>
    [...ignoredGroupings.values(), ...[...groups.values()].map(({ roots }) => roots)].some((roots) =>
      roots.some(isThere),
    )

  function reset() {
    groups.clear()
    groupOfMember = new WeakMap()
    ignoredGroupings.clear()
    nextNumber = 1
  }

  return {
    createTemporaryGroup,
    dissolveTemporaryGroup,
    removeTemporaryGroupsContaining,
    temporaryGroupFor,
    resolveSelection,
    isImportedGroupingIgnored,
    ignoreImportedGrouping,
    outermostMutableRoots,
    isChanged,
    reset,
  }
}

const withMembers = (roots: readonly Object3D[], members: readonly Object3D[]) => [
  ...new Set([...roots, ...members]),
]

function refused(reason: GroupFailure): GroupCreation {
  return { ok: false, reason }
}
