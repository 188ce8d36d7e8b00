/*
 * Keeps the button bar of the selection in step with what is selected: which buttons show, what
 * they say and where the bar floats. A refresh labels and shows the bar before it places it,
 * because the place depends on the bar's final size. Positions come from the elements in
 * `targets`, so a redraw has to fill that map before it calls the refresh, as the quad overlay
 * does.
 */
import { isMeasurement, type MarkupRecord, type MarkupType } from '../base/markup/markup_record.ts'
import type { LabelBox } from '../measure/records.ts'
import { setShown } from '../page/elements/element_state.ts'
import type { App } from './app.ts'
import { placeBar } from './core/bar_place.ts'
import { markupConversionOf } from './core/markup_conversion.ts'
import type { MarkupTargets } from './markup_drawing.ts'

/**
 * An empty label hides the edit button, so an arrow offers no editing.
 */
const editLabels: Readonly<Record<MarkupType, string>> = {
  arrow: '',
  text: '编辑文字',
  dot: '编辑文字',
  leader: '编辑引线',
  measurement: '编辑结果',
}

/** The buttons that float beside the selected markups. */
export function createMarkupToolbar(
  { ui, session, measure, markList, notices }: App,
  targets: MarkupTargets,
) {
  const tools = ui.markupSelectionTools

  function refreshMarkupToolbar() {
    const selected = markList.selectedMarkups()
    measure.showMeasurementInfo(selected)
    labelButtons(selected)
    setShown(tools, selected.length > 0)
    // Who hears it may show another button, which makes the bar wider.
    notices.tell('marksDrawn')
    if (selected.length > 0) placeBeside(selected)
  }

  function labelButtons(selected: readonly MarkupRecord[]) {
    // Editing and converting need exactly one markup; with none or several selected, both buttons
    // are hidden and only deleting remains.
    const only = selected.length === 1 ? selected[0] : null
    const editLabel = only ? editLabels[only.type] : ''
    setShown(ui.editSelectedMarkup, editLabel !== '')
    ui.editSelectedMarkup.textContent = editLabel

    const action = only ? markupConversionOf(only)?.actionLabel : undefined
    setShown(ui.convertSelectedMarkup, action !== undefined)
    ui.convertSelectedMarkup.textContent = action ?? ''
    ui.convertSelectedMarkup.ariaLabel = `${action}，仅当前查看，源文件不变`

    ui.deleteSelectedMarkup.textContent = selected.length > 1 ? `删除所选（${selected.length}）` : '删除标记'
  }

  function placeBeside(selected: readonly MarkupRecord[]) {
    const layer = ui.markupLayer.getBoundingClientRect()
    // From window to layer coordinates: with the layer's left edge at 200, an element at 350 gets
    // left 150.
    const boxOf = (drawn: Element): LabelBox => {
      const { left, top, right, bottom } = drawn.getBoundingClientRect()
      return {
        left: left - layer.left,
        top: top - layer.top,
        right: right - layer.left,
        bottom: bottom - layer.top,
      }
    }
    // An empty array lets `flatMap` drop markups that have no element in the document.
    const drawn = (markup: MarkupRecord) => {
      const element = targets.get(markup.id)
      return element?.isConnected ? boxOf(element) : []
    }
    // With several selected, the bar goes beside the first that is drawn; other measurements,
    // selected or not, count as neighbours.
    const own = selected.find((markup) => targets.get(markup.id)?.isConnected)
    const isNeighbour = (markup: MarkupRecord) => isMeasurement(markup) && markup !== own
    const neighbours = session.markList.markupRecords.filter(isNeighbour).flatMap(drawn)
    const { offsetWidth: width, offsetHeight: height } = tools
    // What was selected may lie outside the view; the buttons are needed all the same.
    const mark = own ? boxOf(targets.get(own.id)!) : belowMiddle(layer)
    const { left, top } = placeBar({ width, height }, mark, neighbours, measure.labelSafeArea())
    tools.style.left = `${left}px`
    tools.style.top = `${top}px`
  }

  return { refreshMarkupToolbar }
}

export type MarkupToolbar = ReturnType<typeof createMarkupToolbar>

/**
 * A box without height along the bottom edge: a layer of 800 by 600 gives left 0, right 800, top
 * and bottom 600.
 */
function belowMiddle({ width, height }: DOMRect): LabelBox {
  return { left: 0, right: width, top: height, bottom: height }
}
