/*
 * Runs the mode in which a tap lifts an object's own lock. Starting it registers a running tool
 * that also holds the current press, so this state goes when the tool does. A press has to be
 * recorded before its tap arrives; a short tap that matches it is resolved to an object, checked
 * by a plan and applied as session overrides. A successful unlock ends the mode, while a miss or a
 * refusal leaves it on for another try.
 */
import { eventTimestamp, longPressMs, type PointerRecord } from '../../base/interaction/pointer_samples.ts'
import { ownTool, type RunningTool } from '../../base/interaction/running_tool.ts'
import type { App } from '../app.ts'
import { planUnlockByHit, resolveOverlaySource, type UnlockPlan } from '../core/unlock_plan.ts'
import { refreshAfterLockChange } from './lock_refresh.ts'

interface Unlocking extends RunningTool {
  /**
   * Null when no usable press is waiting, so that a tap without one unlocks nothing.
   */
  press: { readonly pointerId: number; readonly view: string; readonly time: number } | null
}

/** Lifts the own lock of one tapped object, which no other tool can pick. Layer locks stay. */
export function createUnlockTool(app: App) {
  const { session, shell, loading, display, navigation, selection } = app
  const state = session.loading
  const runningUnlocking = () =>
    ownTool<Unlocking>(session.shell.runningTool, (mode) => mode === 'unlock-object')

  function startUnlockObjectTool(): boolean {
    if (!state.currentModel) {
      shell.showToast('请先打开3DM模型')
      return false
    }
    // With a selection the same button locks and unlocks that.
    if (session.selection.selectedMembers.size > 0) return false
    // A second use of the button ends the mode, and the answer is then true as well.
    if (runningUnlocking()) return exitUnlockPickMode()

    shell.closeFloatingMenus()
    shell.closeLayersAndFieldPanels()
    if (session.display.workplanePickMode) display.closeWorkplanePanel()
    navigation.stopAutoOrbit({ closePanel: true })
    shell.cancelDeferredSelectionClear()
    shell.endPress()
    const unlocking: Unlocking = {
      mode: 'unlock-object',
      menu: 'select',
      press: null,
      onCanvas: true,
      // A tap without a view name counts as 'single', the same default that recordUnlockPress
      // uses; the two must agree or no tap would match.
      takeTap: (tap) => handleUnlockTap(tap, tap.quadView || 'single'),
      showGuide: () => shell.showToolGuide('轻点物件解锁', '拖动可看模型，图层锁不变', { stepLabel: '解锁' }),
      cancel: exitUnlockPickMode,
    }
    shell.startTool(unlocking)
    return true
  }

  function exitUnlockPickMode({ announce = true } = {}): boolean {
    // False tells that this tool was not running, and another tool's mode is left alone.
    if (!runningUnlocking()) return false
    shell.setToolMode('select')
    if (announce) shell.showToast('已退出点选解锁，物件锁定未因取消而改变')
    return true
  }

  function recordUnlockPress(
    event: PointerEvent,
    { multiple = false, view = 'single' }: { multiple?: boolean; view?: string } = {},
  ) {
    const unlocking = runningUnlocking()
    if (!unlocking) return
    const usable = !multiple && event.isPrimary
    // A further finger also discards the press recorded before, so a gesture with two fingers
    // cannot end as an unlock.
    unlocking.press = usable ? { pointerId: event.pointerId, view, time: eventTimestamp(event) } : null
  }

  function handleUnlockTap(event: PointerRecord, view = 'single'): boolean {
    const unlocking = runningUnlocking()
    if (!unlocking) return false
    const { press } = unlocking
    // Cleared before any check, so one press serves for one tap at most.
    unlocking.press = null
    // Without a press, -1 fails the range check below. A press at 1000 and a tap at 1200 give 200,
    // which unlocks only if it is below longPressMs.
    const duration = press ? eventTimestamp(event) - press.time : -1
    const ownTap = press?.pointerId === event.pointerId && press.view === view
    if (ownTap && duration >= 0 && duration < longPressMs) unlockAt(event)
    // Taps that unlock nothing are reported as handled too, as long as the mode is on.
    return true
  }

  function unlockAt(event: PointerRecord) {
    const hitObject = pickUnlockTarget(event)
    if (!hitObject) {
      shell.showToast('请轻点需要解锁的可见物件，或点击取消')
      return
    }
    const plan = planUnlockByHit({
      model: state.currentModel!,
      hitObject,
      selectionItem: selection.resolveSelectionItem(hitObject),
      isSourceLocked: loading.isObjectLocked,
      // One locked layer among those of the object is enough.
      isLayerLocked: (object) => loading.layerIndicesOf(object).some(loading.isLayerLocked),
    })
    if (!plan.ok) {
      shell.showToast(refusalText(plan.reason))
      return
    }
    // The plan can cover several objects, and each gets an explicit false.
    for (const object of plan.objects) state.objectLockOverrides.set(object, false)
    // Silent, because the usual message says that no lock was changed.
    exitUnlockPickMode({ announce: false })
    refreshAfterLockChange(app)
    shell.showToast(
      plan.layerLocked
        ? '已解除该物件自身锁定；所在图层仍锁定，请在图层面板解锁后选择'
        : '该物件已解锁；可再次轻点选中，仅影响本次查看',
    )
  }

  /** The nearest object under the pointer, locked or not. */
  function pickUnlockTarget(event: PointerRecord) {
    // Touch and pen get a wider reach than the mouse, 22 against 14.
    for (const hit of selection.modelHitsAt(event, event.pointerType === 'mouse' ? 14 : 22)) {
      // A hit on an overlay counts for the object it belongs to; hits that are detached or not
      // visible let the search go on behind them.
      const target = resolveOverlaySource(hit.object)
      if (selection.isAttachedToModel(target) && loading.isVisibleInModel(target)) return target
    }
    return null
  }

  return { startUnlockObjectTool, exitUnlockPickMode, recordUnlockPress, handleUnlockTap }
}

function refusalText(reason: UnlockPlan['reason']): string {
  if (reason === 'layer-locked') return '该物件自身未锁定，所在图层仍锁定；请在图层面板解锁图层'
  if (reason === 'already-unlocked') return '该物件自身未锁定，请点选其他锁定物件或取消'
  // Covers every other reason for a refusal.
  return '物件或锁定归属已变化，请重新点选完整物件；本次没有解锁'
}
