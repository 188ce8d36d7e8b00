import type { Mesh, Object3D } from 'three'
import type { FieldComponentRecord } from '../base/model/component_record.ts'
import { dataOf, geometryDataOf } from '../base/model/object_data.ts'
import type { GroupingKind, SelectionItem, SurfaceLogicalGroup } from '../base/model/selection_item.ts'
import type { GroupingResolution, ImportedGrouping } from '../open_model/records.ts'
import type { App, Module } from './app.ts'
import { createSelectionItem } from './core/selection_item.ts'

/** Climbs from the object that was hit to the thing that the user means. */
export function createSelectionItems({ session, opened, selection }: App) {
  function resolveSelectionItem(
    hit: Object3D | null | undefined,
    componentRecord: FieldComponentRecord | null = null,
  ): SelectionItem | null {
    const whole = resolveWhole(hit, componentRecord)
    return whole && partWithinReach(whole)
  }

  /** Who selects a group means what is seen and free of it. Where nothing is, all of it is looked for, or unlocked. */
  function partWithinReach(item: SelectionItem): SelectionItem {
    if (item.allRoots.length === 1) return item
    const roots = opened.withPassCache(() => presentOf(item.allRoots).filter(isWithinReach))
    const isSame =
      roots.length === item.roots.length && roots.every((root, index) => root === item.roots[index])
    if (roots.length === 0 || isSame) return item
    const within = new Set(roots)
    const members = drawablesOf(roots)
    const isHitWithin = nearest(item.hitObject, (node) => within.has(node)) !== null
    return {
      ...item,
      roots,
      members,
      hitObject: isHitWithin ? item.hitObject : members[0]!,
    }
  }

  /** A block is one object and stays whole, also where some of it is hidden or locked. */
  const isWithinReach = (root: Object3D) =>
    opened
      .collectDrawableObjects(root)
      .some((part) => opened.isVisibleInModel(part) && !opened.isEffectivelyLocked(part))

  function keepWithinReach() {
    const items = selection.currentSelectionItems()
    const kept = opened.withPassCache(() => items.map(partWithinReach))
    if (kept.every((item, index) => item === items[index])) return
    selection.selectItems(kept, session.opened.selectionKind)
  }

  function resolveWhole(
    hit: Object3D | null | undefined,
    componentRecord: FieldComponentRecord | null = null,
  ): SelectionItem | null {
    if (!hit) return null
    const record = componentRecord ?? session.opened.fieldRecordByObject.get(hit) ?? null
    // The user may have put copies, joined surfaces and parts into a group as well.
    if (opened.groups.temporaryGroupFor(hit)) return groupedItem(hit, record)
    return surfaceGroupItem(hit) ?? explodedPartItem(hit) ?? groupedItem(hit, record)
  }

  /** What the hit stands for within its group: the object or its block, where a tap would select them all. */
  function resolveWithoutGroup(hit: Object3D): SelectionItem | null {
    const whole = resolveWhole(hit)
    if (!whole || whole.roots.length === 1) return whole
    const root = nearest(hit, (node) => whole.roots.includes(node)) ?? hit
    return item(hit, { root, members: opened.collectDrawableObjects(root), groupingKind: 'group-member' })
  }

  /** A stored item as it is now, found through one of its objects: it may have been grouped or taken apart since. */
  function resolveAgain(
    { groupingKind, root, componentRecord }: SelectionItem,
    object: Object3D,
  ): SelectionItem | null {
    if (groupingKind === 'group-member') return resolveWithoutGroup(root)
    // After an edit there may be no index yet. The former record still knows the group, but other layers than the object has.
    const isOfGroup = componentRecord !== null && componentRecord.groupIds.length > 0
    const current = session.opened.fieldRecordByObject.get(object) ?? (isOfGroup ? componentRecord : null)
    return resolveSelectionItem(object, current)
  }

  function item(hit: Object3D, parts: Partial<SelectionItem> & Pick<SelectionItem, 'root'>): SelectionItem {
    const { annotation = opened.isAnnotationObject(parts.root) } = parts
    return createSelectionItem(hit, annotation, parts)
  }

  function surfaceGroupOf(object: Object3D): SurfaceLogicalGroup | null {
    const { logicalGroupFrom } = opened.surfaceGroups
    const root = nearest(object, (node) => logicalGroupFrom(node) !== null)
    return root && logicalGroupFrom(root)
  }

  /** Who groups a part of a group takes it out of that: nothing is in two groups. */
  const isInTemporaryGroup = (object: Object3D) => opened.groups.temporaryGroupFor(object) !== null

  function surfaceGroupItem(hit: Object3D): SelectionItem | null {
    const group = surfaceGroupOf(hit)
    if (!group) return null
    const allRoots = group.roots.filter((root) => !isInTemporaryGroup(root))
    const roots = presentOf(allRoots)
    return itemOfWhole(roots[0]!, hit, null, () =>
      item(hit, {
        key: group.id,
        root: roots[0]!,
        roots,
        allRoots,
        members: drawablesOf(roots),
        annotation: false,
        groupingKind: 'surface-logical-group',
        surfaceLogicalGroup: group,
      }),
    )
  }

  /** What the user put into a group may have been undone or deleted since, and may come back. */
  const presentOf = (objects: readonly Object3D[]) => objects.filter(isAttachedToModel)

  /**
   * While everything is gathered, the members of a block or a group share one item: it is known by the first root, a group of the file
   * by its component.
   */
  function itemOfWhole(
    whole: Object3D | FieldComponentRecord | null,
    hit: Object3D,
    componentRecord: FieldComponentRecord | null,
    make: () => SelectionItem | null,
  ): SelectionItem | null {
    const cache = session.opened.selectAllCache
    if (!whole || cache?.model !== session.opened.currentModel) return make()
    const known = cache?.items.get(whole) as SelectionItem | undefined
    if (known) return { ...known, componentRecord, hitObject: hit }
    const made = make()
    if (made?.root === whole || made?.importedOwner === whole) cache?.items.set(whole, made)
    return made
  }

  /** A face or a segment that an explosion made selectable by itself. */
  function explodedPartItem(hit: Object3D): SelectionItem | null {
    const { tavikBrepExplosionId, tavikCurveExplosionId } = dataOf(hit)
    if (!tavikBrepExplosionId && !tavikCurveExplosionId) return null
    const { geometry } = hit as Partial<Mesh>
    const geometryData = geometry ? geometryDataOf(geometry) : {}
    if (tavikBrepExplosionId && geometryData.tavikSharedBrepFaceGeometry) {
      return item(hit, { root: hit, groupingKind: 'brep-session-face' })
    }
    if (tavikCurveExplosionId && geometryData.tavikSharedCurveSegmentGeometry) {
      return item(hit, { root: hit, groupingKind: 'curve-session-segment' })
    }
    return null
  }

  function groupedItem(hit: Object3D, componentRecord: FieldComponentRecord | null): SelectionItem | null {
    const group = opened.groups.temporaryGroupFor(hit)
    const fileGroup = opened.isAnnotationObject(hit) ? null : componentRecord
    const whole = group?.roots[0] ?? opened.componentBlockOf(hit) ?? fileGroup
    return itemOfWhole(whole, hit, componentRecord, () => resolvedItem(hit, componentRecord))
  }

  function resolvedItem(hit: Object3D, componentRecord: FieldComponentRecord | null): SelectionItem | null {
    const imported = importedGrouping(hit, componentRecord)
    const resolved = resolveGrouping(hit, imported)
    const roots = presentOf(resolved.roots)
    const [root] = roots
    if (!root) return null
    const component = resolved.kind === 'rhino-component' ? (resolved.owner as FieldComponentRecord) : null
    // What holds for a block or a group says nothing of a part that was taken out of it.
    const isPart = resolved.kind === 'object' && imported !== null
    return item(hit, {
      key: resolved.key,
      root,
      roots,
      allRoots: resolved.roots,
      members: drawablesOf(roots),
      componentRecord: isPart ? null : (component ?? componentRecord),
      groupingKind: resolved.kind as GroupingKind,
      sessionGroup: resolved.group ?? null,
      importedOwner: resolved.owner ?? null,
    })
  }

  /** A group of the session, else the first grouping of the file that was not dissolved, else the object itself. */
  function resolveGrouping(hit: Object3D, imported: ImportedGrouping | null): GroupingResolution {
    return opened.groups.resolveSelection(hit, {
      importedGroupingOf: () => imported,
      leafRootOf: (object) => (opened.isAnnotationObject(object) ? opened.annotationOwnerOf(object) : object),
      keyOf: (object) => object.uuid,
      stopAt: session.opened.currentModel,
    })
  }

  function importedGrouping(
    hit: Object3D,
    componentRecord: FieldComponentRecord | null,
  ): ImportedGrouping | null {
    const block = opened.componentBlockOf(hit)
    if (block) return { owner: block, key: block.uuid, kind: 'rhino-instance', roots: [block] }
    const isFileGroup =
      componentRecord !== null &&
      componentRecord.groupIds.length > 0 &&
      new Set(componentRecord.objects).size > 1 &&
      !opened.isAnnotationObject(hit)
    if (!isFileGroup) return null
    const { key, objects } = componentRecord
    const roots = objects.filter((object) => !isInTemporaryGroup(object) && !surfaceGroupOf(object))
    return { owner: componentRecord, key, kind: 'rhino-component', roots }
  }

  function drawablesOf(roots: readonly Object3D[]): readonly Object3D[] {
    // Nearly all of thousands of panels.
    if (roots.length === 1 && roots[0]!.children.length === 0) return roots
    if (roots.length === 1) return opened.collectDrawableObjects(roots[0])
    return [...new Set(roots.flatMap((root) => opened.collectDrawableObjects(root)))]
  }

  function nearest(hit: Object3D, test: (node: Object3D) => boolean): Object3D | null {
    const model = session.opened.currentModel
    for (let node: Object3D | null = hit; node && node !== model; node = node.parent) {
      if (test(node)) return node
    }
    return null
  }

  function isAttachedToModel(object: Object3D | null | undefined): boolean {
    const model = session.opened.currentModel
    return (
      Boolean(object && model) && opened.isDescendantOf(object, model) && !opened.isSessionRemoved(object!)
    )
  }

  /** Stored items are good for a selection again only when they still stand for exactly these objects. */
  function restorableSelectionItems(
    stored: readonly SelectionItem[],
    objects: readonly Object3D[],
  ): SelectionItem[] {
    // A panel is both: what was hit, and the root.
    const isPresent = ({ roots, hitObject }: SelectionItem) =>
      isAttachedToModel(hitObject) && roots.every((root) => root === hitObject || isAttachedToModel(root))
    if (!stored.every(isPresent)) return []
    // What has been grouped since is one item now.
    const items = new Map<unknown, SelectionItem>()
    const current = opened.withSelectAllCache(() =>
      stored.map((former) => resolveAgain(former, former.hitObject)),
    )
    for (const item of current) {
      if (!item || !isPresent(item)) return []
      items.set(item.key, item)
    }
    const roots = [...items.values()].flatMap((entry) => entry.roots)
    const movable = new Set(
      opened.groups.outermostMutableRoots(roots, {
        stopAt: session.opened.currentModel,
        canTransform: (object) =>
          object !== session.opened.currentModel && object !== session.display.gizmoPivot,
      }),
    )
    const wanted = new Set(objects.filter(isAttachedToModel))
    const same = movable.size === wanted.size && [...movable].every((object) => wanted.has(object))
    return same ? [...items.values()] : []
  }

  return {
    resolveSelectionItem,
    resolveWhole,
    keepWithinReach,
    resolveWithoutGroup,
    resolveAgain,
    isAttachedToModel,
    restorableSelectionItems,
  } satisfies Module
}
