/*
 * Turns one markup into SVG elements in the pixels of a view. Strokes are drawn between their two
 * projected ends, while texts and dots are drawn around an origin of their own and then moved and
 * turned as a group. What is seen and what takes a press are separate elements, and the latter
 * carry the id and the role of the drag. Handles appear only while a markup is the only one
 * selected.
 */
import { labelLineHeight, markupFontWeight } from '../../measure/core/label_font.ts'
import {
  arrowHeadTriangle,
  decorationScale,
  markupFontSizePx,
  type ScreenPoint,
} from '../../measure/core/size_scale.ts'
import type { LabelBox } from '../../measure/records.ts'
import type { App } from '../app.ts'
import { captionPlace } from '../core/label_geometry.ts'
import type { MarkupDragRole } from '../core/markup_drag.ts'
import { fallbackMarkupColor, isModelAnchored, isStroke } from '../core/markup_record.ts'
import { toPixels } from '../core/view_projection.ts'
import type { MarkupRecord, MarkupView } from '../records.ts'
import type { MarkupPlaces } from './markup_places.ts'
import { circleAt, createSvgElement, lineBetween, pointList, textBlock } from './svg.ts'

/** Distance of the rotate handle from the text's origin, and where its line begins. */
const rotateHandleDistance = 50
const rotateLineStart = 12

/** Draws arrows, leaders, texts and dots, with what a finger can take hold of. */
export function createMarkupItems({ session, measure }: App, places: MarkupPlaces) {
  const isOnlySelected = ({ id }: MarkupRecord) => {
    const { selectedMarkupIds } = session.field
    return selectedMarkupIds.size === 1 && selectedMarkupIds.has(id)
  }

  /** Null for what the camera can't show. */
  function drawMarkupItem(markup: MarkupRecord, view: MarkupView): SVGElement[] | null {
    if (isStroke(markup)) {
      const ends = places.strokeEnds(markup, view)
      // Ends that can't be placed in the view pass on as null, and nothing is drawn.
      return ends && drawStroke(markup, toPixels(ends[0], view), toPixels(ends[1], view), view)
    }
    const place = places.textPlace(markup, view)
    if (!place) return null
    const origin = toPixels(place, view)
    // The text is part of the scene; what is drawn here only marks its place for the buttons of the selection.
    if (markup.anchorMode === 'plane') return [circleAt(origin, 24, { fill: 'none' })]
    const nodes = markup.type === 'dot' ? drawDot(markup) : drawText(markup)
    // SVG applies the right-hand part first: the nodes turn about their own zero point and are
    // then moved. In the other order they would swing around the corner of the layer.
    const transform = `translate(${origin.x} ${origin.y}) rotate(${markup.rotation ?? 0})`
    const turned = createSvgElement('g', { transform }, ...nodes)
    // The line to the anchor is already in pixels of the view, so it stays outside the turned
    // group. Coming first, it lies below the text.
    return markup.type === 'dot' ? [turned] : [...drawModelAnchor(markup, origin, view), turned]
  }

  /** The ends in the order of the record: an arrow points to the second one, a leader to the first. */
  function drawStroke(
    markup: MarkupRecord,
    start: ScreenPoint,
    end: ScreenPoint,
    view: MarkupView,
  ): SVGElement[] {
    const isLeader = markup.type === 'leader'
    const [tail, tip] = isLeader ? [end, start] : [start, end]
    const color = markup.color || fallbackMarkupColor
    // Corners 1 and 2 are the base of the head. With them at (88, 5) and (88, -5), the line ends
    // between them at (88, 0).
    const head = arrowHeadTriangle(tail, tip, markup)
    // Up to the head only, or the line's round end would blunt the tip.
    const neck = { x: (head[1].x + head[2].x) / 2, y: (head[1].y + head[2].y) / 2 }
    const nodes: SVGElement[] = [
      lineBetween(tail, neck, { class: 'markup-line', stroke: color }),
      createSvgElement('polygon', { class: 'markup-arrow-head', points: pointList(head), fill: color }),
    ]
    if (isLeader && markup.text) {
      // A leader's box begins at 0, so its right edge is the full width of the caption.
      const size = { width: textBox(markup).right, fontSize: markupFontSizePx(markup) }
      nodes.push(textOf(markup, captionPlace(end, tip, size, view.width)))
    }
    // Unlike the visible line, this one runs the whole way between the ends, so the head can be
    // pressed too.
    nodes.push(hitTarget(lineBetween(start, end, { class: 'markup-hit' }), markup, 'move'))
    if (!isOnlySelected(markup)) return nodes
    // Handles come after the line that moves the stroke: what is drawn later lies on top, so a
    // press near an end takes the handle.
    return [
      ...nodes,
      lineBetween(start, end, { class: 'markup-selection-line' }),
      ...drawHandle(markup, start, 'start'),
      ...drawHandle(markup, end, 'end'),
    ]
  }

  function drawText(markup: MarkupRecord): SVGElement[] {
    const text = textOf(markup, { x: 0, y: 0 })
    // A copy of the text has the same lines at the same places, so the area to press follows the
    // words.
    const hit = text.cloneNode(true) as SVGTextElement
    hit.classList.add('markup-text-hit')
    const nodes = [text, hitTarget(hit, markup, 'move')]
    return isOnlySelected(markup) ? [...nodes, ...drawRotateHandle(markup)] : nodes
  }

  function drawDot(markup: MarkupRecord): SVGElement[] {
    const scale = decorationScale(markup)
    const { left, top, right, bottom } = textBox(markup)
    const box = {
      x: left,
      y: top,
      width: right - left,
      height: bottom - top,
      rx: 0.7 * markupFontSizePx(markup),
    }
    const capsule = createSvgElement('rect', {
      ...box,
      class: 'markup-dot-bg',
      'stroke-width': 1.5 * scale,
      style: `--shadow: 0 ${2 * scale}px ${5 * scale}px`,
    })
    const text = textOf(markup, { x: 0, y: -extraHeight(markup) / 2 })
    text.setAttribute('text-anchor', 'middle')
    text.setAttribute('dominant-baseline', 'central')
    const hit = createSvgElement('rect', { ...box, class: 'markup-text-hit' })
    return [capsule, text, hitTarget(hit, markup, 'move')]
  }

  /** In CSS pixels from the origin: the centre of a dot's capsule, the start of a text's first baseline. */
  function textBox(markup: MarkupRecord): LabelBox {
    const fontSize = markupFontSizePx(markup)
    const { width } = measure.measureLabelText(linesOf(markup), fontSize, markupFontWeight)
    // The first line reaches one font size above its baseline and a quarter below: at 20 px, one
    // line spans -20 to 5.
    if (markup.type !== 'dot')
      return { left: 0, top: -fontSize, right: width, bottom: 0.25 * fontSize + extraHeight(markup) }
    const [halfWidth, halfHeight] = [width / 2 + 0.55 * fontSize, 0.74 * fontSize + extraHeight(markup) / 2]
    return { left: -halfWidth, top: -halfHeight, right: halfWidth, bottom: halfHeight }
  }

  /** Shows which point of the model a text belongs to. */
  function drawModelAnchor(markup: MarkupRecord, origin: ScreenPoint, view: MarkupView): SVGElement[] {
    // False without an anchor in the model, null when the anchor has no place in this view; either
    // way the text stands without a line.
    const place = isModelAnchored(markup) && places.anchorPlace(markup, view)
    if (!place) return []
    const anchor = toPixels(place, view)
    const color = markup.color || fallbackMarkupColor
    const scale = decorationScale(markup)
    return [
      lineBetween(anchor, origin, { stroke: color, 'stroke-width': 1.5 * scale }),
      circleAt(anchor, 3.25 * scale, { class: 'markup-anchor', fill: color, 'stroke-width': 1.25 * scale }),
    ]
  }

  return { drawMarkupItem, textBox }
}

export type MarkupItems = ReturnType<typeof createMarkupItems>

/**
 * A missing text counts as one empty line, so the extra height is 0 and never negative.
 */
const linesOf = ({ text = '' }: MarkupRecord) => text.split('\n')

/** Of the lines after the first. */
const extraHeight = (markup: MarkupRecord) =>
  (linesOf(markup).length - 1) * labelLineHeight * markupFontSizePx(markup)

function textOf(markup: MarkupRecord, place: ScreenPoint): SVGTextElement {
  const fontSize = markupFontSizePx(markup)
  return textBlock(linesOf(markup), place, fontSize * labelLineHeight, {
    class: 'markup-text',
    fill: markup.color || fallbackMarkupColor,
    'font-size': fontSize,
    'stroke-width': 3 * decorationScale(markup),
  })
}

function drawHandle(markup: MarkupRecord, place: ScreenPoint, role: MarkupDragRole): SVGElement[] {
  // These radii don't grow with the markup's size: the circle seen is 16 px across, the one to
  // press 46.
  return [
    circleAt(place, 8, { class: 'markup-handle' }),
    hitTarget(circleAt(place, 23, { class: 'markup-handle-hit' }), markup, role),
  ]
}

function drawRotateHandle(markup: MarkupRecord): SVGElement[] {
  // Measured inside the text's turned group, so the handle goes round with it: at 90 degrees it
  // stands 50 px to the right of the origin.
  const handle = { x: 0, y: -rotateHandleDistance }
  return [
    lineBetween({ x: 0, y: -rotateLineStart }, handle, { class: 'markup-selection-line' }),
    circleAt(handle, 9, { class: 'markup-rotate-handle' }),
    hitTarget(circleAt(handle, 24, { class: 'markup-handle-hit' }), markup, 'rotate'),
  ]
}

/** Marks what a press can take hold of. */
function hitTarget<Target extends SVGElement>(
  target: Target,
  { id }: MarkupRecord,
  role: MarkupDragRole,
): Target {
  // Written as data-markup-id and data-markup-role on the element itself, which is handed back so
  // that the call can stand in a list of nodes.
  target.dataset['markupId'] = id
  target.dataset['markupRole'] = role
  return target
}
