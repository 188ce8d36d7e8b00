import type { ScreenPoint } from '../base/geometry/points.ts'
import {
  isFixedOnScreen,
  isModelAnchored,
  type MarkupRecord,
  offsetFromAnchor,
} from '../base/markup/markup_record.ts'
import type { MarkedView } from '../base/view/named_view_record.ts'
import { VIEW_KEYS, type ViewKey } from '../base/view/view_keys.ts'
import { type MarkupView, projectToView } from '../base/view/view_projection.ts'
import type { App } from './app.ts'
import { isSameView } from './core/issue_view.ts'
import { resolvePlaneMarkupAnchor } from './core/markup_plane.ts'

/** Where the markups stand in a view now, as fractions of it. What is bound to an object of the model follows it. */
export function createMarkupPlaces({ ui, session, navigation, views, markList }: App) {
  /** In one of the four views, else in the single one; with the arrow that is being drawn. */
  function markupsIn(view?: ViewKey): MarkupRecord[] {
    const { markupRecords, markupStrokeDraft } = session.markList
    return [...markupRecords, ...(markupStrokeDraft ? [markupStrokeDraft] : [])].filter(seenIn(view))
  }

  /** Of the single view, without a key. */
  function viewNow(key: ViewKey | '' = ''): MarkedView {
    const { position, target, up, fov, projection, orthographicVisibleHeight, aspect } =
      navigation.currentCameraAsNamedView('', '', key)
    const view = key || session.views.singleViewPreset
    return { position, target, fov, view, projection, orthographicVisibleHeight, up, aspect }
  }

  /**
   * What stands on the screen would point at something else in another view, also in a picture of that: it leaves with its view, and
   * comes back with it. The answer is good for many markups, as long as nothing moves.
   */
  function seenIn(view?: ViewKey): (markup: MarkupRecord) => boolean {
    let now: MarkedView | undefined
    return (markup) => {
      const { screenQuadView, enlarged, drawnIn } = markup
      if (!isFixedOnScreen(markup)) return true
      if ((screenQuadView || undefined) !== view) return false
      if (!drawnIn) return !enlarged || enlarged.view === session.views.singleViewPreset
      now ??= viewNow(view)
      return isSameView(drawnIn, now)
    }
  }

  const isSeenIn = (markup: MarkupRecord, view?: ViewKey) => seenIn(view)(markup)

  /** In any of the views that are shown now. */
  function seenNow(): (markup: MarkupRecord) => boolean {
    const views = session.views.quadViewActive ? VIEW_KEYS : [undefined]
    const seenInEach = views.map(seenIn)
    return (markup) => seenInEach.some((isSeenThere) => isSeenThere(markup))
  }

  const isSeen = (markup: MarkupRecord) => seenNow()(markup)

  /** The single view, which the markup layer covers. */
  function layerView(): MarkupView {
    const camera = session.views.activeCamera
    camera.updateMatrixWorld()
    const { clientWidth, clientHeight } = ui.markupLayer
    return { camera, width: Math.max(1, clientWidth), height: Math.max(1, clientHeight) }
  }

  /** The single view, or the active one of the four. */
  function activeView(): MarkupView {
    const context = views.activeInteractionContext()
    if (!context?.quad) return layerView()
    context.camera.updateMatrixWorld()
    return { camera: context.camera, width: context.rect.width, height: context.rect.height }
  }

  /** The point that a markup belongs to; null when the camera can't show it. */
  function anchorPlace(markup: MarkupRecord, view: MarkupView): ScreenPoint | null {
    if (isModelAnchored(markup))
      return projectToView(markList.bindingWorldPoint(markup.worldBinding, markup.worldPoint), view)
    const plane = resolvePlaneMarkupAnchor(markup)
    return plane && projectToView(plane.anchor, view)
  }

  /** Origin of a text, centre of a dot. */
  function textPlace(markup: MarkupRecord, view: MarkupView): ScreenPoint | null {
    const { x = 0, y = 0, offsetX = 0, offsetY = 0 } = markup
    if (markup.anchorMode !== 'model' && markup.anchorMode !== 'plane') return { x, y }
    const anchor = anchorPlace(markup, view)
    return anchor && { x: anchor.x + offsetX, y: anchor.y + offsetY }
  }

  /** The ends of an arrow or leader in the order of the record: tail and head of an arrow, tip and text of a leader. */
  function strokeEnds(markup: MarkupRecord, view: MarkupView): [start: ScreenPoint, end: ScreenPoint] | null {
    const { x1 = 0, y1 = 0, x2 = x1, y2 = y1 } = markup
    if (!isModelAnchored(markup))
      return [
        { x: x1, y: y1 },
        { x: x2, y: y2 },
      ]
    const tip = anchorPlace(markup, view)
    const offset = offsetFromAnchor(markup)
    return tip && [tip, { x: tip.x + offset.x, y: tip.y + offset.y }]
  }

  return {
    viewNow,
    markupsIn,
    isSeenIn,
    seenNow,
    isSeen,
    layerView,
    activeView,
    anchorPlace,
    textPlace,
    strokeEnds,
  }
}

export type MarkupPlaces = ReturnType<typeof createMarkupPlaces>
