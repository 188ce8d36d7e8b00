/*
 * Plans and carries out moving the selected objects, or copies of them, to one layer as a single
 * undoable edit. The text of the action sheet and the press on its buttons both ask planOfSheet,
 * which keeps the last plan of a selection and calls planFor when that plan no longer fits. A good
 * plan becomes redo and undo steps for edit.performEdit; a refused one becomes a toast or a button
 * title. planFor takes its roots from the caller, so it also serves edits that do not start from
 * the sheet.
 */
import type { Object3D } from 'three'
import { dataOf } from '../../base/model/object_data.ts'
import { drawColorFromHex } from '../../base/view/colors.ts'
import type { App, Module } from '../app.ts'
import { type AttributeChange, reversed } from '../core/attribute_records.ts'
import { type LayerPlan, type LayerRefusal, planLayerAssignment } from '../core/layer_plan.ts'
import type { EditSteps } from '../history/edit_steps.ts'
import type { SessionCopies } from '../history/session_copies.ts'
import type { HistoryEntry } from '../records.ts'
import type { SelectionQueries } from '../selection_queries.ts'
import type { AttributeEdits } from './attribute_edits.ts'

/**
 * 'same-layer' is no refusal of the planner: it stands for a good plan whose changesLayer is
 * false. The Record type makes a missing text a compile error when LayerRefusal grows.
 */
export const layerRefusals: Readonly<Record<LayerRefusal | 'same-layer', string>> = {
  'no-selection': '请先选中模型物件，再长按目标图层',
  'invalid-layer': '目标图层已不存在，请重新选择',
  'nested-owner': '该物件仍属于上级块或对象，请选择整个块/对象后归层；不会自动炸开',
  'locked-or-deleted-selection': '所选内容含锁定或已删除物件，请先检查选择',
  'invalid-selection': '选择已失效，请重新选择模型物件',
  'same-layer': '所选物件已在该图层，无需移动',
}

type GoodPlan = Extract<LayerPlan, { ok: true }>

/** Puts the selection on another layer, or copies of it. Nothing changes its place. */
export function createLayerAssignment(
  { ui, session, shell, opened, selection, edit, notices }: App,
  queries: SelectionQueries,
  { copySteps }: SessionCopies,
  { writeAttributes, changeAndRefresh, selectUnlocked }: AttributeEdits,
  { changeEach }: EditSteps,
) {
  function planFor(layerIndex: number, roots: readonly Object3D[]): LayerPlan {
    // A layer deleted in this session counts as absent without a lookup of its node, and the
    // planner then gets a null target.
    const node = session.opened.deletedLayerIndices.has(layerIndex) ? null : opened.layerNodeAt(layerIndex)
    // A colour chosen for the layer in this session goes before the colour of the layer itself.
    const chosenColor = session.opened.layerSessionColors.get(layerIndex)
    const color = chosenColor ? drawColorFromHex(chosenColor) : node?.layer.color
    return opened.withPassCache(() =>
      planLayerAssignment(roots, {
        model: session.opened.currentModel,
        target: node && { index: layerIndex, color },
        isAttached: selection.isAttachedToModel,
        isLocked: opened.isEffectivelyLocked,
        isOnItsOwn: queries.isOnItsOwn,
      }),
    )
  }

  /** What the action sheet has found out when it opened, the press on one of its buttons need not find out again. */
  const plansOfSheet = new WeakMap<object, { layerIndex: number; revision: number; plan: LayerPlan }>()

  function planOfSheet(layerIndex: number): LayerPlan {
    const { selectionItems } = session.opened
    const { renderRevision: revision } = session.display
    // The key is the identity of the selection array, so a new selection starts without a plan,
    // and its predecessor's entry can be collected. One array holds one plan: asking for layer 3
    // after layer 2 replaces the plan for 2. A raised revision also forces a new plan.
    const known = plansOfSheet.get(selectionItems)
    if (known?.revision === revision && known.layerIndex === layerIndex) return known.plan
    const plan = planFor(layerIndex, selectedRoots())
    plansOfSheet.set(selectionItems, { layerIndex, revision, plan })
    return plan
  }

  // Only the refusal for locked or deleted objects can name the culprits. When describeLocked
  // finds nothing to name, the general text is used.
  function refusalText(reason: LayerRefusal | 'same-layer'): string {
    const locked = reason === 'locked-or-deleted-selection' ? selection.describeLocked() : ''
    return locked ? `${locked}，请先解锁` : layerRefusals[reason]
  }

  const selectedRoots = () => selection.currentSelectionItems().flatMap(({ roots }) => roots)

  function assignSelectionToLayer(layerIndex: number, copy: boolean) {
    // This comes before any planning: a move still in progress has to be finished or cancelled
    // first, so that the two edits do not overlap.
    if (edit.hasGizmoGesture() || session.shell.runningTool?.movesSelection) {
      shell.showToast('请先完成或取消当前移动/旋转命令')
      return
    }
    const plan = planOfSheet(layerIndex)
    // A copy onto the layer the objects are on already is allowed, as it still creates something.
    // A move there would change nothing and ends with the 'same-layer' text.
    if (!plan.ok || !(copy || plan.changesLayer)) {
      shell.showToast(refusalText(plan.ok ? 'same-layer' : plan.reason))
      return
    }
    const layerName = opened.layerDisplayName(layerIndex)
    const label = `${copy ? '复制' : '移动'} ${plan.roots.length} 个物件至图层“${layerName}”`
    const refusal = edit.performEdit({ label, ...(copy ? copyStepsOf(plan) : moveSteps(plan)) })
    // An edit that 'failed' ends without a toast from here. 'not-recorded' has its own text, and
    // every other refusal is told as a change of the model since the plan was made.
    if (refusal === 'failed') return
    if (refusal) {
      shell.showToast(
        refusal === 'not-recorded'
          ? '当前撤销记录不可用，已取消本次操作'
          : '当前层级或属性已变化，操作未执行，请重新选择',
      )
      return
    }
    notices.tell('layerAssigned')
    const { visible, locked } = opened.requestLayer(layerIndex)
    // Each condition gives false when it does not apply, and the filter below drops those before
    // joining.
    const notes = [!visible && '；目标层当前隐藏，物件仍保留', locked && '；目标层已锁定，请解锁后编辑']
    shell.vibrate(22)
    shell.showToast(`已${label}，位置不变${notes.filter(Boolean).join('')}。可撤销，仅本次查看`, 6500)
  }

  function moveSteps({ roots, changes }: GoodPlan): Omit<HistoryEntry, 'label'> {
    // Taken once, before the edit runs, so undo and redo both select again what was selected at
    // the start and not what is selected when they run.
    const items = selection.currentSelectionItems()
    const write = (writes: readonly AttributeChange[]) =>
      changeAndRefresh(
        () => writes.map(({ object }) => object),
        () => changeEach(writes, writeAttributes),
        () => selectUnlocked(roots, items),
      )
    return { redo: () => write(changes), undo: () => write(changes.map(reversed)) }
  }

  function copyStepsOf({ roots, changes }: GoodPlan): Omit<HistoryEntry, 'label'> {
    // Objects the plan changes get the record with the new layer on their copy; all others in the
    // tree pass their own attributes on. The originals are only read.
    const records = new Map(changes.map(({ object, after }) => [object, after]))
    return copySteps(roots, { attributesOf: (object) => records.get(object) ?? dataOf(object).attributes })
  }

  function refreshLayerAssignmentActions(layerIndex: number): string {
    const plan = planOfSheet(layerIndex)
    const { moveObjectsToLayerAction: move, copyObjectsToLayerAction: copy } = ui
    // Uses the same conditions as assignSelectionToLayer, so a button is disabled exactly where
    // the plan would make the press end in a refusal.
    move.disabled = !plan.ok || !plan.changesLayer
    copy.disabled = !plan.ok
    if (!plan.ok) {
      move.title = refusalText(plan.reason)
      copy.title = move.title
      return move.title
    }
    move.title = plan.changesLayer ? '原位置改变图层，可撤销' : layerRefusals['same-layer']
    copy.title = '原位置建立独立副本，保留原件，可撤销'
    const { visible, locked } = opened.requestLayer(layerIndex)
    const warnings = [!visible && '目标当前隐藏，归层后可能不可见', locked && '目标已锁定，归层后不可编辑']
    return `已选 ${plan.roots.length} 个物件；原位移动/复制可撤销。${warnings.filter(Boolean).join('；')}`
  }

  return { planFor, assignSelectionToLayer, refreshLayerAssignmentActions } satisfies Module
}
