import type { MarkupRecord } from '../../base/markup/markup_record.ts'
import type { App } from '../app.ts'
import { normalizeMarkupAnchor } from '../core/markup_plane.ts'
import { fitMarkupsToShape, moveWithView } from '../core/markup_shape.ts'

/** Which markups there are, measurements among them. Whoever changes it asks for a redraw of the markup layer. */
export function createMarkupList({ session, navigation, field }: App) {
  const state = session.field

  function addMarkups(markups: readonly MarkupRecord[]) {
    state.markupRecords.push(...markups.filter((markup) => !state.markupRecords.includes(markup)))
  }

  function removeMarkups(markups: readonly MarkupRecord[]) {
    const removed = new Set(markups)
    state.markupRecords = state.markupRecords.filter((markup) => !removed.has(markup))
    state.markupDrag = null
    if (markups.some(({ id }) => state.selectedMarkupIds.has(id))) field.clearMarkupSelection()
  }

  function restoreMarkups(stored: readonly MarkupRecord[], savedAspect: number) {
    const markups = stored.map(normalizeMarkupAnchor)
    state.markupRecords = fitMarkupsToShape(markups, savedAspect, navigation.viewportAspect())
    state.markupDrag = null
    field.clearMarkupSelection()
  }

  function moveMarkupsWithView(formerAspect: number, aspect: number) {
    if (formerAspect === aspect) return
    // The keyboard comes up while a text is written and goes when it stands.
    const places = [...state.markupRecords, state.markupDialogPoint ?? {}]
    for (const place of places) Object.assign(place, moveWithView(place, formerAspect, aspect))
  }

  return { addMarkups, removeMarkups, restoreMarkups, moveMarkupsWithView }
}
