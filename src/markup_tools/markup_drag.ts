import { isStroke, type MarkupRecord } from '../base/markup/markup_record.ts'
import { placeInRect } from '../base/view/view_projection.ts'
import { draggedFields, type MarkupDragRole } from '../mark_list/core/markup_drag.ts'
import type { MarkupPlaces } from '../mark_list/markup_places.ts'
import type { App, Module } from './app.ts'
import type { MarkupPlans } from './markup_plan.ts'

/** A markup that a pointer drags. */
interface MarkupDrag {
  readonly pointerId: number
  readonly markup: MarkupRecord
  readonly role: MarkupDragRole
  /** A copy from when it was pressed. */
  readonly pressed: MarkupRecord
  /** Where the pointer went down, as fractions of the view. */
  readonly from: { readonly x: number; readonly y: number }
  /** Where the pointer is now. */
  last: PointerEvent
}

/** Moves, turns and stretches a markup with the finger that pressed it, while no tool runs. */
export function createMarkupDrag(
  { ui, session, measure, markList, markupTools, notices }: App,
  places: MarkupPlaces,
  { broughtInside }: MarkupPlans,
  redrawMarkup: (markup: MarkupRecord) => void,
) {
  let latest: MarkupDrag | null = null
  const layer = ui.markupLayer

  const placeOf = (event: PointerEvent) => placeInRect(event, layer.getBoundingClientRect())

  function beginMarkupDrag(event: PointerEvent): boolean {
    const { pendingCommand } = session.selection
    // A command that waits for an object takes what lies below the markup.
    if (session.shell.toolMode !== 'select' || pendingCommand || !event.isPrimary) return false
    const target = (event.target as Element).closest<SVGElement>('[data-markup-id]')
    const markup = target && markList.findMarkup(target.dataset['markupId']!)
    if (!markup) return false
    latest = {
      pointerId: event.pointerId,
      markup,
      role: target.dataset['markupRole'] as MarkupDragRole,
      // It is moved from where it is seen.
      pressed: { ...broughtInside(markup, { ...places.layerView(), safe: measure.labelSafeArea() }) },
      from: placeOf(event),
      last: event,
    }
    layer.setPointerCapture(event.pointerId)
    consume(event)
    markList.selectMarkup(markup.id)
    markupTools.redrawMarkupLayer()
    return true
  }

  /** It ends when the markup is taken out of the list. */
  const dragNow = () => (latest && session.markList.markupRecords.includes(latest.markup) ? latest : null)

  function moveMarkupDrag(event: PointerEvent): boolean {
    const drag = dragNow()
    if (drag?.pointerId !== event.pointerId) return false
    drag.last = event
    const { markup, pressed, role, from } = drag
    const origin = originOf(pressed)
    if (origin) {
      const { width, height } = places.layerView()
      const step = { pressed, role, from, to: placeOf(event), origin, aspect: width / height }
      Object.assign(markup, draggedFields(step))
      redrawMarkup(markup)
    }
    consume(event)
    return true
  }

  /** Where the markup's own point stands now. */
  function originOf(markup: MarkupRecord) {
    const view = places.layerView()
    return isStroke(markup) ? places.strokeEnds(markup, view)?.[0] : places.textPlace(markup, view)
  }

  function endMarkupDrag(pointerId: number): boolean {
    const drag = dragNow()
    // Also when its markup has gone: that may come back, and is not dragged then.
    if (latest?.pointerId === pointerId) latest = null
    if (drag?.pointerId !== pointerId) return false
    if (layer.hasPointerCapture(pointerId)) layer.releasePointerCapture(pointerId)
    // A mere tap says nothing about the view.
    if (drag.last.type === 'pointermove') notices.tell('marksTouched')
    markupTools.redrawMarkupLayer()
    return true
  }

  function giveUpMarkupDrag(): PointerEvent | null {
    const drag = dragNow()
    if (!drag) return null
    Object.assign(drag.markup, drag.pressed)
    latest = null
    markupTools.redrawMarkupLayer()
    return drag.last
  }

  return { beginMarkupDrag, moveMarkupDrag, endMarkupDrag, giveUpMarkupDrag } satisfies Module
}

/** The view below must not follow the finger. */
function consume(event: PointerEvent) {
  event.preventDefault()
  event.stopPropagation()
}
