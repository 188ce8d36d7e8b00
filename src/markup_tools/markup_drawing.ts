import { isMeasurement, type MarkupRecord } from '../base/markup/markup_record.ts'
import type { LabelSurface } from '../measure/records.ts'
import type { App } from './app.ts'
import type { MarkupItems } from './markup_items.ts'
import { drawMeasurementMark, type MarkElements } from './measurement_items.ts'
import { createMeasurementMarkPlans } from './measurement_mark_plan.ts'
import { createSvgElement } from './svg.ts'

/** One markup as it stands on the page. */
export interface DrawnMarkup {
  readonly id: string
  /** Of a measurement. */
  readonly lines: SVGElement | null
  readonly element: SVGElement
  /** What a tap must hit: of a measurement only the label. */
  readonly target: Element
}

/**
 * By the id of a markup: the element whose box is its place on the page. Filled by whoever drew the markups last, the layer of
 * the single view or the overlay of the four views.
 */
export type MarkupTargets = Map<string, Element>

/** The measurements that a view shows, by their ids: its next drawing changes only what differs. */
export type ShownMarks = Map<string, MarkElements>

/** The lines of all measurements lie below the labels: across one, a line would strike its number out. */
export function inLayers(drawn: readonly DrawnMarkup[]): SVGElement[] {
  return [...drawn.flatMap(({ lines }) => lines ?? []), ...drawn.map(({ element }) => element)]
}

export function createMarkupDrawing(app: App, { drawMarkupItem }: MarkupItems) {
  const { session, markList } = app
  const { planMeasurementMarks } = createMeasurementMarkPlans(app)

  /** What of the markups is to be seen in the view. */
  function drawMarkups(
    markups: readonly MarkupRecord[],
    surface: LabelSurface,
    shownMarks: ShownMarks = new Map(),
  ): DrawnMarkup[] {
    const present = markups.filter((markup) => !markList.isMarkupOnRemovedObject(markup))
    const plans = planMeasurementMarks(present.filter(isMeasurement), surface)
    const before = new Map(shownMarks)
    shownMarks.clear()
    return present.flatMap((markup) => {
      if (!isMeasurement(markup)) return drawItem(markup, surface) ?? []
      const plan = plans.get(markup)
      if (!plan) return []
      const { id } = markup
      const mark = drawMeasurementMark(plan, isSelected(markup), before.get(id))
      shownMarks.set(id, mark)
      return { id, lines: mark.lines, element: mark.item, target: mark.item }
    })
  }

  const isSelected = ({ id }: MarkupRecord) => session.markList.selectedMarkupIds.has(id)

  function drawItem(markup: MarkupRecord, surface: LabelSurface): DrawnMarkup | null {
    const nodes = drawMarkupItem(markup, surface)
    if (!nodes) return null
    const state = isSelected(markup) ? ' is-selected' : ''
    const element = createSvgElement('g', { class: `markup-item${state}` }, ...nodes)
    return { id: markup.id, lines: null, element, target: element }
  }

  return { drawMarkups }
}

export type MarkupDrawing = ReturnType<typeof createMarkupDrawing>
