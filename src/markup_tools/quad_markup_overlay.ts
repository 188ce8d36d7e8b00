import type { Camera } from 'three'
import { isMeasurement, isModelAnchored, isStroke, type MarkupRecord } from '../base/markup/markup_record.ts'
import type { QuadViewCell } from '../base/view/quad_layout.ts'
import type { ViewKey } from '../base/view/view_keys.ts'
import type { MarkupPlaces } from '../mark_list/markup_places.ts'
import type { LabelSurface } from '../measure/records.ts'
import type { App, Module } from './app.ts'
import type { DraftItems } from './draft_items.ts'
import { inLayers, type MarkupDrawing, type MarkupTargets, type ShownMarks } from './markup_drawing.ts'
import type { MarkupPlans } from './markup_plan.ts'
import type { MarkupToolbar } from './markup_toolbar.ts'
import type { RestingLabelViews } from './resting_labels.ts'
import { changeAttributes, changeChildren, createSvgElement } from './svg.ts'

/** In CSS pixels: between a text and the edge of its view, and between a text and its point of the model. */
const edgePx = 4
const gapPx = 5

type Cell = Pick<QuadViewCell, 'x' | 'y' | 'width' | 'height'>

interface ShownView {
  readonly camera: Camera
  readonly cell: QuadViewCell
}

/** What is drawn over one of the views. */
interface Picture {
  readonly element: SVGElement
  readonly shownMarks: ShownMarks
}

/**
 * The markups over the four views. Each view shows them with its own camera, cut off at its edge. There is little room, so
 * texts are not turned, keep close to their point of the model and stay inside their view.
 */
export function createQuadMarkupOverlay(
  { ui, session }: App,
  places: MarkupPlaces,
  targets: MarkupTargets,
  resting: RestingLabelViews,
  parts: MarkupPlans & MarkupDrawing & DraftItems & MarkupToolbar,
) {
  /** As their last frame showed them. */
  let shownViews: readonly ShownView[] = []
  const pictures = new Map<ViewKey, Picture>()

  function pictureOf(view: ViewKey): Picture {
    const picture = pictures.get(view) ?? { element: createSvgElement('svg'), shownMarks: new Map() }
    pictures.set(view, picture)
    return picture
  }

  function redrawQuadViewMarkups(views = shownViews) {
    shownViews = views
    if (views.length === 0) return
    const { activeQuadView } = session.views
    targets.clear()
    const cells = views.map(({ camera, cell }) => {
      const surface = { ...surfaceOf(cell, camera), resting: resting.labelsIn(cell.view, camera) }
      const isActive = cell.view === activeQuadView
      const drawn = drawMarkups(
        places.markupsIn(cell.view),
        surface,
        isActive,
        pictureOf(cell.view).shownMarks,
      )
      const snap = isActive ? parts.drawSnapPreview() : []
      return clipTo(cell, pictureOf(cell.view).element, [
        ...drawn,
        ...parts.drawDraftPoints(surface),
        ...snap,
      ])
    })
    changeChildren(ui.quadViewMarkupItems, cells)
    parts.refreshMarkupToolbar()
  }

  /** A markup that shows in several views is tapped in the active one. */
  function drawMarkups(
    markups: readonly MarkupRecord[],
    surface: LabelSurface,
    isActive: boolean,
    shownMarks: ShownMarks,
  ): SVGElement[] {
    const fittedMarkups = markups.map((markup) => fitted(markup, surface))
    const drawn = parts.drawMarkups(fittedMarkups, surface, shownMarks)
    for (const { id, target } of drawn) if (isActive || !targets.has(id)) targets.set(id, target)
    return inLayers(drawn)
  }

  /** The markup as a small view shows it: fixed to the place where its point of the model stands there. */
  function fitted(markup: MarkupRecord, view: LabelSurface): MarkupRecord {
    if (isMeasurement(markup) || markup.anchorMode === 'plane') return markup
    const isBound = isModelAnchored(markup)
    const anchor = isBound ? places.anchorPlace(markup, view) : null
    if (isStroke(markup)) {
      const { worldPoint: _, ...unbound } = markup
      return { ...unbound, ...(anchor && { x1: anchor.x, y1: anchor.y }) }
    }
    // Behind the camera: nothing will be drawn.
    if (isBound && !anchor) return markup
    const gap = anchor && markup.type === 'text' ? gapPx : 0
    const { x = 0, y = 0 } = anchor ?? markup
    const box = parts.textBox(markup, view)
    const left = inside(x * view.width + gap, box.left, box.right, view.width)
    const top = inside(y * view.height - gap, box.top, box.bottom, view.height)
    return { ...markup, anchorMode: 'screen', x: left / view.width, y: top / view.height, rotation: 0 }
  }

  return { redrawQuadViewMarkups } satisfies Module
}

export type QuadMarkupOverlay = ReturnType<typeof createQuadMarkupOverlay>

function surfaceOf({ width, height }: Cell, camera: Camera): LabelSurface {
  const safe = { left: edgePx, top: edgePx, right: width - edgePx, bottom: height - edgePx }
  return { camera, width, height, pixelScale: 1, safe, taken: [] }
}

/** A picture inside the picture has an origin of its own and is cut off at its edge. */
function clipTo(
  { x, y, width, height }: Cell,
  picture: SVGElement,
  nodes: readonly SVGElement[],
): SVGElement {
  changeAttributes(picture, { x, y, width, height })
  changeChildren(picture, nodes)
  return picture
}

/** Moves an origin so that what reaches from `before` to `after` around it lies inside, or at least begins there. */
function inside(origin: number, before: number, after: number, length: number): number {
  return Math.max(edgePx - before, Math.min(origin, length - edgePx - after))
}
