/*
 * Runs a short-lived canvas tool that takes the object's own lock off whatever is tapped. A tap
 * becomes a visible object, then a plan, and only an accepted plan changes lock overrides. Success
 * ends the tool, while a miss or a refused plan leaves it running for another tap. The listener
 * and the guide style that it sets up are undone in `drop`, not in `end`, which only switches the
 * tool mode.
 */
import { eventTimestamp, longPressMs, type PointerRecord } from '../base/interaction/pointer_samples.ts'
import type { RunningTool } from '../base/interaction/running_tool.ts'
import type { App, Module } from './app.ts'
import { planUnlockByHit, resolveOverlaySource, type UnlockPlan } from './core/unlock_plan.ts'
import { refreshAfterLockChange } from './lock_refresh.ts'

const mode = 'unlock-object'
const controls = 'button, input, select, textarea, a, [role="button"]'

/** Lifts the own lock of one tapped object, which no other tool can pick. Layer locks stay. */
export function createUnlockTool(app: App) {
  const { ui, session, shell, opened, planeTools, views, selection, navigation } = app
  const state = session.opened

  // Returns true when the press was used, to start the tool or to leave it, and false when there
  // is no model or a selection exists. Only the missing model is reported here.
  function startUnlockObjectTool(): boolean {
    if (!state.currentModel) {
      shell.showToast('请先打开3DM模型')
      return false
    }
    // With a selection the same button locks and unlocks that.
    if (session.opened.selectedMembers.size > 0) return false
    if (session.shell.toolMode === mode) {
      cancel()
      return true
    }
    shell.closeFloatingMenus()
    shell.closeLayersAndFieldPanels()
    if (session.selection.workplanePickMode) planeTools.closeWorkplanePanel()
    shell.dropDeferredWork()
    shell.endPress()
    // Building the tool already registers its document listener, so it happens after every early
    // return. A refused start would otherwise leave a listener that no `drop` removes.
    shell.startTool(unlocking())
    return true
  }

  function unlocking(): RunningTool {
    let pressedAt = 0
    const otherControls = new AbortController()
    // Capture sees the press on its way down, so a control that stops bubbling can't hide it.
    document.addEventListener('pointerdown', endOnOtherControl, {
      capture: true,
      signal: otherControls.signal,
    })
    return {
      mode,
      menu: 'select',
      onCanvas: true,
      showGuide() {
        shell.showToolGuide('轻点物件解锁', '拖动可看模型，图层锁不变', { stepLabel: '解锁' })
        ui.drawingGuide.classList.add('is-object-unlock')
      },
      takePress(press) {
        pressedAt = eventTimestamp(press)
      },
      takeTap(tap) {
        // Whoever holds the finger down looks at the model.
        if (eventTimestamp(tap) - pressedAt < longPressMs) unlockAt(tap)
      },
      cancel,
      interrupt: end,
      drop() {
        otherControls.abort()
        ui.drawingGuide.classList.remove('is-object-unlock')
      },
    }
  }

  function end() {
    shell.setToolMode('select')
  }

  function cancel() {
    end()
    shell.showToast('已退出点选解锁，物件锁定未因取消而改变')
  }

  /** The four views lie inside buttons, and the tool's own buttons decide for themselves. */
  function endOnOtherControl(press: PointerEvent) {
    // `closest` also finds the button when the press lands on an icon inside it. A press outside
    // any control gives null and leaves the tool running.
    const control = (press.target as Element).closest(controls)
    const isOwn = control === ui.toggleSelectionLockTool || control === ui.cancelDrawingTool
    if (control && !isOwn && !views.quadViewOfEvent(press)) end()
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
      selectionItem: selection.resolveWhole(hitObject),
      isSourceLocked: opened.isObjectLocked,
      // One locked layer among those of the object is enough.
      isLayerLocked: (object) => opened.layerIndicesOf(object).some(opened.isLayerLocked),
    })
    if (!plan.ok) {
      shell.showToast(refusalText(plan.reason))
      return
    }
    for (const object of plan.objects) opened.setLockOverride(object, false)
    end()
    refreshAfterLockChange(app)
    shell.showToast(
      plan.layerLocked
        ? '已解除该物件自身锁定；所在图层仍锁定，请在图层面板解锁后选择'
        : '该物件已解锁；可再次轻点选中，仅影响本次查看',
    )
  }

  /** The nearest object under the pointer, locked or not. */
  function pickUnlockTarget(event: PointerRecord) {
    // Hits that are hidden or no longer part of the model are passed over, so an object behind
    // them can still be picked. Anything but a mouse gets the larger tolerance.
    for (const hit of navigation.modelHitsAt(event, event.pointerType === 'mouse' ? 14 : 22)) {
      const target = resolveOverlaySource(hit.object)
      if (selection.isAttachedToModel(target) && opened.isVisibleInModel(target)) return target
    }
    return null
  }

  return { startUnlockObjectTool } satisfies Module
}

/**
 * The last text covers every reason that isn't named above it.
 */
function refusalText(reason: UnlockPlan['reason']): string {
  if (reason === 'layer-locked') return '该物件自身未锁定，所在图层仍锁定；请在图层面板解锁图层'
  if (reason === 'already-unlocked') return '该物件自身未锁定，请点选其他锁定物件或取消'
  return '物件或锁定归属已变化，请重新点选完整物件；本次没有解锁'
}
