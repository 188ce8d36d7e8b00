import { isFixedOnScreen, type MarkedComponent, type MarkupRecord } from '../base/markup/markup_record.ts'
import { copyAsJson } from '../base/storage/stored_values.ts'
import type { MarkedView } from '../base/view/named_view_record.ts'
import { VIEW_KEYS, type ViewKey } from '../base/view/view_keys.ts'
import { normalizeMarkupAnchor } from '../mark_list/core/markup_plane.ts'
import type { App, Module } from './app.ts'

/**
 * Which view a mark belongs to. What is fixed on the screen points at a panel in one view only: so every such mark knows the view
 * that it was drawn in, and is seen in no other. Issues, snapshots, pictures and the list of what waits go by that, whatever is
 * looked at when they are made.
 */
export function createMarkedViews(app: App) {
  const { session, markList } = app
  const { viewNow, isSeenIn, seenNow, isSeen } = markList.places

  const fixedMarks = () => session.markList.markupRecords.filter(isFixedOnScreen)
  const marksOnScreen = () => fixedMarks().filter(seenNow())

  /** Empty for the single view. */
  function activeView(): ViewKey | '' {
    const { quadViewActive, activeQuadView } = session.views
    return quadViewActive ? activeQuadView : ''
  }

  /** The view on the screen. A hair beside that of the marks in it, it is the same. */
  function viewOnScreen(key = activeView()): MarkedView {
    return marksIn(key).find(({ drawnIn }) => drawnIn)?.drawnIn ?? viewNow(key)
  }

  const marksIn = (key: ViewKey | '') => fixedMarks().filter((markup) => isSeenIn(markup, key || undefined))

  /** A new mark belongs to the view that it is seen in. */
  function noteMarkedViews() {
    for (const key of session.views.quadViewActive ? VIEW_KEYS : ['' as const]) {
      const marks = marksIn(key)
      if (marks.length > 0) markList.noteDrawnIn(marks, viewOnScreen(key))
    }
  }

  const isLoose = (markup: MarkupRecord) => !markList.isMarkupStored(markup, 'issue')

  /** The one that was drawn last: in the view that is worked in, else in another one on the screen, else in one behind it. */
  function lastOf(marks: readonly MarkupRecord[]): MarkupRecord | undefined {
    const key = activeView() || undefined
    return (
      marks.findLast((markup) => isSeenIn(markup, key)) ??
      marks.findLast((markup) => isSeen(markup)) ??
      marks.at(-1)
    )
  }

  /** An issue has one view: that of its marks, whatever is looked at now. Out of sight may also be what was drawn for none. */
  function viewOfIssue(component: MarkedComponent | null): MarkedView {
    const isAbout = (markup: MarkupRecord) => !component?.id || !!markup.component
    return (
      lastOf(fixedMarks().filter((markup) => isLoose(markup) && isAbout(markup)))?.drawnIn ?? viewOnScreen()
    )
  }

  /** A picture shows one of the four views: one with marks. */
  function viewOfPicture(): ViewKey {
    const marked = lastOf(marksOnScreen().filter(isLoose)) ?? lastOf(marksOnScreen())
    return (marked?.screenQuadView as ViewKey | '' | undefined) || session.views.activeQuadView
  }

  const belongsTo = (markup: MarkupRecord, view: MarkedView) =>
    !isFixedOnScreen(markup) || JSON.stringify(markup.drawnIn) === JSON.stringify(view)

  /** What nobody saved, and nobody sees in the single view. */
  const hiddenMarks = () => fixedMarks().filter((markup) => isLoose(markup) && !isSeenIn(markup))

  /** What nobody saved, and nobody sees. Those of an earlier version's snapshot know no view: they are seen in the four views. */
  const marksOutOfSight = () =>
    fixedMarks().filter((markup) => markup.drawnIn && isLoose(markup) && !isSeen(markup))

  /** For a snapshot, of all markups. */
  function copyMarkupsWithView(): MarkupRecord[] {
    noteMarkedViews()
    return copyWithView(session.markList.markupRecords, viewOnScreen())
  }

  /** As they are stored together with a view. What normalising adds belongs to the copy, not to the markup on the screen. */
  function copyWithView(markups: readonly MarkupRecord[], view: MarkedView): MarkupRecord[] {
    return copyAsJson(markups, []).map((markup) => {
      if (belongsTo(markup, view)) {
        delete markup.drawnIn
        delete markup.screenQuadView
        delete markup.enlarged
      }
      return normalizeMarkupAnchor(markup)
    })
  }

  return {
    viewNow,
    viewOnScreen,
    marksOnScreen,
    marksOutOfSight,
    noteMarkedViews,
    viewOfIssue,
    viewOfPicture,
    belongsTo,
    hiddenMarks,
    copyWithView,
    copyMarkupsWithView,
  } satisfies Module
}

export type MarkedViews = ReturnType<typeof createMarkedViews>
