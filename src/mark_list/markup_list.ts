/*
 * Keeps the list of markups and tells whether each still matches what was stored. For each holder
 * a set of texts notes what lies in storage, and a markup counts as stored while its present text
 * is in such a set. So a move that the view causes, not the user, has to run inside keepStored or
 * be noted afterwards. Enlarging a view and returning from it are a pair: the first notes in the
 * markup what the second needs for the way back.
 */
import type { MarkedComponent, MarkupRecord } from '../base/markup/markup_record.ts'
import type { MarkedView } from '../base/view/named_view_record.ts'
import type { ViewKey } from '../base/view/view_keys.ts'
import { isShown } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'
import { enlargeView, reshapeView, returnView } from './core/issue_view.ts'
import { normalizeMarkupAnchor } from './core/markup_plane.ts'
import { fitToShape, moveWithView, unfitFromShape } from './core/markup_shape.ts'
import type { MarkupHolder, MarkupStroke } from './records.ts'

/** What is noted in a markup, and what was measured: the user changes neither. */
const leftOut = new Set([
  'component',
  'drawnIn',
  'labelWorldHeight',
  'labelWorldHeightFontSize',
  'planeWorldUnitsPerPixel',
  'worldBinding',
  'points',
  'pointBindings',
  'sourceBindings',
  'normalBindings',
  'paths',
  'pathBindings',
])

const markupHolders: readonly MarkupHolder[] = ['issue', 'snapshot']

/**
 * The text by which a markup is compared with storage. Fields in leftOut are dropped at any depth,
 * so a new component or drawnIn doesn't make a stored markup count as changed, while a new place
 * does.
 */
const textOf = (markup: MarkupRecord) =>
  JSON.stringify(normalizeMarkupAnchor(markup), (field, value) => (leftOut.has(field) ? undefined : value))

/**
 * Which markups there are, measurements among them, and which of them lie in storage as they are, with a site issue or a snapshot.
 * Whoever changes the list asks for a redraw of the markup layer.
 */
export function createMarkupList({ ui, session, navigation, markList, shell }: App) {
  const state = session.markList
  const storedTexts = { issue: new Set<string>(), snapshot: new Set<string>() }

  function addMarkups(markups: readonly MarkupRecord[]) {
    state.markupRecords.push(...markups.filter((markup) => !state.markupRecords.includes(markup)))
  }

  function removeMarkups(markups: readonly MarkupRecord[]) {
    const removed = new Set(markups)
    state.markupRecords = state.markupRecords.filter((markup) => !removed.has(markup))
    if (markups.some(({ id }) => state.selectedMarkupIds.has(id))) markList.clearMarkupSelection()
  }

  function replaceMarkup(markup: MarkupRecord, other: MarkupRecord) {
    state.markupRecords[state.markupRecords.indexOf(markup)] = other
  }

  function drawStroke(stroke: MarkupStroke | null) {
    state.markupStrokeDraft = stroke
  }

  // The object is kept, not copied: moveMarkupsWithView writes new places right into it while the
  // text is typed.
  function writeTextAt(place: Partial<MarkupRecord> | null) {
    state.markupDialogPoint = place
  }

  function assignMarkups(markups: readonly MarkupRecord[], component: MarkedComponent) {
    for (const markup of markups) markup.component = component
  }

  function noteDrawnIn(markups: readonly MarkupRecord[], view: MarkedView) {
    for (const markup of markups) markup.drawnIn = view
  }

  function restoreMarkups(stored: readonly MarkupRecord[], savedAspect: number, holder: MarkupHolder) {
    // Copies, because fitting and later moves write into the records, and the places in the
    // caller's own must stay.
    state.markupRecords = stored.map((markup) => ({ ...normalizeMarkupAnchor(markup) }))
    const { singleViewPreset } = session.views
    // Earlier versions left the mark of one of the four views there, and stored no view that it points right in.
    const isOfView = ({ drawnIn, screenQuadView, enlarged }: MarkupRecord) => {
      const view = screenQuadView || enlarged?.view
      return !drawnIn && (!view || view === singleViewPreset)
    }
    // This deletes enlarged, so the next step passes these markups by and doesn't move them a
    // second time.
    fitMarkups(state.markupRecords.filter(isOfView), savedAspect)
    keepEnlargedMarkups(savedAspect)
    markList.clearMarkupSelection()
    // Comes last, so that the texts noted are those of the fitted places; otherwise moved markups
    // would count as changed.
    noteStoredMarkups(state.markupRecords, holder)
  }

  /** Nor did they store the shape of the screen with one that was enlarged: it was that of the view that was saved. */
  function keepEnlargedMarkups(savedAspect: number) {
    const aspect = navigation.viewportAspect()
    for (const markup of state.markupRecords) {
      const { enlarged, drawnIn } = markup
      if (!enlarged || drawnIn) continue
      Object.assign(markup, moveWithView(markup, savedAspect, aspect))
      // returnEnlargedMarkups goes back to shownAspect before anything else. With a saved shape of
      // 0 the markup was not moved, so the present shape is noted instead.
      markup.enlarged = { ...enlarged, shownAspect: savedAspect || aspect }
    }
  }

  function fitMarkups(markups: readonly MarkupRecord[], savedAspect: number) {
    for (const markup of markups) {
      Object.assign(markup, fitToShape(markup, savedAspect, navigation.viewportAspect()))
      delete markup.screenQuadView
      delete markup.enlarged
    }
  }

  function enlargeMarkups(view: ViewKey, cellAspect: number) {
    // Picked before the move, because fitMarkups deletes the screenQuadView that they are found
    // by. It deletes enlarged too, which is therefore set only after it.
    const markups = state.markupRecords.filter(({ screenQuadView }) => screenQuadView === view)
    keepStored(() => {
      fitMarkups(markups, cellAspect)
      for (const markup of markups) {
        const shownAspect = navigation.viewportAspect()
        markup.enlarged = { view, aspect: cellAspect, shownAspect }
        if (markup.drawnIn) markup.drawnIn = enlargeView(markup.drawnIn, shownAspect)
      }
    })
  }

  function returnEnlargedMarkups() {
    keepStored(() => {
      for (const markup of state.markupRecords) {
        const { enlarged, drawnIn } = markup
        if (!enlarged) continue
        const { aspect, shownAspect } = enlarged
        // The phone may have been turned since.
        const shown = moveWithView(markup, navigation.viewportAspect(), shownAspect)
        // Undoes enlargeMarkups in reverse order: first back to the shape noted then, now out of
        // the fit. With a cell of 0.5 and a shownAspect of 2, an x1 of 0.45 becomes 0.5 - 0.05 /
        // 0.25 = 0.3.
        Object.assign(markup, unfitFromShape(shown, aspect, shownAspect))
        if (drawnIn) markup.drawnIn = returnView(reshapeView(drawnIn, shownAspect), aspect)
        markup.screenQuadView = enlarged.view
        delete markup.enlarged
      }
    })
  }

  // Finds out before the move which markups are stored, since their old texts no longer match
  // afterwards, then adds the new texts for the same holder. The move must change the records in
  // place: objects put in their stead would not be noted. A markup with unsaved changes stays
  // unsaved.
  function keepStored(move: () => void) {
    const stored = markupHolders.map((holder) => ({
      texts: storedTexts[holder],
      markups: state.markupRecords.filter((markup) => isMarkupStored(markup, holder)),
    }))
    move()
    // Those that wait in the list of issues stay as they are.
    for (const { texts, markups } of stored) for (const markup of markups) texts.add(textOf(markup))
  }

  function moveMarkupsWithView(formerAspect: number, aspect: number, quadView: ViewKey | '' = '') {
    if (formerAspect === aspect) return
    // The keyboard comes up while a text is written and goes when it stands.
    const places: Partial<MarkupRecord>[] = [...state.markupRecords, state.markupDialogPoint ?? {}]
    // Enlarged markups have no screenQuadView, so they move along with the single view.
    const moved = places.filter(({ screenQuadView = '' }) => screenQuadView === quadView)
    keepStored(() => {
      for (const place of moved) {
        Object.assign(place, moveWithView(place, formerAspect, aspect))
        if (place.drawnIn) place.drawnIn = reshapeView(place.drawnIn, aspect)
      }
    })
  }

  // Replaces all that was noted for this holder. The texts come from the list, looked up by id, so
  // an id that isn't in it leaves nothing.
  function noteStoredMarkups(markups: readonly Pick<MarkupRecord, 'id'>[], holder: MarkupHolder) {
    const ids = new Set(markups.map(({ id }) => id))
    storedTexts[holder] = new Set(state.markupRecords.filter(({ id }) => ids.has(id)).map(textOf))
  }

  const isMarkupStored = (markup: MarkupRecord, holder?: MarkupHolder) =>
    (holder ? [holder] : markupHolders).some((one) => storedTexts[one].has(textOf(markup)))

  function textBeingWritten(): string {
    const isWriting = state.markupDialogPoint !== null && isShown(ui.markupTextDialog)
    return isWriting ? ui.markupTextInput.value.trim() : ''
  }

  // One holder of the two is enough for a markup, and an empty list has nothing unsaved.
  const hasUnsavedMarks = () =>
    textBeingWritten() !== '' || !state.markupRecords.every((markup) => isMarkupStored(markup))

  // The function is handed over, not its present answer, so each call judges the list as it is
  // then.
  shell.countAsWork({ 标记和测量: hasUnsavedMarks })
  return {
    addMarkups,
    removeMarkups,
    replaceMarkup,
    drawStroke,
    writeTextAt,
    assignMarkups,
    noteDrawnIn,
    restoreMarkups,
    fitMarkups,
    keepStored,
    enlargeMarkups,
    returnEnlargedMarkups,
    moveMarkupsWithView,
    noteStoredMarkups,
    isMarkupStored,
    textBeingWritten,
    hasUnsavedMarks,
  } satisfies Module
}
