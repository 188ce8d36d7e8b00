/*
 * Writes each valid size straight into the selected marks as a preview, while their former sizes
 * wait in the session state. Opening fills that record, and closing writes the former sizes back
 * and drops it, so a record that isn't null means an open dialog. Applying notes the previewed
 * sizes, closes the dialog like a cancellation, and leaves it to the redo of a history step to
 * write them again.
 */
import type { MeasurementMark } from '../base/markup/markup_record.ts'
import { defaultSizeLevel, maximumSizeLevel, validateSizeLevel } from '../base/markup/size_scale.ts'
import { setShown } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'
import { applySizeChanges, commonSizeLevel, hasSize, type SizedMark, sizeOf } from './core/size_batch.ts'

/**
 * Only where the slider ends when the dialog opens; typed sizes are bounded by validateSizeLevel.
 */
const defaultSliderMaximum = 200

/** Gives several selected measurements one font size. They show it while it is chosen; only applying it keeps it. */
export function createBatchFontSize({
  ui,
  session,
  shell,
  navigation,
  selection,
  measure,
  markList,
  markupTools,
  edit,
}: App) {
  const state = session.edit

  function updateBatchMeasurementSizeTool() {
    const markCount = markList.selectedMeasurements().length
    const labelCount = edit.collectBatchAnnotationTargets().items.length
    const isUsable = markCount + labelCount > 0
    ui.batchMeasurementSizeTool.disabled = !isUsable
    ui.batchMeasurementSizeTool.title =
      markCount > 0
        ? `统一调整 ${markCount} 项本次测量标注字号`
        : labelCount > 0
          ? `统一调整 ${labelCount} 项所选文字/注解点字号`
          : '先选择文字、注解点或本次生成的测量标注'
    setShown(ui.batchSelectedMeasurementSize, isUsable)
  }

  function openBatchMeasurementSizeDialog(): boolean {
    const marks = markList.selectedMeasurements()
    if (marks.length === 0) {
      shell.showToast('请先选择本次生成的测量标注；导入文字不在此处修改')
      return false
    }
    if (edit.hasGizmoGesture() || session.shell.toolMode !== 'select') {
      shell.showToast('请先完成或取消当前操作，再批量改字号')
      return false
    }
    // Noted before the number field takes the focus, so that closing can hand it back.
    const returnFocus = document.activeElement as HTMLElement | null
    shell.closeFloatingMenus()
    navigation.stopAutoOrbit()
    // Has to be taken before the first preview, which writes into the marks themselves. Closing
    // and undo both rely on it.
    const entries = marks.map((mark) => ({ mark, before: sizeOf(mark) }))
    state.batchMeasurementSizeSession = { entries, returnFocus }
    fillDialog(marks)
    setShown(ui.batchMeasurementSizeDialog, true)
    ui.batchMeasurementSizeNumber.focus({ preventScroll: true })
    return true
  }

  function fillDialog(marks: readonly MeasurementMark[]) {
    const level = commonSizeLevel(marks)
    // Counts selected markups that are no measurements, and selected model objects: 5 markups with
    // 3 measurements among them and 2 objects make 5 - 3 + 2 = 4.
    const skippedCount =
      markList.selectedMarkups().length - marks.length + selection.currentSelectionItems().length
    const current = level === null ? '原字号不同' : `当前字号 ${level}`
    const skipped = skippedCount > 0 ? `；跳过 ${skippedCount} 项其他选择` : ''
    ui.batchMeasurementSizeSummary.textContent = `${marks.length} 项测量标注 · ${current}${skipped}。只改字号，测量值、位置和引线不变。`
    ui.batchMeasurementSizeMaximum.value = String(defaultSliderMaximum)
    ui.batchMeasurementSizeSlider.max = String(defaultSliderMaximum)
    ui.batchMeasurementSizeSlider.value = String(level ?? defaultSizeLevel)
    ui.batchMeasurementSizeNumber.value = String(level ?? '')
    ui.batchMeasurementSizeNumber.placeholder = level === null ? '混合，请输入统一字号' : ''
    ui.batchMeasurementSizeStatus.textContent = `拖动或输入即可预览 · 范围 1–${maximumSizeLevel}`
    // Marks of different levels leave the number empty, so there is nothing to apply until a valid
    // size was previewed.
    ui.applyBatchMeasurementSize.disabled = level === null
  }

  function previewBatchMeasurementSize(level: number | string, { writeNumber = false } = {}) {
    const opened = state.batchMeasurementSizeSession
    if (!opened) return
    const typed = validateSizeLevel(level)
    ui.applyBatchMeasurementSize.disabled = !typed.ok
    // An invalid size blocks applying, but the marks keep showing the last valid preview.
    if (!typed.ok) {
      ui.batchMeasurementSizeStatus.textContent = `请输入 1–${maximumSizeLevel} 的字号`
      return
    }
    // All sizes are worked out before one is written, so a mark that can't be sized cancels the
    // preview as a whole instead of leaving it half done.
    const sizes = opened.entries.map(({ mark }) => measure.measurementSizeFields(mark, typed.value))
    // A mark behind the camera can't show what it would look like.
    if (sizes.some(({ labelWorldHeight }) => !labelWorldHeight)) {
      closeBatchMeasurementSizeDialog()
      shell.showToast('所选标注已变化或暂时不可编辑，已取消字号预览')
      return
    }
    for (const [index, { mark }] of opened.entries.entries()) Object.assign(mark, sizes[index])
    markupTools.redrawMarkupLayer()
    // Left alone unless asked for, so that a preview need not overwrite what is being typed.
    if (writeNumber) ui.batchMeasurementSizeNumber.value = String(typed.value)
    ui.batchMeasurementSizeSlider.value = String(typed.value)
    const adjusted = typed.reason ? '（已按范围取整）' : ''
    ui.batchMeasurementSizeStatus.textContent = `预览字号 ${typed.value}${adjusted} · 尚未应用`
  }

  /** What was typed as the size stays, also when the slider doesn't reach it. */
  function applyBatchSizeSliderMaximum() {
    const typed = validateSizeLevel(ui.batchMeasurementSizeMaximum.value)
    if (!typed.ok) {
      ui.batchMeasurementSizeStatus.textContent = '请输入有效滑块上限'
      return
    }
    ui.batchMeasurementSizeMaximum.value = String(typed.value)
    // The limit goes first because a slider clamps its value to it. With 150 typed and a limit of
    // 100 it stands at 100; raising the limit to 200 lets it move to 150.
    ui.batchMeasurementSizeSlider.max = String(typed.value)
    ui.batchMeasurementSizeSlider.value = ui.batchMeasurementSizeNumber.value || String(defaultSizeLevel)
    ui.batchMeasurementSizeStatus.textContent = `滑块上限 ${typed.value} · 不改变已输入字号`
  }

  const showsOtherSizes = (entries: readonly SizedMark[]) =>
    entries.some(({ mark, before }) => !hasSize(mark, before))

  /** Marks of one level look different when they were made at different distances: the same level again makes them alike. */
  function applyBatchMeasurementSize() {
    const opened = state.batchMeasurementSizeSession
    if (!opened) return
    const typed = ui.batchMeasurementSizeNumber.value
    // Both have to hold: after a preview the heights may differ although the level is the same.
    // For mixed levels the common one is null, which an empty field doesn't match.
    const isLeftAsItWas =
      !showsOtherSizes(opened.entries) &&
      typed === String(commonSizeLevel(opened.entries.map(({ mark }) => mark)))
    if (!isLeftAsItWas) previewBatchMeasurementSize(typed, { writeNumber: true })
    // The preview just above may have closed the dialog or found the size invalid; either way
    // nothing is applied.
    if (!state.batchMeasurementSizeSession || ui.applyBatchMeasurementSize.disabled) return
    const level = ui.batchMeasurementSizeNumber.value
    // Read while the marks still show the preview. After closing, sizeOf would give the former
    // sizes, and the step would change nothing.
    const changes = opened.entries.map(({ mark, before }) => ({ id: mark.id, before, after: sizeOf(mark) }))
    const applyStep = (to: 'before' | 'after') => {
      // The step keeps ids and reads the current list of records each time it runs, and its result
      // tells the history whether it took effect.
      const isApplied = applySizeChanges(session.markList.markupRecords, changes, to)
      if (isApplied) markupTools.redrawMarkupLayer()
      return isApplied
    }
    // Also asked before closing, which makes all marks equal to their former sizes again.
    const isChanged = showsOtherSizes(opened.entries)
    closeBatchMeasurementSizeDialog()
    if (!isChanged) return
    const refusal = edit.performEdit({
      label: `批量改字号（${changes.length} 项）`,
      undo: () => applyStep('before'),
      redo: () => applyStep('after'),
      sparesModel: true,
    })
    if (!refusal) shell.showToast(`已统一 ${changes.length} 项测量标注字号为 ${level}，可撤销（仅本次查看）`)
  }

  // Does nothing when the dialog is closed already, so a second call is harmless. With render
  // false the marks are put back, but redrawing is left to the caller.
  function closeBatchMeasurementSizeDialog({ render = true, restoreFocus = true } = {}) {
    const opened = state.batchMeasurementSizeSession
    if (!opened) return
    state.batchMeasurementSizeSession = null
    setShown(ui.batchMeasurementSizeDialog, false)
    for (const { mark, before } of opened.entries) Object.assign(mark, before)
    if (render) markupTools.redrawMarkupLayer()
    if (restoreFocus) opened.returnFocus?.focus()
  }

  return {
    updateBatchMeasurementSizeTool,
    openBatchMeasurementSizeDialog,
    previewBatchMeasurementSize,
    applyBatchSizeSliderMaximum,
    applyBatchMeasurementSize,
    closeBatchMeasurementSizeDialog,
  } satisfies Module
}
