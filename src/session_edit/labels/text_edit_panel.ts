/*
 * Edits text and size of the selected labels, one or many. The refresh shows what the labels have
 * in common and limits the size field to the unit that fits them; the commit reads the selection
 * and the fields again, checks text and size, asks before it overwrites several labels, and hands
 * the change to editLabels. Nothing is kept here between the two, so the fields themselves carry
 * the user's input.
 */
import { openWithText, setShown } from '../../page/elements/element_state.ts'
import type { App, Module } from '../app.ts'
import { type LabelTarget, screenSizes } from '../core/label_target.ts'
import { commonValue } from '../core/same_values.ts'
import type { LabelEdits } from './label_edits.ts'
import type { LabelSizes } from './label_sizes.ts'

/** The section of the field panel that changes text and size of the selected annotations. */
export function createTextEditPanel(
  { ui, session, shell, opened }: App,
  { selectedLabels, editLabels }: LabelEdits,
  { takeSizes }: LabelSizes,
) {
  function refreshTextEditSection() {
    // Without a current model the selection is not asked for labels at all; the empty list hides
    // the section.
    const targets = session.opened.currentModel ? selectedLabels().targets : []
    setShown(ui.textEditSection, targets.length > 0)
    const [first] = targets
    if (!first) return
    const several = targets.length > 1
    const text = commonValue(targets.map(({ owner }) => opened.findAnnotationText(owner)))
    ui.textEditTitle.textContent = several ? `批量编辑 ${targets.length} 个标注` : titleOf(first.kind)
    // Differing texts leave the field blank. That blank cannot be committed by mistake, since
    // commitTextEdit refuses an empty text.
    ui.selectedTextContent.value = text ?? ''
    ui.selectedTextContent.placeholder =
      text === null ? `内容不同；输入后将统一覆盖 ${targets.length} 项` : '输入要显示的文字'
    showSize(targets)
  }

  function showSize(targets: readonly LabelTarget[]) {
    const millimeters = opened.millimetersPerModelUnit()
    const onScreen = targets.filter(({ screenSpace }) => screenSpace).length
    const isScreen = onScreen === targets.length
    const isMixed = onScreen > 0 && !isScreen
    const size = commonValue(targets.map((target) => target.size))
    const field = ui.selectedTextSize
    // Pixels and millimetres cannot share this field, and millimetres need a known unit. takeSizes
    // reads a disabled field as empty, so the labels keep their sizes while their text can still
    // change.
    field.disabled = isMixed || (!isScreen && !millimeters)
    field.min = String(isScreen ? screenSizes.min : 0.1)
    field.max = isScreen ? String(screenSizes.max) : ''
    field.step = isScreen ? '1' : '0.1'
    openWithText(field, field.disabled || size === null ? '' : sizeText(size, isScreen ? null : millimeters))
    field.placeholder =
      size === null
        ? '字号不同，留空保持各自大小'
        : field.disabled && !isMixed
          ? '未定义单位，保留原高度'
          : ''
    field.ariaLabel = isScreen ? '屏幕文字字号，单位像素' : '模型文字高度，单位毫米'
    ui.selectedTextUnit.textContent = isMixed
      ? '文字与注解点混合，保持各自字号'
      : isScreen
        ? '屏幕像素（px）'
        : millimeters
          ? '毫米（mm）'
          : '保持源文件高度'
  }

  function commitTextEdit() {
    const { targets } = selectedLabels()
    const text = ui.selectedTextContent.value.trim()
    // Only the message for a single label uses this, so looking at the first target is enough.
    const isScreen = targets[0]?.screenSpace === true
    if (targets.length === 0) {
      shell.showToast('当前对象没有可编辑的文字标签')
      return
    }
    if (!text) {
      shell.showToast('文字内容不能为空')
      return
    }
    // The size is checked before the question below, so nobody confirms a change that is then
    // refused.
    const sizeOf = takeSizes(ui.selectedTextSize, targets)
    if (!sizeOf) return
    const several = targets.length > 1
    const question = `将把 ${targets.length} 个选中文字统一改为“${text}”。\n\n修改只作用于当前查看与截图，不写回原始3DM。是否继续？`
    if (several && !window.confirm(question)) return

    // Every target gets the same text, but its own size from sizeOf, which may be the one it
    // already had.
    const change = editLabels(`修改标注（${targets.length} 项）`, targets, (state, target) => ({
      ...state,
      text,
      size: sizeOf(target),
    }))
    if (!change) return
    const changed = isScreen ? '注解内容和屏幕字号' : '文字内容和高度'
    shell.showToast(
      several
        ? `已批量更新 ${targets.length} 个选中标注，可一次撤销（仅当前查看）`
        : `${changed}已更新（仅当前查看）`,
    )
  }

  return { refreshTextEditSection, commitTextEdit } satisfies Module
}

function titleOf(kind: string): string {
  if (kind === 'TextDot') return '编辑注解点'
  if (kind.startsWith('Dim')) return '编辑尺寸标注'
  return kind === 'Leader' ? '编辑引线文字' : '编辑选中文字'
}

/** Whole pixels, or millimetres without the noise of the conversion. `millimeters`: per model unit, null for pixels. */
export function sizeText(size: number, millimeters: number | null): string {
  // Eight significant digits drop the rounding noise: 0.07 units of 100 mm multiply to
  // 7.000000000000001 and are shown as 7. Number also strips the zeros that toPrecision pads with.
  return String(millimeters ? Number((size * millimeters).toPrecision(8)) : Math.round(size))
}
