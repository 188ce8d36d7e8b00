import type { LabelSurface } from '../../measure/records.ts'
import type { App } from '../app.ts'
import { isMeasurement } from '../core/markup_record.ts'
import type { MarkupRecord } from '../records.ts'
import type { MarkupItems } from './markup_items.ts'
import { drawMeasurementMark } from './measurement_items.ts'
import { createMeasurementMarkPlans } from './measurement_mark_plan.ts'
import { createSvgElement } from './svg.ts'

/** One markup as it stands on the page. */
export interface DrawnMarkup {
  readonly id: string
  readonly element: SVGElement
  /** What a tap must hit: of a measurement only the label. */
  readonly target: Element
}

/**
 * By the id of a markup: the element whose box is its place on the page. Filled by whoever drew the markups last, the layer of
 * the single view or the overlay of the four views.
 */
export type MarkupTargets = Map<string, Element>

export function createMarkupDrawing(app: App, { drawMarkupItem }: MarkupItems) {
  const { session, measure } = app
  const { planMeasurementMark } = createMeasurementMarkPlans(app)

  /** Null when nothing of the markup is to be seen in the view. */
  function drawMarkup(markup: MarkupRecord, surface: LabelSurface): DrawnMarkup | null {
    if (measure.isMarkupOnRemovedObject(markup)) return null
    const isMark = isMeasurement(markup)
    const plan = isMark ? planMeasurementMark(markup, surface) : null
    const nodes = plan ? drawMeasurementMark(plan) : isMark ? null : drawMarkupItem(markup, surface)
    if (!nodes) return null
    const isSelected = session.field.selectedMarkupIds.has(markup.id)
    const element = createSvgElement(
      'g',
      { class: isSelected ? 'markup-item is-selected' : 'markup-item' },
      ...nodes,
    )
    // The label of a measurement comes last.
    return { id: markup.id, element, target: isMark ? nodes[nodes.length - 1] : element }
  }

  return { drawMarkup }
}

export type MarkupDrawing = ReturnType<typeof createMarkupDrawing>
