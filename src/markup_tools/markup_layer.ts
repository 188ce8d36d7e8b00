import type { MarkupRecord } from '../base/markup/markup_record.ts'
import type { MarkupPlaces } from '../mark_list/markup_places.ts'
import type { LabelSurface } from '../measure/records.ts'
import type { App, Module } from './app.ts'
import type { DraftItems } from './draft_items.ts'
import { inLayers, type MarkupDrawing, type MarkupTargets, type ShownMarks } from './markup_drawing.ts'
import type { MarkupToolbar } from './markup_toolbar.ts'
import type { PlanarMarkups } from './planar_markups.ts'
import type { QuadMarkupOverlay } from './quad_markup_overlay.ts'
import type { RestingLabelViews } from './resting_labels.ts'
import { changeChildren } from './svg.ts'

/** The drawing over the single view. Every change of a markup, the selection or the camera makes it anew. */
export function createMarkupLayer(
  { ui, session, display, measure }: App,
  places: MarkupPlaces,
  targets: MarkupTargets,
  resting: RestingLabelViews,
  parts: MarkupDrawing & DraftItems & MarkupToolbar & PlanarMarkups & QuadMarkupOverlay,
) {
  let waitingFrame = 0
  const shownMarks: ShownMarks = new Map()

  function redrawMarkupLayer() {
    cancelAnimationFrame(waitingFrame)
    waitingFrame = 0
    // All others lie over the model, which need not be drawn again for them.
    if (parts.syncPlanarMarkups()) display.overlayChanged()
    const { quadViewActive } = session.views
    changeChildren(ui.markupItems, quadViewActive ? [] : drawEverything())
    if (quadViewActive) parts.redrawQuadViewMarkups()
    parts.refreshMarkupToolbar()
  }

  /** One redraw for all the changes until the next frame. */
  function scheduleMarkupRedraw() {
    waitingFrame ||= requestAnimationFrame(redrawMarkupLayer)
  }

  /** For a markup that a finger drags: the others stay as they are. */
  function redrawMarkup(markup: MarkupRecord) {
    const before = targets.get(markup.id)
    const [drawn] = parts.drawMarkups([markup], layerSurface())
    if (drawn) {
      before?.replaceWith(drawn.element)
      targets.set(markup.id, drawn.target)
    }
    parts.refreshMarkupToolbar()
  }

  function drawEverything(): SVGElement[] {
    const surface = layerSurface()
    const drawn = parts.drawMarkups(places.markupsIn(), surface, shownMarks)
    targets.clear()
    for (const { id, target } of drawn) targets.set(id, target)
    return [...inLayers(drawn), ...parts.drawDraftPoints(surface), ...parts.drawSnapPreview()]
  }

  function layerSurface(): LabelSurface {
    const [safe, taken] = [measure.labelSafeArea(), [measure.stepGuideArea()]]
    const view = places.layerView()
    return { ...view, pixelScale: 1, safe, taken, resting: resting.labelsIn('single', view.camera) }
  }

  return { redrawMarkupLayer, scheduleMarkupRedraw, redrawMarkup } satisfies Module
}
