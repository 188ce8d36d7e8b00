import { isMeasurement, type MarkupRecord } from '../base/markup/markup_record.ts'
import type { App, Module } from './app.ts'

/** Which markups are selected. Whoever changes it asks for a redraw of the markup layer. */
export function createMarkupSelection(app: App) {
  const { session, markList } = app
  const state = session.markList

  function findMarkup(id: string): MarkupRecord | null {
    return state.markupRecords.find((markup) => markup.id === id) ?? null
  }

  function selectMarkups(ids: readonly string[]) {
    state.selectedMarkupIds = new Set(ids.filter(Boolean))
    const [primary = ''] = state.selectedMarkupIds
    state.selectedMarkupId = primary
  }

  const selectMarkup = (id: string) => selectMarkups([id])
  const clearMarkupSelection = () => selectMarkups([])

  /** Without those that went with their object, or belong to another view: their buttons would stand beside nothing. */
  function selectedMarkups(): MarkupRecord[] {
    return state.markupRecords.filter(
      (markup) =>
        state.selectedMarkupIds.has(markup.id) &&
        markList.places.isSeen(markup) &&
        !markList.isMarkupOnRemovedObject(markup),
    )
  }

  const selectedMeasurements = () => selectedMarkups().filter(isMeasurement)

  return {
    selectedMeasurements,
    findMarkup,
    selectMarkup,
    selectMarkups,
    selectedMarkups,
    clearMarkupSelection,
  } satisfies Module
}
