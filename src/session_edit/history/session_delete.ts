/*
 * Turns the selection into a delete plan, asks the user, and runs the deletion as a history entry
 * whose undo brings the objects back. Nothing leaves the scene: objects are marked as removed, and
 * two sets in the edit state remember the chosen roots and all targets. Bringing everything back
 * builds its plan from those sets and enters the same history with the two directions swapped.
 */
import type { SelectionItem } from '../../base/model/selection_item.ts'
import type { Question } from '../../shell/questions.ts'
import type { App, Module } from '../app.ts'
import { canDelete, type DeletePlan, planSessionDelete } from '../core/delete_plan.ts'
import type { StepOutcome } from '../records.ts'
import type { SelectionQueries } from '../selection_queries.ts'
import type { SessionEditServices } from '../services.ts'
import type { EditSteps } from './edit_steps.ts'

/** Deleting and bringing back: objects are only marked as removed, see `session_removed.ts`. */
export function createSessionDelete(
  { session, display, shell, opened, selection, markupTools, edit, notices }: App,
  { withParts, shownInsteadOf }: SelectionQueries,
  { isInModel, changePresence }: EditSteps,
) {
  const state = session.edit

  function currentDeletePlan(): DeletePlan {
    const items = selection.currentSelectionItems()
    return opened.withPassCache(() =>
      planSessionDelete(items, session.opened.currentModel, opened.isEffectivelyLocked),
    )
  }

  async function deleteSelectionForSession() {
    const plan = currentDeletePlan()
    shell.closeFloatingMenus()
    if (!canDelete(plan)) {
      shell.showToast(
        plan.lockedCount > 0
          ? `所选内容含 ${plan.lockedCount} 个锁定物件，请先解锁后再删除`
          : '请先选择要删除的模型物件',
      )
      return
    }
    const count = plan.roots.length
    // The plan dates from before the question. Whatever left the model while the dialog was open
    // is sorted out by stepOf when the step runs.
    if (!(await shell.askUser(deleteQuestion(count)))) return
    const selectionItems = selection.currentSelectionItems()
    const refusal = edit.performEdit({
      label: `删除 ${count} 个物件`,
      undo: stepOf((left) => bringBack(left, selectionItems), plan),
      redo: stepOf(deleteObjects, plan),
    })
    // An empty string means the edit was done. A failed one has already been reported by
    // performEdit, so no further toast is needed here.
    if (refusal) return
    shell.vibrate(24)
    shell.showToast(`已删除 ${count} 个物件（仅本次查看，源文件不变）`, 4800)
  }

  /** For what is left of the objects. */
  const stepOf =
    (change: (plan: DeletePlan) => void, { roots, targets, lockedCount }: DeletePlan) =>
    (): StepOutcome => {
      // The model is asked anew at each run, as other edits may have taken objects out. If one of
      // three roots is gone, the step works on the other two; only when none is left does it
      // answer 'gone'.
      const left = { roots: roots.filter(isInModel), targets: targets.filter(isInModel), lockedCount }
      return left.roots.length === 0 ? 'gone' : changePresence(left.roots, () => change(left))
    }

  // The marks cover the parts of the targets too, while the sets keep just the targets and roots,
  // which bringBack has to take out again one for one.
  function deleteObjects({ roots, targets }: DeletePlan) {
    opened.markSessionRemoved(withParts(targets))
    for (const target of targets) state.deleteCommandTargets.add(target)
    for (const root of roots) state.deletedRoots.add(root)
    selection.clearSelection()
    display.runVisibilityPass()
    refreshAfterDelete()
  }

  // Without selectionItems, as when stepOf passes it the plan alone, the selection is worked out
  // from the roots.
  function bringBack({ roots, targets }: DeletePlan, selectionItems: readonly SelectionItem[] = []) {
    opened.unmarkSessionRemoved(withParts(targets))
    for (const target of targets) state.deleteCommandTargets.delete(target)
    for (const root of roots) state.deletedRoots.delete(root)
    display.runVisibilityPass()
    edit.reselectObjects(shownInsteadOf(roots), 'mixed', { selectionItems })
    refreshAfterDelete()
  }

  function refreshAfterDelete() {
    notices.tell('objectsDeleted')
    edit.refreshEditMenuState()
    markupTools.scheduleMarkupRedraw()
  }

  const restoreSessionDeletedObjects: SessionEditServices['restoreSessionDeletedObjects'] = ({
    announce = true,
  } = {}) => {
    // The sets are copied into arrays because bringBack empties them, and a later undo still needs
    // the full list.
    const plan: DeletePlan = {
      roots: [...state.deletedRoots],
      targets: [...state.deleteCommandTargets],
      lockedCount: 0,
    }
    const count = plan.roots.length
    if (count > 0) {
      const label = `恢复 ${count} 个删除物件`
      // Also those on a deleted layer, which are not seen before that comes back.
      const bringAllBack = () => {
        bringBack(plan)
        return true
      }
      // The directions are swapped against an ordinary deletion: undo deletes again, redo brings
      // back. Both skip objects that are no longer in the model, unlike the first run.
      const [undo, redo] = [stepOf(deleteObjects, plan), stepOf(bringBack, plan)]
      // A refused edit counts as nothing restored, and the toast below is skipped.
      if (edit.performEdit({ label, undo, redo }, bringAllBack)) return 0
    }
    if (announce) {
      shell.showToast(count > 0 ? `已恢复本次查看中删除的 ${count} 个物件` : '本次查看中没有可恢复的删除物件')
    }
    return count
  }

  return {
    currentDeletePlan,
    deleteSelectionForSession,
    restoreSessionDeletedObjects,
    canDeleteSelection: () => canDelete(currentDeletePlan()),
  } satisfies Module
}

function deleteQuestion(count: number): Question {
  return {
    title: `删除所选 ${count} 个物件`,
    hint: '仅本次查看 · 可随时恢复',
    text:
      `确定从当前查看中删除所选 ${count} 个物件吗？\n\n` +
      '只影响本次打开，不会修改原始3DM文件；之后可在“选物 → 恢复删除”中恢复。',
    confirmLabel: '确认删除',
    cancelName: '取消删除物件',
  }
}
