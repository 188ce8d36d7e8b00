/*
 * Turns a typed number into an exact move, turn or scaling of the selected objects. Opening stores
 * a request with the objects, the pivot and the allowed range; applying reads the number, checks
 * that the selection is still the same, transforms the objects from a fresh snapshot and records
 * the edit. A refusal is written in the dialog, which stays open, while a value that changes
 * nothing closes it with a toast. The request lives from opening to closing.
 */
import { type Matrix4, type Object3D, Vector3 } from 'three'
import { formatLengthNumber } from '../../base/geometry/formats.ts'
import { lengthUnit } from '../../base/geometry/units.ts'
import type { NumberRange } from '../../base/interaction/typed_number.ts'
import { viewTitles } from '../../base/view/view_names.ts'
import { isShown, setPressed, setShown } from '../../page/elements/element_state.ts'
import type { App, Module } from '../app.ts'
import { type GizmoHandle, modeWords } from '../core/gizmo_layout.ts'
import { movedPivot } from '../core/gizmo_motion.ts'
import { applyPivotDelta, captureTransformSnapshot } from '../core/transform_snapshot.ts'
import {
  axisWord,
  readTypedValue,
  typedMoveLabel,
  typedValueFields,
  typedValueRange,
} from '../core/typed_value.ts'
import { areSameRoots, type SelectionQueries } from '../selection_queries.ts'
import { createPrecisionViewport } from './precision_viewport.ts'
import type { TransformGizmo } from './transform_gizmo.ts'

const noChange = '数值没有产生变化，物件保持原位'

/** What the dialog was opened for: the objects and the pivot as they stood then. */
interface PrecisionRequest {
  readonly handle: GizmoHandle
  readonly roots: readonly Object3D[]
  readonly startPivot: Matrix4
  readonly isLocal: boolean
  readonly range: NumberRange
  /** Millimetres per model unit; null when unknown. */
  readonly unitScale: number | null
  readonly unit: string
}

/** Takes the exact distance, angle or factor for a handle that was tapped. */
export function createPrecisionDialog(
  { ui, session, shell, display, edit, opened }: App,
  { transformTargets }: SelectionQueries,
  { pivot, figure }: TransformGizmo,
) {
  const viewport = createPrecisionViewport()
  // Null while the dialog is closed; applying then does nothing.
  let request: PrecisionRequest | null = null
  // Either 1 or -1, for moves and turns; a scale factor ignores it.
  let direction = 1

  function openPrecisionDialog(handle: GizmoHandle) {
    const { mode, axis } = handle
    // A plane handle such as XY would need two distances, so it only gets a hint that names the
    // arrows X / Y.
    if (axis.length === 2) {
      const axes = [...axis].join(' / ')
      shell.showToast(`拖动小方框可沿 ${axis} 平面移动；精确距离请轻点对应的 ${axes} 箭头`)
      return
    }
    const unitScale = opened.millimetersPerModelUnit()
    // Set before the dialog is filled, since the direction buttons take their axis from it. The
    // matrix is cloned, so later changes of the pivot do not reach it.
    request = {
      handle,
      roots: transformTargets().roots,
      startPivot: pivot.matrixWorld.clone(),
      isLocal: figure.isLocal,
      range: typedValueRange(mode, display.lengthRange(typedValueFields.translate.label, { isMove: true })),
      unitScale,
      unit: { translate: lengthUnit(unitScale), rotate: '°', scale: '倍' }[mode],
    }
    fillDialog(request)
    ui.transformPrecisionDialog.setAttribute('aria-hidden', 'false')
    setShown(ui.transformPrecisionDialog, true)
    viewport.watch()
    // By the next frame the dialog is shown and can take the focus. With its content selected, the
    // first key typed replaces the initial value.
    requestAnimationFrame(() => {
      ui.transformPrecisionInput.focus({ preventScroll: true })
      ui.transformPrecisionInput.select()
    })
  }

  function fillDialog({ handle, startPivot, isLocal, range, unitScale, unit }: PrecisionRequest) {
    const { mode, axis } = handle
    const { quadViewActive, activeQuadView, singleViewPreset } = session.views
    const view = viewTitles[quadViewActive ? activeQuadView : singleViewPreset]
    const [x, y, z] = new Vector3()
      .setFromMatrixPosition(startPivot)
      .toArray()
      .map((part) => formatLengthNumber(part, unitScale))
    const { label, initial, placeholder } = typedValueFields[mode]
    ui.transformPrecisionTitle.textContent = `精确${modeWords[mode]} · ${axisWord(axis)}`
    ui.transformPrecisionContext.textContent = `${view} · ${isLocal ? '局部坐标' : '世界坐标'}`
    ui.transformPrecisionPivot.textContent = `当前基点 X ${x} · Y ${y} · Z ${z} ${lengthUnit(unitScale)}`
    ui.transformPrecisionInputLabel.textContent = label
    ui.transformPrecisionUnit.textContent = unit
    Object.assign(ui.transformPrecisionInput, {
      value: initial,
      min: String(range.min),
      placeholder,
    })
    setShown(ui.transformPrecisionDirection, mode !== 'scale')
    ui.transformPrecisionError.textContent = ''
    // Each opening starts positive, whatever was chosen last time.
    setPrecisionDirection(1)
  }

  function setPrecisionDirection(sign: number) {
    direction = sign < 0 ? -1 : 1
    const axis = request?.handle.axis ?? 'X'
    ui.transformPrecisionPositive.textContent = `${axis}+ 正向`
    ui.transformPrecisionNegative.textContent = `${axis}− 负向`
    setPressed(ui.transformPrecisionPositive, direction > 0)
    setPressed(ui.transformPrecisionNegative, direction < 0)
  }

  function applyPrecisionInput(event: Event) {
    event.preventDefault()
    if (!request) return
    const { handle, roots, range, unit } = request
    const typed = readTypedValue(ui.transformPrecisionInput.value, range)
    // A value that changes nothing is refused too, but without an error: it goes on to the check
    // of the selection and then closes the dialog.
    if ('refusal' in typed && !typed.changesNothing) {
      ui.transformPrecisionError.textContent = typed.refusal
      ui.transformPrecisionInput.focus()
      return
    }
    // Without this the objects of the request would be transformed although others are selected by
    // now.
    if (!areSameRoots(roots, transformTargets().roots)) {
      ui.transformPrecisionError.textContent = '当前选择已变化，请重新轻点操作轴手柄'
      return
    }
    if ('refusal' in typed) {
      closeTransformPrecisionDialog()
      shell.showToast(noChange)
      return
    }
    // Taken now and not at opening, so it holds the state just before the change; the edit is
    // recorded from it.
    const before = captureTransformSnapshot(roots)
    if (!before.ok) {
      ui.transformPrecisionError.textContent = '当前选择无法安全变换，请重新选择后再试'
      return
    }
    if (!applyPivotDelta(before, request.startPivot, typedPivot(request, typed.value)).ok) {
      ui.transformPrecisionError.textContent = '物件层级或坐标已变化，本次操作未应用'
      return
    }
    const label = typedMoveLabel(handle, typed.value, unit, direction)
    edit.refreshAfterTransform(roots)
    // Labels of a constant size on the screen grow by no factor.
    const isChanged = edit.recordTransformEdit(label, before)
    closeTransformPrecisionDialog()
    edit.attachTransformGizmo()
    if (!isChanged) {
      shell.showToast(noChange)
      return
    }
    shell.vibrate(18)
    shell.showToast(`${label}；仅本次查看有效，原3DM文件未改写`, 4600)
  }

  function typedPivot({ handle, startPivot, isLocal, unitScale }: PrecisionRequest, value: number): Matrix4 {
    // With 1000 millimetres per unit, 250 in the negative direction moves by -0.25 units; when the
    // scale is unknown the number counts as model units. 90 degrees become about 1.571 radians,
    // and a factor of 2 stays 2 in either direction.
    const amounts = {
      translate: (direction * value) / (unitScale ?? 1),
      rotate: (direction * value * Math.PI) / 180,
      scale: value,
    }
    return movedPivot(startPivot, handle, amounts[handle.mode], isLocal)
  }

  // Does nothing when already closed, so the focus is not pulled back to the view a second time.
  function closeTransformPrecisionDialog({ restoreFocus = true } = {}) {
    if (!isShown(ui.transformPrecisionDialog)) return
    request = null
    viewport.stopWatching()
    setShown(ui.transformPrecisionDialog, false)
    ui.transformPrecisionDialog.setAttribute('aria-hidden', 'true')
    if (restoreFocus) requestAnimationFrame(() => figure.view?.element.focus({ preventScroll: true }))
  }

  return {
    openPrecisionDialog,
    setPrecisionDirection,
    applyPrecisionInput,
    closeTransformPrecisionDialog,
  } satisfies Module
}
