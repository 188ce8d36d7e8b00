/*
 * Keeps the floating buttons in step with the selected markups. A refresh reduces the selection to
 * what is seen, passes that to the measurement displays, labels the buttons and then places them.
 * The placing measures the buttons, whose size depends on their labels, so it has to come last.
 */
import type { MarkupRecord, MarkupType } from '../../base/markup/markup_record.ts'
import type { LabelBox } from '../../measure/records.ts'
import { setShown } from '../../page/elements/element_state.ts'
import type { App } from '../app.ts'
import { markupConversionOf } from '../core/markup_conversion.ts'
import type { MarkupTargets } from './markup_drawing.ts'
import type { MarkupPlaces } from './markup_places.ts'

/**
 * An empty label hides the edit button, as for an arrow.
 */
const editLabels: Readonly<Record<MarkupType, string>> = {
  arrow: '',
  text: '编辑文字',
  dot: '编辑文字',
  leader: '编辑引线',
  measurement: '编辑结果',
}

/** Between the buttons and the markup, or the edge of the view. */
const gapPx = 6

/** The buttons that float beside the selected markups. */
export function createMarkupToolbar(
  { ui, measure, field }: App,
  places: MarkupPlaces,
  targets: MarkupTargets,
) {
  const tools = ui.markupSelectionTools

  function refreshMarkupToolbar() {
    const selected = field.selectedMarkups().filter(places.isSeen)
    measure.updateBatchMeasurementSizeTool()
    measure.showMeasurementInfo(selected)
    labelButtons(selected)
    setShown(tools, selected.length > 0)
    if (selected.length > 0) placeBeside(selected)
  }

  function labelButtons(selected: readonly MarkupRecord[]) {
    // Editing and converting are offered for a single markup; with several selected only deleting
    // is left.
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

  /** Above the markup where there is room, else below it, so that its handles stay free. */
  function placeBeside(selected: readonly MarkupRecord[]) {
    const layer = ui.markupLayer.getBoundingClientRect()
    const safe = measure.labelSafeArea()
    const { offsetWidth: width, offsetHeight: height } = tools
    // The lower bound wins when the buttons are larger than the room, so their start stays in
    // view.
    const within = (value: number, low: number, high: number) => Math.max(low, Math.min(value, high))

    // The first selected markup with an element in the document decides the place, not the middle
    // of them all.
    const target = selected.map(({ id }) => targets.get(id)).find((drawn) => drawn?.isConnected)
    // What was selected may lie outside the view; the buttons are needed all the same.
    const box: LabelBox = target?.getBoundingClientRect() ?? belowMiddle(layer)
    // Measured from the layer, not the page. With a layer at 0, a box from 100 to 120 and buttons
    // 30 high, above is 100 - 6 - 30 = 64 and below is 126.
    const above = box.top - layer.top - gapPx - height
    const below = box.bottom - layer.top + gapPx
    const middle = (box.left + box.right) / 2 - layer.left
    // Where neither side has room, above is kept, and the limits below push the buttons into the
    // safe area, over the markup if need be.
    const top = above >= safe.top || below + height > safe.bottom ? above : below
    tools.style.left = `${within(middle - width / 2, safe.left + gapPx, safe.right - gapPx - width)}px`
    tools.style.top = `${within(top, safe.top + gapPx, safe.bottom - gapPx - height)}px`
  }

  return { refreshMarkupToolbar }
}

export type MarkupToolbar = ReturnType<typeof createMarkupToolbar>

function belowMiddle({ left, right, bottom }: LabelBox): LabelBox {
  return { left, right, top: bottom, bottom }
}
