/*
 * Leads from a chosen kind of markup through one or two dialogs to a running tool that waits for
 * the place. The kind and the element that gets the focus back are kept in session.markupTools
 * while the dialogs are open; starting the tool, cancelling and resetting each clear both. A model
 * anchor needs an open model and a plane anchor needs a plane, or the start is refused.
 */
import type { RunningTool } from '../base/interaction/running_tool.ts'
import {
  type MarkupAnchorMode,
  type MarkupPlane,
  type TextMarkupType,
  textMarkupNames,
} from '../base/markup/markup_record.ts'
import { setShown } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'
import type { MarkupStrokes } from './markup_stroke.ts'

const anchorNames: Readonly<Record<MarkupAnchorMode, string>> = {
  screen: '屏幕位置',
  model: '模型定位点',
  plane: '平面位置',
}

/** The tool that waits for the place of a new text, dot or leader. */
export interface MarkupPlacing extends RunningTool {
  readonly mode: TextMarkupType
  readonly anchorMode: MarkupAnchorMode
  /** Only for a markup in a plane. */
  readonly plane: MarkupPlane | null
}

/** The way to a new text, dot or leader: where it is anchored, in which plane, then the tool that waits for a tap. */
export function createMarkupPlacement(
  { ui, session, shell, selection, markupTools }: App,
  { strokeTool }: MarkupStrokes,
) {
  const state = session.markupTools

  // The default for returnFocus is read at the call, before a dialog takes the focus; a caller can
  // pass another element or null.
  function openMarkupAnchorDialog(
    type: TextMarkupType,
    { returnFocus = document.activeElement as HTMLElement | null } = {},
  ) {
    shell.setToolMode('select')
    state.pendingMarkupKind = type
    state.markupAnchorReturnFocus = returnFocus

    const hasModel = session.opened.currentModel !== null
    ui.markupAnchorModeTitle.textContent = `${textMarkupNames[type]} · 标记位置`
    ui.chooseMarkupAnchorModel.disabled = !hasModel
    ui.chooseMarkupAnchorModel.title = hasModel ? '' : '请先打开3DM模型'
    // A leader is not offered a plane, only the screen or the model.
    setShown(ui.chooseMarkupAnchorPlane, type !== 'leader')
    showDialog(ui.markupAnchorModeDialog, ui.chooseMarkupAnchorScreen)
  }

  function openMarkupPlaneDialog() {
    setShown(ui.markupAnchorModeDialog, false)
    const { workplane, workplaneGridGroup } = session.display
    // The world XY plane has a choice of its own, so a workplane counts only if it has another
    // source and its grid is visible.
    const hasWorkplane = workplaneGridGroup.visible && workplane.source !== 'world-xy'
    ui.chooseMarkupPlaneViewport.disabled = markupTools.currentViewMarkupPlane() === null
    ui.chooseMarkupPlaneWorkplane.disabled = !hasWorkplane
    ui.chooseMarkupPlaneWorkplane.title = hasWorkplane
      ? (markupTools.workplaneMarkupPlane(workplane)?.sourceLabel ?? '')
      : '请先在“视图”中设置物件平面或三点平面'
    showDialog(ui.markupPlaneModeDialog, ui.chooseMarkupPlaneWorldXY)
  }

  // The pending kind is untouched, so the first dialog still has the right title and choices. The
  // focus returns to the choice that led away from it.
  function returnToMarkupAnchorDialog() {
    setShown(ui.markupPlaneModeDialog, false)
    showDialog(ui.markupAnchorModeDialog, ui.chooseMarkupAnchorPlane)
  }

  // Refusals come before any change: the dialogs and the pending kind stay as they are, so another
  // choice can follow.
  function startMarkupPlacement(anchorMode: MarkupAnchorMode, plane: MarkupPlane | null = null) {
    if (anchorMode === 'model' && !session.opened.currentModel) {
      shell.showToast('请先打开3DM模型，再使用模型定位点')
      return
    }
    if (anchorMode === 'plane' && !plane) {
      shell.showToast('当前平面不可用，请重新选择')
      return
    }
    // Read before it is cleared below; an empty kind, as after a reset, means a text.
    const type = state.pendingMarkupKind || 'text'
    hideDialogs()
    state.pendingMarkupKind = ''
    state.markupAnchorReturnFocus = null
    const title = `${textMarkupNames[type]} · ${anchorNames[anchorMode]}`
    const guide = guideText(type, anchorMode, plane)
    const shared = {
      mode: type,
      anchorMode,
      plane,
      showGuide: () => shell.showToolGuide(title, guide, { cancelLabel: '退出' }),
      cancel: strokeTool.cancel,
    }
    // A leader on the screen takes its behaviour from strokeTool, whose fields override those of
    // shared where both have one. The others wait for a tap, and preview a snap only when anchored
    // to the model.
    const placing: MarkupPlacing =
      type === 'leader' && anchorMode === 'screen'
        ? { ...shared, ...strokeTool }
        : {
            ...shared,
            drag: 'nothing',
            previewsSnap: anchorMode === 'model',
            takeTap: markupTools.placeMarkupAtTap,
          }
    shell.startTool(placing)
    shell.showToast(guide)
  }

  function cancelMarkupPlacement() {
    // Taken out first, since the reset sets it to null.
    const returnFocus = state.markupAnchorReturnFocus
    resetMarkupPlacement()
    shell.setToolMode('select')
    returnFocus?.focus()
    shell.showToast('已取消标记位置选择')
  }

  // Unlike cancelling, this leaves the tool mode and the focus alone and shows no toast.
  function resetMarkupPlacement() {
    hideDialogs()
    state.pendingMarkupKind = ''
    state.markupAnchorReturnFocus = null
    selection.dropSnapPreview()
  }

  function hideDialogs() {
    setShown(ui.markupAnchorModeDialog, false)
    setShown(ui.markupPlaneModeDialog, false)
  }

  return {
    openMarkupAnchorDialog,
    openMarkupPlaneDialog,
    returnToMarkupAnchorDialog,
    startMarkupPlacement,
    cancelMarkupPlacement,
    resetMarkupPlacement,
  } satisfies Module
}

/** The focus goes to the first choice, not to the button that closes the dialog. */
function showDialog(dialog: HTMLElement, firstChoice: HTMLElement) {
  setShown(dialog, true)
  // Waits a frame, until the dialog is shown, because a hidden element can't take the focus.
  requestAnimationFrame(() => firstChoice.focus())
}

/**
 * The plane serves only for its name, and a missing or empty one gives way to a general wording.
 * That branch ignores the type, as leaders are not offered a plane. What passes both checks is
 * fixed on the screen.
 */
function guideText(type: TextMarkupType, anchorMode: MarkupAnchorMode, plane: MarkupPlane | null): string {
  if (anchorMode === 'model') {
    const points = '轻点可见且未锁定的点物件、线段端点/曲线最近点、显示网格顶点或面交点'
    return type === 'leader' ? `${points}，随后输入引线说明` : points
  }
  if (anchorMode === 'plane')
    return `轻点${plane?.sourceLabel || '指定平面'}任意位置；文字将沿平面 X/Y/Z 方向真实贴合`
  return type === 'leader' ? '按住箭头所指位置，拖到文字位置后松开' : '轻点屏幕上的标记位置'
}
