import type { Object3D } from 'three'
import { isBlockInstance } from '../../base/model/object_kinds.ts'
import type { SelectionItem } from '../../base/model/selection_item.ts'
import type { App, Module } from '../app.ts'
import {
  captureTransformSnapshot,
  copyLocalTransform,
  isMovedBetween,
  isMovedSince,
  restoreTransformSnapshot,
  transformSnapshotsDiffer,
} from '../core/transform_snapshot.ts'
import type { SessionEditParts } from '../parts.ts'
import type { EditRefusal, HistoryEntry, StepFailure, StepOutcome, TransformSnapshot } from '../records.ts'
import type { SelectionQueries } from '../selection_queries.ts'
import type { EditSteps } from './edit_steps.ts'

interface Move {
  readonly before: TransformSnapshot
  readonly after: TransformSnapshot
}

/** The way into the undo history, and back and forth in it. */
export function createHistoryCommands(
  { ui, session, shell, opened, selection, edit }: App,
  queries: SelectionQueries,
  steps: EditSteps,
) {
  const history = session.edit.sessionHistory

  function performEdit(entry: HistoryEntry, first?: () => StepOutcome): '' | EditRefusal {
    const refusal = history.perform(entry, first)
    refreshHistoryButtons()
    if (refusal !== 'failed' && refusal !== 'half-done') return refusal
    tellFailure('完成', entry.label, refusal)
    return 'failed'
  }

  function tellFailure(intent: string, label: string, failure: StepFailure) {
    const left = failure === 'failed' ? '模型保持原状' : '模型可能只恢复了一部分，请检查'
    shell.showToast(`未能${intent}“${label}”，${left}`, 4800)
  }

  function runHistoryStep(direction: 'undo' | 'redo'): boolean {
    // It holds the places from before the step; finishing it afterwards would bring those back.
    if (session.shell.runningTool?.movesSelection) shell.setToolMode('select')
    edit.cancelGizmoGesture()
    const undoing = direction === 'undo'
    const { ok, reason, label = '' } = history[direction]()
    refreshHistoryButtons()
    // The tools that go on making objects say how many there are.
    session.shell.runningTool?.showGuide?.()
    if (ok) {
      shell.vibrate(16)
      shell.showToast(`${undoing ? '已撤销' : '已重做'}：${label}（仅本次查看）`)
    } else if (reason === 'empty') {
      shell.showToast(undoing ? '没有可撤销的操作' : '没有可重做的操作')
    } else if (reason === 'failed' || reason === 'half-done') {
      tellFailure(undoing ? '撤销' : '重做', label, reason)
    }
    return ok
  }

  function refreshHistoryButtons() {
    const { canUndo, canRedo, undoLabel, redoLabel, applying } = history.snapshot()
    showStep(
      ui.undoSessionEdit,
      canUndo && !applying,
      canUndo ? `撤销：${undoLabel}` : '没有可撤销的本次会话编辑',
    )
    showStep(
      ui.redoSessionEdit,
      canRedo && !applying,
      canRedo ? `重做：${redoLabel}` : '没有可重做的本次会话编辑',
    )
  }

  const recordTransformEdit: SessionEditParts['recordTransformEdit'] = (
    label,
    before,
    kind = 'mixed',
    { selectionItems = selection.currentSelectionItems() } = {},
  ) => {
    const after = captureTransformSnapshot(before.roots)
    if (!transformSnapshotsDiffer(before, after)) return false
    rememberFirstPlaces(before)
    const retrace = (to: keyof Move) => () => retraceMove({ before, after }, to, kind, selectionItems)
    const recorded = history.record({
      label,
      undo: retrace('before'),
      redo: retrace('after'),
      sparesModel: before.roots.includes(session.display.sectionPlaneHandle),
    })
    refreshHistoryButtons()
    return recorded
  }

  /** "Reset adjustments" goes back to where an object was before its first transform of the session. */
  function rememberFirstPlaces(before: TransformSnapshot) {
    const { sessionTransformOrigins: origins } = session.edit
    for (const root of before.roots) if (!origins.has(root)) origins.set(root, before)
  }

  function retraceMove(
    move: Move,
    to: keyof Move,
    kind: string,
    selectionItems: readonly SelectionItem[],
  ): StepOutcome {
    const { before, after } = move
    const objects = before.roots
    if (objects.includes(session.display.sectionPlaneHandle)) return retracePlaneMove(move, to)
    const isRetraced = (object: Object3D, index: number) =>
      isMovedBetween(before, after, index) && steps.isInModel(object)
    const moved = objects.filter(isRetraced)
    if (moved.length === 0) return 'gone'
    restoreTransformSnapshot(move[to], isRetraced)
    const isDone = steps.isAnythingThere(moved)
    edit.refreshAfterTransform(moved.flatMap(withMovedParts), { selectsNext: isDone })
    if (!isDone) return false
    reselectObjects(queries.shownInsteadOf(objects), kind, { preserveView: true, selectionItems })
    return true
  }

  /** The plane is no object of the model: what is selected stays. One that was drawn anew since stays where it is. */
  function retracePlaneMove(move: Move, to: keyof Move): boolean {
    const from = to === 'before' ? move.after : move.before
    if (!session.display.sectionPlanePlaced || isMovedSince(from, 0)) return false
    restoreTransformSnapshot(move[to])
    edit.refreshAfterTransform(from.roots)
    edit.attachTransformGizmo()
    return true
  }

  /** The parts of an object that came apart since move with it. */
  function withMovedParts(root: Object3D): Object3D[] {
    const explosion = queries.explosionOf(root)
    if (!explosion) return [root]
    copyLocalTransform(root, explosion.group)
    return [root, explosion.group]
  }

  const reselectObjects: SessionEditParts['reselectObjects'] = (
    objects,
    kind = 'mixed',
    { preserveView = false, selectionItems = [] } = {},
  ) => {
    return opened.withPassCache(() => {
      const stored = isSelected(selectionItems)
        ? selectionItems
        : selection.restorableSelectionItems(selectionItems, objects)
      // The next command would work on what is selected, also where nobody sees it.
      const items = (stored.length > 0 ? stored : itemsOf(objects)).filter(isSeen)
      if (items.length > 0) selection.selectItems(items, kind, { preserveView })
      else selection.clearSelection()
      return items.length
    })
  }

  /** An edit may have given the objects another component, with other layers or another number. */
  function isSelected(items: readonly SelectionItem[]): boolean {
    const { selectionItems: selected } = session.opened
    const { fieldRecordByObject: components } = session.opened
    return (
      items.length === selected.length &&
      items.every(
        (item, index) =>
          item === selected[index] && (components.get(item.hitObject) ?? null) === item.componentRecord,
      )
    )
  }

  const isSeen = ({ members }: SelectionItem) => members.some(opened.isVisibleInModel)

  /** Objects of one group come back as that group, once. */
  function itemsOf(objects: readonly Object3D[]): SelectionItem[] {
    const items = new Map<unknown, SelectionItem>()
    const covered = new Set<Object3D>()
    for (const object of objects.flatMap(withoutDissolvedBlock)) {
      if (covered.has(object) || !selection.isAttachedToModel(object)) continue
      const item = selection.resolveSelectionItem(object)
      if (!item) continue
      items.set(item.key, item)
      if (item.allRoots.length > 1) for (const root of item.allRoots) covered.add(root)
    }
    return [...items.values()]
  }

  /** A block that was taken apart since is no object any more: what is in it comes back. */
  function withoutDissolvedBlock(object: Object3D): Object3D[] {
    const isDissolved = isBlockInstance(object) && opened.componentBlockOf(object) === null
    return isDissolved ? queries.shownInsteadOf(object.children).flatMap(withoutDissolvedBlock) : [object]
  }

  return {
    performEdit,
    runHistoryStep,
    refreshHistoryButtons,
    recordTransformEdit,
    reselectObjects,
  } satisfies Module
}

function showStep(button: HTMLButtonElement, enabled: boolean, title: string) {
  button.disabled = !enabled
  button.title = title
  button.setAttribute('aria-label', title)
}
