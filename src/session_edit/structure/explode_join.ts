/*
 * Splits selected surfaces and curves into parts for the session, and joins objects so that they
 * are selected and moved as one. Both commands refuse a locked selection and then take exactly one
 * route. Exploding dissolves a single group, opens several groupings of the file, or splits
 * geometry; joining first tries to restore untouched explosions and makes a group only when there
 * are none. The routes that split or restore objects clear the selection, call
 * `beginStructureEdit`, change the objects, call `registerStructureEdit` and then select the
 * result, in that order. What came apart is remembered by the two explosion managers, not here.
 */
import type { Object3D } from 'three'
import type { SelectionItem } from '../../base/model/selection_item.ts'
import type { GroupFailure } from '../../open_model/core/group_registry.ts'
import { joinFamilyWord } from '../../selection/core/join_words.ts'
import type { App, Module } from '../app.ts'
import type { Explosion, Explosions } from '../core/explosion_manager.ts'
import { type JoinFamily, type JoinPlan, planJoin } from '../core/join_plan.ts'
import type { SelectionQueries } from '../selection_queries.ts'
import type { GroupCommands } from './group_commands.ts'
import type { SessionStructure } from './session_structure.ts'
import type { StructureRefresh } from './structure_refresh.ts'

/** Each takes some kilobytes: more at once would use up the memory of a phone, and all work with it. */
const mostParts = 100_000

const joinRefusals: Readonly<Record<Extract<JoinPlan, { ok: false }>['reason'], string>> = {
  'no-selection': '请先选择需要组合的曲线、曲面、网格或图块',
  'multiple-objects-required': '请至少选择两个同类物件再组合',
  'unsupported-object-type': '当前选择包含不支持组合的物件类型',
  'mixed-object-types': '曲线、曲面、网格与图块请按同一类型分别组合',
}

const inOtherGroup = '请先炸开现有组合或临时群组，再重新组合'

/**
 * Partial on purpose: a reason without an entry gets the general message in `joinAsGroup`.
 */
const joinGroupRefusals: Readonly<Partial<Record<GroupFailure, string>>> = {
  'already-grouped': '这些物件已经组合',
  'temporary-group-conflict': inOtherGroup,
}

/** What joining does not do to the objects. */
const joinNotes: Readonly<Record<Exclude<JoinFamily, 'surface'>, string>> = {
  curve: '未重建Rhino曲线拓扑',
  mesh: '未焊接网格拓扑',
  block: '未改写图块定义',
}

/** An object that came apart, with what to say when it is whole again. */
interface Whole {
  readonly explosion: Explosion
  /**
   * The manager that found the explosion. `restore` has to go to the same one, as faces and
   * segments are kept by separate managers.
   */
  readonly explosions: Explosions
  /**
   * Follows the number of parts in the toast, so it starts with the measure word: 6 parts give "已将
   * 6 个原始面恢复为多重曲面".
   */
  readonly done: string
}

/**
 * Taking apart and putting together, for this session. Each takes the other back: what was exploded and not moved comes
 * back whole when its parts are joined, everything else is only selected and moved as one.
 */
export function createExplodeJoin(
  { session, shell, opened, selection, edit }: App,
  { groups, surfaceGroups, faceExplosions, curveExplosions }: SessionStructure,
  queries: SelectionQueries,
  groupCommands: GroupCommands,
  refresh: StructureRefresh,
) {
  function explodeSelection() {
    const items = explodableItems()
    shell.closeFloatingMenus()
    if (items.length === 0) {
      shell.showToast('请先选择需要炸开的多段曲线、多重曲面、组合、群组或图块')
    } else if (selection.selectionHasLocked(items)) {
      refuseLocked(items)
    } else if (items.length === 1 && groupCommands.isGroup(items[0]!)) {
      // A single block or group of the file ends here as well, since `isGroup` counts an imported
      // owner. The next branch therefore gets two or more items.
      groupCommands.dissolveGroup(items[0]!, '炸开')
    } else if (items.some((item) => item.importedOwner)) {
      // One such item is enough to come here; a mixture with plain objects is refused inside.
      explodeFileGroupings(items)
    } else {
      explodeGeometry(items)
    }
  }

  function refuseLocked(items: readonly SelectionItem[]) {
    shell.showToast(`${selection.describeLocked(items)}，请先解锁`)
  }

  /** A part of a block that was selected by itself stands for its block: that is what comes apart first. */
  function explodableItems(): SelectionItem[] {
    const items = selection.currentSelectionItems().map((item) => {
      const insideBlock = !item.importedOwner && opened.instanceRootOf(item.root) !== null
      return (insideBlock && selection.resolveSelectionItem(item.root)) || item
    })
    // Several parts of one block resolve to items with the same key. Three tapped parts of a block
    // thus become one item, and the block is taken apart once.
    return [...new Map(items.map((item) => [item.key, item])).values()]
  }

  function explodeFileGroupings(items: readonly SelectionItem[]) {
    if (!items.every((item) => item.importedOwner)) {
      shell.showToast('图块/原始群组与普通物件请分开炸开，避免一次操作跨越不同层级')
      return
    }
    // `takeApart` relies on an imported owner in every item, which the check above has made
    // certain.
    groupCommands.takeApart(items)
    shell.vibrate(22)
    shell.showToast(`已炸开 ${items.length} 个图块/原始群组的当前层级；关闭文件后自动恢复，源文件不变`, 5400)
  }

  function explodeGeometry(items: readonly SelectionItem[]) {
    const roots = items.flatMap((item) => item.roots)
    // Roots can share drawable objects; the set keeps an object from being counted and exploded
    // twice.
    const objects = [...new Set(roots.flatMap(opened.collectDrawableObjects))]
    const surfaces = objects.filter(faceExplosions.canExplode)
    const curves = objects.filter(curveExplosions.canExplode)
    // Objects that neither manager can explode are skipped without a word as long as at least one
    // other can be.
    if (surfaces.length + curves.length === 0) {
      shell.showToast(nothingToExplode(roots))
      return
    }
    // Counted before anything changes, so a refusal leaves selection and groups as they are.
    // 60,000 faces and 50,000 segments make 110,000 and are refused; exactly 100,000 still pass.
    const partCount = sumOf(surfaces, faceExplosions.partCountOf) + sumOf(curves, curveExplosions.partCountOf)
    if (partCount > mostParts) {
      shell.showToast(`炸开所选物件会产生 ${partCount} 个部分，一次最多 ${mostParts} 个；请分批选择`, 5200)
      return
    }
    selection.clearSelection()
    const sources = [...surfaces, ...curves]
    // Only the sources can be named here, because the parts do not exist yet; the registration
    // below names both.
    refresh.beginStructureEdit(sources)
    dissolveGroupsOf(sources)
    // Bound to one manager, this yields the callback for `flatMap`. Each part takes over the flags
    // of its source.
    const takeApart = (explosions: Explosions) => (source: Object3D) => {
      const parts = explosions.explode(source)
      for (const part of parts) opened.passOnObjectFlags(source, part)
      return parts
    }
    const parts = [
      ...surfaces.flatMap(takeApart(faceExplosions)),
      ...curves.flatMap(takeApart(curveExplosions)),
    ]
    refresh.registerStructureEdit([...sources, ...parts])
    edit.reselectObjects(parts)
    shell.vibrate(24)
    const exploded = [
      surfaces.length > 0 && `${surfaces.length} 个多重曲面`,
      curves.length > 0 && `${curves.length} 条多段曲线`,
    ].filter(Boolean)
    shell.showToast(
      `已将${exploded.join('、')}炸开为 ${parts.length} 个独立部分（仅本次查看）；点“组合”可复原`,
      6200,
    )
  }

  /** A group would move what is hidden or gone, and not what stands in its place. */
  function dissolveGroupsOf(objects: readonly Object3D[]) {
    groups.removeTemporaryGroupsContaining(objects)
    surfaceGroups.dissolveLogicalGroupsOf(objects)
  }

  // Curves are looked for first, so a selection of curves and meshes gets the message about
  // curves.
  function nothingToExplode(roots: readonly Object3D[]): string {
    const types = roots.map(opened.objectTypeOf)
    if (types.includes('Curve')) {
      return '所选曲线不是源文件中的多段曲线，或缺少可靠分段信息；为避免伪造分段，本次未执行'
    }
    if (types.includes('Mesh')) {
      return '网格可以参与组合；当前3DM未提供可靠分块边界，不能把显示三角面伪装成炸开结果'
    }
    return '所选内容不是可炸开的多段曲线、多重曲面、组合、群组或图块'
  }

  function joinSelection() {
    shell.closeFloatingMenus()
    if (selection.selectionHasLocked()) {
      refuseLocked(selection.currentSelectionItems())
      return
    }
    const roots = rootsToJoin()
    const wholes = wholesOf(roots)
    const plan = planJoin(roots, opened.objectTypeOf)
    // Comes before the plan's refusals: untouched faces of a surface and segments of a curve can
    // be restored in one go, though their types could not be joined.
    if (wholes.length > 0) {
      putBackTogether(wholes)
    } else if (!plan.ok) {
      shell.showToast(joinRefusals[plan.reason])
    } else if (plan.family === 'surface') {
      joinSurfaces(roots)
    } else {
      joinAsGroup(roots, plan.family)
    }
  }

  /** A single part stands for all that its object came apart into: nobody would find dozens of them again. */
  function rootsToJoin(): readonly Object3D[] {
    const roots = selection.transformableRoots()
    // Only a single root is widened: tapping one of 12 faces gives all 12. If any of them is
    // locked, removed or moved, the tapped one alone is returned.
    const parts = roots.length === 1 ? queries.partsOf(roots[0]!.parent!) : []
    const isOutOfReach = (part: Object3D) => opened.isEffectivelyLocked(part) || opened.isSessionRemoved(part)
    const areFree = parts.length > 0 && !parts.some(isOutOfReach)
    return areFree && wholesOf(parts).length > 0 ? parts : roots
  }

  const canJoinSelection = () => rootsToJoin().length > 1

  /** What the objects were before they were exploded; nothing when one of them was moved, or is no such part. */
  function wholesOf(roots: readonly Object3D[]): Whole[] {
    // Sorted by parent, so that each explosion is judged by its own parts even when several are
    // selected together.
    const siblings = new Map<Object3D | null, Object3D[]>()
    for (const root of roots) {
      const known = siblings.get(root.parent)
      if (known) known.push(root)
      else siblings.set(root.parent, [root])
    }
    const wholes = [...siblings.values()].map((parts) => {
      const faces = faceExplosions.untouchedExplosionOf(parts)
      if (faces) return { explosion: faces, explosions: faceExplosions, done: '个原始面恢复为多重曲面' }
      const segments = curveExplosions.untouchedExplosionOf(parts)
      return (
        segments && {
          explosion: segments,
          explosions: curveExplosions,
          done: '个原始段恢复为多段曲线',
        }
      )
    })
    // All or nothing: one set of siblings that is no untouched explosion empties the result, and
    // the caller goes on to ordinary joining.
    return wholes.every((whole) => whole !== null) ? wholes : []
  }

  function putBackTogether(wholes: readonly Whole[]) {
    const sources = wholes.map(({ explosion }) => explosion.source)
    const parts = wholes.flatMap(({ explosion }) => explosion.parts)
    // Others may be hidden: the whole is as the part that the user sees.
    const models = wholes.map(({ explosion }) => explosion.parts.find(opened.isVisibleInModel))
    selection.clearSelection()
    refresh.beginStructureEdit([...sources, ...parts])
    dissolveGroupsOf(parts)
    wholes.forEach(({ explosion, explosions }, index) => {
      // The reverse of exploding: one part hands its flags to the source, the first part when none
      // is visible.
      opened.passOnObjectFlags(models[index] ?? explosion.parts[0]!, explosion.source)
      explosions.restore(explosion)
    })
    refresh.registerStructureEdit([...sources, ...parts])
    edit.reselectObjects(sources)
    shell.vibrate(24)
    // Two wholes of 6 and 4 parts read as 10 parts restored to 2 objects.
    const done = wholes.length === 1 ? wholes[0]!.done : `个部分恢复为炸开前的 ${wholes.length} 个物件`
    shell.showToast(`已将 ${parts.length} ${done}（仅本次查看）`, 5200)
  }

  function joinSurfaces(roots: readonly Object3D[]) {
    // They stay in that group, whatever they are joined to.
    if (roots.some(groups.temporaryGroupFor)) {
      shell.showToast(inOtherGroup)
      return
    }
    if (!surfaceGroups.createLogicalGroup(roots)) {
      shell.showToast('当前选择已属于另一个组合曲面，请先解散原组合')
      return
    }
    edit.reselectObjects(roots, 'surface-logical-group')
    shell.vibrate(24)
    shell.showToast(`已组合 ${roots.length} 个曲面用于统一选择与变换；未重建NURBS拓扑，原3DM文件不变`, 6200)
  }

  function joinAsGroup(roots: readonly Object3D[], family: keyof typeof joinNotes) {
    // Every root becomes an item of its own. `joinedAs` lets `dissolveGroup` name the family
    // later.
    const result = groups.createTemporaryGroup(
      roots.map((root) => ({ roots: [root], members: opened.collectDrawableObjects(root) })),
      { canGroup: queries.canGroup, stopAt: session.opened.currentModel, joinedAs: family },
    )
    if (!result.ok) {
      shell.showToast(joinGroupRefusals[result.reason] ?? '当前选择暂时不能组合')
      return
    }
    const { itemCount } = result.group
    edit.reselectObjects(roots, 'session-join')
    shell.vibrate(24)
    shell.showToast(
      `已组合 ${itemCount} 个${joinFamilyWord(family)}用于统一选择与变换；${joinNotes[family]}，原3DM文件不变`,
      6200,
    )
  }

  // Goes straight to the managers: no structure edit is begun or registered here, and the
  // selection is not touched.
  function restoreWholes() {
    curveExplosions.restoreAll()
    faceExplosions.restoreAll()
  }

  return {
    explodeSelection,
    joinSelection,
    canJoinSelection,
    wholeOf: (part: Object3D) => faceExplosions.wholeOf(part) ?? curveExplosions.wholeOf(part),
    restoreWholes,
  } satisfies Module
}

/**
 * An empty list gives 0, which is what a selection without curves or without surfaces needs.
 */
const sumOf = (objects: readonly Object3D[], countIn: (object: Object3D) => number) =>
  objects.reduce((sum, object) => sum + countIn(object), 0)
