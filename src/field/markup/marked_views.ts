import { isFixedOnScreen, type MarkupRecord } from '../../base/markup/markup_record.ts'
import { copyAsJson } from '../../base/storage/stored_values.ts'
import type { MarkedView } from '../../base/view/named_view_record.ts'
import { VIEW_KEYS, type ViewKey } from '../../base/view/view_keys.ts'
import type { App } from '../app.ts'
import { normalizeMarkupAnchor } from '../core/markup_plane.ts'
import { createMarkupPlaces } from './markup_places.ts'

/**
 * Which view a mark belongs to. What is fixed on the screen points at a panel in one view only, and there are up to five on the
 * screen and behind it: the single one and each of the four. So every such mark knows the view in which it last pointed right.
 * Issues, snapshots, pictures and the list of what waits go by that.
 */
export function createMarkedViews(app: App) {
  const { session, navigation, field } = app
  const { isSeenIn, isSeen } = createMarkupPlaces(app)

  const fixedMarks = () => session.field.markupRecords.filter(isFixedOnScreen)

  /** Empty for the single view. */
  function activeView(): ViewKey | '' {
    const { quadViewActive, activeQuadView } = session.navigation
    return quadViewActive ? activeQuadView : ''
  }

  function viewNow(key = activeView()): MarkedView {
    const { position, target, up, fov, projection, orthographicVisibleHeight, aspect } =
      navigation.currentCameraAsNamedView('', '', key)
    const view = key || session.navigation.singleViewPreset
    return { position, target, fov, view, projection, orthographicVisibleHeight, up, aspect }
  }

  /** Whatever stands on the screen points right as it stands: the user has just looked at it. */
  function noteMarkedViews() {
    for (const key of session.navigation.quadViewActive ? VIEW_KEYS : ['' as const]) {
      const marks = fixedMarks().filter((markup) => isSeenIn(markup, key || undefined))
      const view = marks.length > 0 ? viewNow(key) : null
      for (const markup of marks) if (view) markup.drawnIn = view
    }
  }

  const isLoose = (markup: MarkupRecord) => !field.isMarkupStored(markup, 'issue')

  /** The one that was drawn last: in the view that is worked in, else in another one on the screen, else in one behind it. */
  function lastOf(marks: readonly MarkupRecord[]): MarkupRecord | undefined {
    const key = activeView() || undefined
    return (
      marks.findLast((markup) => isSeenIn(markup, key)) ??
      marks.findLast((markup) => isSeen(markup)) ??
      marks.at(-1)
    )
  }

  /** An issue has one view: that of its marks. */
  function viewOfIssue(): MarkedView {
    return lastOf(fixedMarks().filter(isLoose))?.drawnIn ?? viewNow()
  }

  /** A picture shows one of the four views: one with marks. */
  function viewOfPicture(): ViewKey {
    const marked = lastOf(fixedMarks().filter(isLoose)) ?? lastOf(fixedMarks().filter(isSeen))
    return (marked?.screenQuadView as ViewKey | '' | undefined) || session.navigation.activeQuadView
  }

  const belongsTo = (markup: MarkupRecord, view: MarkedView) =>
    !isFixedOnScreen(markup) || JSON.stringify(markup.drawnIn) === JSON.stringify(view)

  /** What nobody saved, and nobody sees in the single view. */
  const hiddenMarks = () => fixedMarks().filter((markup) => isLoose(markup) && !isSeenIn(markup))

  /** For a snapshot, of all markups. */
  function copyMarkupsWithView(): MarkupRecord[] {
    noteMarkedViews()
    return copyWithView(session.field.markupRecords, viewNow())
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
    noteMarkedViews,
    viewOfIssue,
    viewOfPicture,
    belongsTo,
    hiddenMarks,
    copyWithView,
    copyMarkupsWithView,
  }
}

export type MarkedViews = ReturnType<typeof createMarkedViews>
