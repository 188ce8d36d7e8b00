/*
 * Gives all selected labels one colour and one size in a single step. The refresh fills the fields
 * with the values that the targets have in common and hides the section when there are no targets.
 * The commit gathers the targets anew, has takeSizes turn the typed number into a size for each
 * label, and passes them to editLabels together. In between, the only state kept is whether a
 * colour was picked since the last refresh.
 */
import { isSixDigitColor } from '../../base/view/colors.ts'
import { openWithText, setShown, typedIn } from '../../page/elements/element_state.ts'
import type { App, Module } from '../app.ts'
import { type LabelTarget, screenSizes } from '../core/label_target.ts'
import { commonValue } from '../core/same_values.ts'
import type { LabelEdits } from './label_edits.ts'
import type { LabelSizes } from './label_sizes.ts'
import { sizeText } from './text_edit_panel.ts'

/** The section of the field panel that gives many texts one colour and one size. */
export function createLabelStylePanel(
  { ui, session, shell, opened }: App,
  { selectedLabels, editLabels }: LabelEdits,
  { takeSizes }: LabelSizes,
) {
  /** The field always shows some colour: only one that was picked is meant. */
  let isColorPicked = false

  /** Several objects, or what was selected as texts or dots. */
  function batchTargets() {
    const { selectionItems, selectionKind } = session.opened
    // One selected object counts as a batch only when it was chosen through the text or dot
    // filter. In the other cases the empty target list hides the section and makes a commit stop
    // with a hint.
    const isBatch = selectionItems.length > 1 || ['text', 'textdot'].includes(selectionKind)
    return isBatch ? selectedLabels() : { targets: [], lockedCount: 0 }
  }

  function collectBatchAnnotationTargets() {
    const { targets, lockedCount } = batchTargets()
    return { items: targets, stats: { skippedLocked: lockedCount } }
  }

  function refreshLabelStyleSection() {
    const { targets } = batchTargets()
    setShown(ui.batchAnnotationEdit, targets.length > 0)
    if (targets.length === 0) return
    // A colour picked for an earlier selection must not be applied to the next one, so the pick is
    // forgotten before the field is refilled.
    isColorPicked = false
    ui.batchAnnotationCount.textContent = `已选 ${targets.length} 项`
    ui.batchAnnotationColor.value =
      commonValue(targets.map(({ color }) => color)) ??
      (session.shell.displaySettings.selectedObjectColor || '#ff7a1a')
    showSize(targets)
  }

  function showSize(targets: readonly LabelTarget[]) {
    const millimeters = opened.millimetersPerModelUnit()
    const onScreen = targets.filter(({ screenSpace }) => screenSpace).length
    const size = commonValue(targets.map((target) => target.size))
    const field = ui.batchAnnotationSize
    const isScreen = onScreen === targets.length
    // Only a selection without any screen label is blocked by a missing unit. In a mixed one the
    // field stays open, because the screen labels can still take pixels.
    field.disabled = onScreen === 0 && !millimeters
    field.min = String(isScreen ? screenSizes.min : 0.1)
    field.max = isScreen ? String(screenSizes.max) : ''
    field.step = isScreen ? '1' : '0.1'
    // The mixed branch and the one without a unit set no text of their own, so the field is
    // emptied here on their behalf.
    openWithText(field, '')
    if (isScreen) {
      openWithText(field, size === null ? '' : sizeText(size, null))
      field.placeholder = size === null ? '混合字号（px）' : '屏幕像素（px）'
      ui.batchAnnotationNote.textContent = targets.every(({ kind }) => kind === 'TextDot')
        ? '所选均为注解点；字号按屏幕像素（px）统一修改。'
        : '所选标注使用屏幕清晰文字；字号按屏幕像素（px）统一修改。'
    } else if (onScreen > 0) {
      // One number serves both kinds: with 5 typed in a model whose unit is 1000 mm, screen labels
      // become 5 px and the others 5 / 1000 = 0.005 model units.
      field.placeholder = '同值分别用于mm与px'
      ui.batchAnnotationNote.textContent =
        '混合选择：输入的同一数值分别作为普通文字毫米高度和注解点屏幕像素；留空只改颜色。'
    } else if (millimeters) {
      openWithText(field, size === null ? '' : sizeText(size, millimeters))
      field.placeholder = '混合高度（mm）'
      ui.batchAnnotationNote.textContent = '所选均为模型文字；字号按毫米（mm）统一修改。'
    } else {
      field.placeholder = '文件无可换算单位'
      ui.batchAnnotationNote.textContent = '该3DM未定义可换算单位，本次只批量修改颜色。'
    }
  }

  function commitBatchAnnotationStyle() {
    const { targets, lockedCount } = batchTargets()
    if (targets.length === 0) {
      shell.showToast('请先通过“选物→文字”或“选物→注解点”批量选择')
      return
    }
    const color = isColorPicked ? ui.batchAnnotationColor.value : ''
    // A prefilled size that nobody touched passes this check as well; takeSizes then hands each
    // label its own size back.
    if (!typedIn(ui.batchAnnotationSize) && !color) {
      shell.showToast('请输入字号，或选择文字颜色')
      return
    }
    const sizeOf = takeSizes(ui.batchAnnotationSize, targets)
    // takeSizes has told the user already what was wrong, so no second message follows.
    if (!sizeOf) return
    const label = `批量修改标注样式（${targets.length} 项）`
    // Without a pick the colour is an empty string, which is no six-digit colour, so each label
    // keeps the one it has.
    const changed = editLabels(label, targets, (state, target) => ({
      ...state,
      size: sizeOf(target),
      color: isSixDigitColor(color) ? color : state.color,
    }))
    if (!changed) return
    const skipped = lockedCount > 0 ? `；跳过 ${lockedCount} 个锁定项` : ''
    shell.showToast(`已批量更新 ${targets.length} 项标注，可一次撤销${skipped}（仅当前查看）`)
  }

  return {
    refreshLabelStyleSection,
    noteBatchColorPicked() {
      isColorPicked = true
    },
    collectBatchAnnotationTargets,
    commitBatchAnnotationStyle,
  } satisfies Module
}
