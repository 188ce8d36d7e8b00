/*
 * Asks for the text, size and colour of a markup and writes them to a new or an existing record.
 * Opening stores the id, the type and the pending point in the session, and confirming reads them
 * back. Text and size are checked before any record changes. Saving ends by selecting the markup
 * and closing, which clears the stored values for the next opening.
 */
import {
  defaultMarkupColor,
  isMeasurement,
  isModelAnchored,
  type MarkupRecord,
  type MarkupType,
  type MeasurementMark,
  newMarkupId,
  offsetBesidePoint,
} from '../base/markup/markup_record.ts'
import {
  defaultSizeLevel,
  fontSizeForLevel,
  maximumSizeLevel,
  sizeLevelOf,
} from '../base/markup/size_scale.ts'
import type { MarkupPlaces } from '../mark_list/markup_places.ts'
import { openWithText, setShown } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'
import { clampArrowSizeLevel } from './core/arrow_heads.ts'
import type { MarkupPlans } from './markup_plan.ts'

/**
 * Counted as slice does, in UTF-16 units, so some symbols take two.
 */
const longestText = 80

/** In CSS pixels, between a new text and the edge of the view. */
const edgePx = 4

const titles: Readonly<Record<MarkupType, string>> = {
  arrow: '文字',
  text: '文本',
  dot: '注解点',
  leader: '引线说明',
  measurement: '测量结果',
}

/** The text, size and colour of a new markup or of one that exists; for a measurement the text that replaces its own. */
export function createMarkupTextDialog(
  { ui, session, shell, navigation, measure, markupTools, markList, notices }: App,
  places: MarkupPlaces,
  { textBox }: MarkupPlans,
) {
  const state = session.markupTools

  function openMarkupTextDialog({
    markup,
    point = null,
    type = 'text',
  }: {
    markup?: MarkupRecord
    point?: Partial<MarkupRecord> | null
    type?: MarkupType
  }) {
    // For an existing markup the point is null, which also clears one left from before.
    markList.writeTextAt(point)
    state.markupDialogEditId = markup?.id ?? ''
    // Has to be set before the dialog is described, as the title and the arrow field follow the
    // stored type.
    state.markupDialogType = markup?.type ?? type
    describeMarkup(markup ?? point ?? {}, markup !== undefined)
    openWithText(ui.markupTextInput, markup ? shownText(markup) : '')
    ui.markupTextColor.value = markup?.color || defaultMarkupColor
    ui.markupArrowSize.value = String(clampArrowSizeLevel(markup?.arrowSizeLevel))
    // Called to write the level beside the slider; the returned number isn't needed here.
    markupTools.readArrowSizeLevel(ui.markupArrowSize, ui.markupArrowSizeValue)
    markupTools.setMarkupTextSize(markup ? sizeLevelOf(markup) : defaultSizeLevel)
    if ((markup?.sizeLevel ?? 0) > maximumSizeLevel)
      shell.showToast(`旧标记字号超过当前上限，已按 ${maximumSizeLevel} 显示；确认后保存新字号`)

    setShown(ui.markupTextDialog, true)
    navigation.routeOrbitInputForTool()
    // The focus waits for the next frame, since an element that is still hidden can't take it.
    requestAnimationFrame(() => ui.markupTextInput.focus())
  }

  function describeMarkup({ anchorMode, plane }: Partial<MarkupRecord>, isEdited: boolean) {
    const type = state.markupDialogType
    const isMeasured = type === 'measurement'
    // A place without an anchor mode counts as one on the screen.
    const place = isMeasured
      ? '模型定位'
      : { screen: '屏幕位置', model: '模型定位点', plane: `平面位置（${plane?.sourceLabel || '指定平面'}）` }[
          anchorMode ?? 'screen'
        ]
    ui.markupTextDialogTitle.textContent = `${isEdited ? '编辑' : '添加'}${titles[type]} · ${place}`
    ui.markupTextContentLabel.textContent = isMeasured ? '显示数值 / 文字（留空恢复自动计算）' : '标记内容'
    ui.markupTextInput.placeholder = isMeasured
      ? '可修改显示数值或补充简短说明'
      : '例如：此处折边方向需要确认'
    setShown(ui.markupArrowSizeField, type === 'leader')
  }

  const shownText = (markup: MarkupRecord) =>
    isMeasurement(markup) ? measure.measurementLabelSpec(markup).text : (markup.text ?? '')

  function confirmMarkupTextDialog() {
    const text = withinLimit(ui.markupTextInput.value)
    // The record is looked up again by its id. If it is gone and there is no pending point,
    // confirming a valid entry just closes the dialog.
    const edited = markList.findMarkup(state.markupDialogEditId)
    // A measurement alone may be left empty: that brings its computed value back.
    if (text === '' && !(edited && isMeasurement(edited))) {
      shell.showToast('请输入标记文字')
      ui.markupTextInput.focus()
      return
    }
    const level = markupTools.readMarkupTextSize()
    // The size reader has already shown the reason and moved the focus, so the dialog simply stays
    // open.
    if (level === null) return
    if (edited) applyTo(edited, text, level)
    else if (session.markList.markupDialogPoint) addMarkup(session.markList.markupDialogPoint, text, level)
    else closeMarkupTextDialog()
  }

  function applyTo(markup: MarkupRecord, text: string, level: number) {
    Object.assign(markup, chosenLook(markup.type, level))
    if (isMeasurement(markup)) {
      setLabelOverride(markup, text)
      // Assigned after the common look, so the size fields worked out for a measurement win where
      // both set the same one.
      Object.assign(markup, measure.measurementSizeFields(markup, level))
    } else {
      markup.text = text
    }
    finish(markup, isMeasurement(markup) ? '测量结果显示已更新' : '截图文字已更新')
  }

  /** The measured text, confirmed unchanged, goes on following the model. */
  function setLabelOverride(mark: MeasurementMark, text: string) {
    // Both sides are trimmed and cut alike, or a long label would seem changed. A label of 12.5
    // confirmed as 12.5 stores nothing; changed to 13, it stays 13. An override that already
    // exists is kept even when its text is unchanged.
    const isMeasuredText = !mark.labelOverride && text === withinLimit(shownText(mark))
    if (text === '' || isMeasuredText) delete mark.labelOverride
    else mark.labelOverride = text
  }

  function addMarkup(point: Partial<MarkupRecord>, text: string, level: number) {
    const type = state.markupDialogType
    // The text and the look come last and so win over fields of the same name in the point.
    const markup: MarkupRecord = { id: newMarkupId(), type, ...point, text, ...chosenLook(type, level) }
    if (isModelAnchored(markup)) {
      // The text of a model point stands beside it, at a distance that depends on the type and
      // font size. A leader also gets a fixed end.
      const offset = offsetBesidePoint(type, fontSizeForLevel(level), places.layerView())
      Object.assign(markup, offset, type === 'leader' && leaderEnd(markup, offset))
    }
    const isBoundDot = type === 'dot' && isModelAnchored(markup)
    // Leaders have their end limited on their own, and texts in a plane and dots bound to the
    // model must stay where they were put.
    if (type !== 'leader' && markup.anchorMode !== 'plane' && !isBoundDot) moveIntoView(markup)
    markList.addMarkups([markup])
    notices.tell('marksTouched')
    finish(markup, addedMessage(markup))
  }

  /** What runs out of the view can't be read, and beyond its edge nothing is left to drag it back by. */
  function moveIntoView(markup: MarkupRecord) {
    const view = places.layerView()
    const isBound = isModelAnchored(markup)
    const place = places.textPlace(markup, view)
    const anchor = isBound ? places.anchorPlace(markup, view) : place
    // What was tapped in one of the four views may lie outside of the single one.
    if (!place || !anchor || anchor.x < 0 || anchor.x > 1) return
    const { left, right } = textBox(markup, view)
    // The box reaches from left to right around its place, in pixels. In a view 400 wide with a
    // box from -40 to 40, the place may lie between 0.11 and 0.89; one at 0.95 is shifted by
    // -0.06.
    const nearest = (edgePx - left) / view.width
    const farthest = 1 - (right + edgePx) / view.width
    // If the box is wider than the view the two limits cross, and the outer maximum lets the left
    // edge win.
    const shift = Math.max(nearest, Math.min(farthest, place.x)) - place.x
    // The bound point belongs to the model, so only the text's distance from it changes.
    if (isBound) markup.offsetX = (markup.offsetX ?? 0) + shift
    else markup.x = place.x + shift
  }

  function chosenLook(type: MarkupType, sizeLevel: number) {
    const color = ui.markupTextColor.value || defaultMarkupColor
    // Read for any type, but only a leader stores it.
    const arrowSizeLevel = markupTools.readArrowSizeLevel(ui.markupArrowSize, ui.markupArrowSizeValue)
    const look = { color, sizeLevel, fontSize: fontSizeForLevel(sizeLevel) }
    return type === 'leader' ? { ...look, arrowSizeLevel } : look
  }

  function finish(markup: MarkupRecord, message: string) {
    // Selected before closing, so that the redraw at the end of closing finds the new selection.
    markList.selectMarkup(markup.id)
    closeMarkupTextDialog()
    shell.showToast(message)
  }

  // Saves nothing itself, so it also serves to leave the dialog without a change. The pending
  // point and id must be used before this runs.
  function closeMarkupTextDialog() {
    setShown(ui.markupTextDialog, false)
    ui.markupTextInput.value = ''
    markList.writeTextAt(null)
    state.markupDialogEditId = ''
    state.markupDialogType = 'text'
    markupTools.resetMarkupPlacement()
    shell.setToolMode('select')
    markupTools.redrawMarkupLayer()
  }

  return { openMarkupTextDialog, confirmMarkupTextDialog, closeMarkupTextDialog } satisfies Module
}

function addedMessage({ type, anchorMode }: MarkupRecord): string {
  if (type === 'leader') return '引线说明已添加；箭头定位随模型，文字端可拖动、编辑或删除'
  // A finger on it moves the model.
  if (anchorMode === 'plane') return '文字已添加，固定在平面上；轻点它可编辑或删除'
  return '文字已添加；可拖动、旋转、编辑或删除'
}

/** The four views draw it at this fixed place. It stays in the view, or there would be nothing to take hold of. */
function leaderEnd(
  { x1 = 0, y1 = 0 }: MarkupRecord,
  { offsetX, offsetY }: { readonly offsetX: number; readonly offsetY: number },
): Partial<MarkupRecord> {
  // With x1 = 0.95 and an offset of 0.1 the end stops at 1, and the offset becomes 0.05.
  const [x2, y2] = [Math.min(1, x1 + offsetX), Math.max(0, y1 + offsetY)]
  // The offsets are taken again from the limited end, or the two descriptions of the same place
  // would disagree.
  return { x2, y2, offsetX: x2 - x1, offsetY: y2 - y1 }
}

/**
 * Blanks are trimmed first, so leading ones don't use up the limit.
 */
const withinLimit = (text: string) => text.trim().slice(0, longestText)
