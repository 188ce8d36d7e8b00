/*
 * Turns a one-finger drag into an arrow or a leader. Between the first touch and the lift the
 * stroke lives as a draft in the mark list state, tied to the pointer that began it. Moving
 * replaces the draft with a new end; lifting turns it into a markup or drops it when too short. A
 * leader then goes on to the text dialog.
 */
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import type { RunningTool } from '../base/interaction/running_tool.ts'
import { defaultMarkupColor, newMarkupId } from '../base/markup/markup_record.ts'
import { defaultSizeLevel, fontSizeForLevel } from '../base/markup/size_scale.ts'
import { placeInRect } from '../base/view/view_projection.ts'
import type { App, Module } from './app.ts'
import { defaultArrowSizeLevel } from './core/arrow_heads.ts'

/** A shorter stroke, as a fraction of the view, was a tap. */
const shortestStroke = 0.015

/** Arrows and screen leaders, drawn with one finger in the single view or in one of the four. */
export function createMarkupStroke({ session, shell, views, markupTools, markList, notices }: App) {
  const state = session.markList

  /** What makes a tool draw with one finger; the pointers of the views call the rest. */
  const strokeTool = {
    drag: 'stroke',
    takeTap: finishMarkupStroke,
    // Puts the tool mode back to select, whereas drop just throws the draft away and leaves the
    // mode alone.
    cancel() {
      shell.setToolMode('select')
      shell.showToast('已退出当前标记或测量')
    },
    drop: cancelMarkupStroke,
  } satisfies Partial<RunningTool>

  function startArrowTool() {
    shell.startTool({ mode: 'arrow', ...strokeTool })
    shell.showToast('在模型画面上拖动，绘制问题箭头')
  }

  const placeOf = (pointer: PointerRecord) => {
    const context = views.interactionContextOf(pointer)
    return context && placeInRect(pointer, context.rect)
  }

  function startMarkupStroke(pointer: PointerRecord) {
    const place = placeOf(pointer)
    if (!place) return
    // Both ends start at the same place, so a touch without movement has length 0. Any mode other
    // than leader gives an arrow.
    markList.drawStroke({
      id: newMarkupId(),
      type: session.shell.toolMode === 'leader' ? 'leader' : 'arrow',
      ...(pointer.quadView && { screenQuadView: pointer.quadView }),
      x1: place.x,
      y1: place.y,
      x2: place.x,
      y2: place.y,
      color: defaultMarkupColor,
      sizeLevel: defaultSizeLevel,
      arrowSizeLevel: defaultArrowSizeLevel,
      fontSize: fontSizeForLevel(defaultSizeLevel),
      pointerId: pointer.pointerId,
    })
    markupTools.redrawMarkupLayer()
  }

  // Returns whether this pointer owns the draft, not whether the end moved: outside a view the
  // last end stays and the answer is still true.
  function extendMarkupStroke(pointer: PointerRecord): boolean {
    const stroke = state.markupStrokeDraft
    if (stroke?.pointerId !== pointer.pointerId) return false
    const place = placeOf(pointer)
    if (place) markList.drawStroke({ ...stroke, x2: place.x, y2: place.y })
    markupTools.scheduleMarkupRedraw()
    return true
  }

  // The place of lifting counts as the last move, so the end lies where the finger left.
  function finishMarkupStroke(pointer: PointerRecord) {
    if (!extendMarkupStroke(pointer) || !state.markupStrokeDraft) return
    // The pointer id serves the draft alone and must not get into the stored markup.
    const { pointerId, ...markup } = state.markupStrokeDraft
    markList.drawStroke(null)
    const { x1, y1, x2, y2 } = markup
    // Measured in fractions: a move of 0.01 both ways is about 0.014 long and is dropped, one of
    // 0.012 both ways is about 0.017 and stays.
    const isLongEnough = Math.hypot(x2 - x1, y2 - y1) > shortestStroke
    if (isLongEnough) {
      // A leader enters the list before it has a text; the dialog then edits this same record.
      markList.addMarkups([markup])
      notices.tell('marksTouched')
      markList.selectMarkup(markup.id)
    }
    shell.setToolMode('select')
    if (!isLongEnough) shell.showToast('标记线太短，已取消')
    else if (markup.type === 'leader') markupTools.openMarkupTextDialog({ markup })
    else if (markup.screenQuadView) shell.showToast('箭头已添加到当前视窗；拖动箭头可移动或调整方向')
    else shell.showToast('箭头已添加；拖动箭头可移动，拖动两端圆点可调整方向')
  }

  function cancelMarkupStroke() {
    if (!state.markupStrokeDraft) return
    markList.drawStroke(null)
    markupTools.redrawMarkupLayer()
  }

  return {
    strokeTool,
    startArrowTool,
    startMarkupStroke,
    extendMarkupStroke,
    cancelMarkupStroke,
  } satisfies Module
}

export type MarkupStrokes = ReturnType<typeof createMarkupStroke>
