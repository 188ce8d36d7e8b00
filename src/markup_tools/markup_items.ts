/*
 * Turns the plans of a markup, already in CSS pixels, into SVG nodes. drawMarkupItem picks the way
 * by kind: strokes, texts in a plane, dots and other texts. Visible shapes come first and their
 * tagged hit shapes after them, because later SVG siblings lie on top and get the press. From the
 * tags the drag learns which markup was pressed and in which role.
 */
import type { ScreenPoint } from '../base/geometry/points.ts'
import { isStroke, type MarkupRecord } from '../base/markup/markup_record.ts'
import { toPixels } from '../base/view/view_projection.ts'
import type { MarkupDragRole } from '../mark_list/core/markup_drag.ts'
import type { MarkupPlaces } from '../mark_list/markup_places.ts'
import type { LabelSurface } from '../measure/records.ts'
import type { App } from './app.ts'
import { markupColors } from './core/markup_colors.ts'
import type { LabelPlan, MarkupPlans, StrokePlan, TextPlan } from './markup_plan.ts'
import { circleAt, createSvgElement, lineBetween, pointList, textBlock } from './svg.ts'

/** Distance of the rotate handle from the text's origin, and where its line begins. */
const rotateHandleDistance = 50
const rotateLineStart = 12

/** Draws arrows, leaders, texts and dots, with what a finger can take hold of. */
export function createMarkupItems(
  { session }: App,
  places: MarkupPlaces,
  { planStroke, planLabel }: MarkupPlans,
) {
  // Handles belong to one markup, so with two or more selected none of them shows any.
  const isOnlySelected = ({ id }: MarkupRecord) => {
    const { selectedMarkupIds } = session.markList
    return selectedMarkupIds.size === 1 && selectedMarkupIds.has(id)
  }

  /** Null for what the camera can't show. */
  function drawMarkupItem(markup: MarkupRecord, view: LabelSurface): SVGElement[] | null {
    if (isStroke(markup)) {
      const plan = planStroke(markup, view)
      return plan && drawStroke(markup, plan)
    }
    // The text is part of the scene; what is drawn here only marks its place for the buttons of the selection.
    if (markup.anchorMode === 'plane') {
      // The unfilled circle of radius 24 gives the place a box of 48 by 48 pixels. It has no tag,
      // so a press on it starts no drag.
      const place = places.textPlace(markup, view)
      return place && [circleAt(toPixels(place, view), 24, { fill: 'none' })]
    }
    const plan = planLabel(markup, view)
    if (!plan) return null
    const nodes = plan.capsule ? drawDot(markup, plan, plan.capsule) : drawText(markup, plan)
    // SVG applies this list from right to left: the nodes turn about their own origin and are then
    // moved. At a rotation of 90 the rotate handle, drawn at (0, -50), ends 50 pixels to the right
    // of the origin.
    const transform = `translate(${plan.origin.x} ${plan.origin.y}) rotate(${plan.rotation})`
    // The anchor stays outside the turned group, as its points are already pixels of the view, and
    // comes first so that the text covers its line.
    return [...drawAnchor(plan), createSvgElement('g', { transform }, ...nodes)]
  }

  // The shaft stops at the neck of the head, but the hit line runs from end to end, so the head
  // can be grabbed too.
  function drawStroke(markup: MarkupRecord, { color, ends, shaft, head, caption }: StrokePlan): SVGElement[] {
    const [start, end] = ends
    const nodes: SVGElement[] = [
      lineBetween(...shaft, { class: 'markup-line', stroke: color }),
      createSvgElement('polygon', { class: 'markup-arrow-head', points: pointList(head), fill: color }),
      ...(caption ? [textOf(caption, color)] : []),
      hitTarget(lineBetween(start, end, { class: 'markup-hit' }), markup, 'move'),
    ]
    // The handles come after the hit line and so win the press where they overlap it, each tagged
    // with its own end.
    if (!isOnlySelected(markup)) return nodes
    return [
      ...nodes,
      lineBetween(start, end, { class: 'markup-selection-line' }),
      ...drawHandle(markup, start, 'start'),
      ...drawHandle(markup, end, 'end'),
    ]
  }

  function drawText(markup: MarkupRecord, plan: LabelPlan): SVGElement[] {
    const text = textOf(plan.text, plan.color)
    // Cloned before the tags are set, so only the copy on top carries them.
    const hit = text.cloneNode(true) as SVGTextElement
    hit.classList.add('markup-text-hit')
    const nodes = [text, hitTarget(hit, markup, 'move')]
    return isOnlySelected(markup) ? [...nodes, ...drawRotateHandle(markup)] : nodes
  }

  return { drawMarkupItem }
}

export type MarkupItems = ReturnType<typeof createMarkupItems>

/**
 * Background and hit shape share one box, counted from the dot's centre, so left and top are
 * negative. The shadow shrinks with the strokes: a decorationScale of 0.5 gives 0 1px 2.5px. A dot
 * gets no rotate handle, even when it alone is selected.
 */
function drawDot(
  markup: MarkupRecord,
  { color, text }: LabelPlan,
  { left, top, right, bottom, radius, borderWidth }: NonNullable<LabelPlan['capsule']>,
): SVGElement[] {
  const box = { x: left, y: top, width: right - left, height: bottom - top, rx: radius }
  const capsule = createSvgElement('rect', {
    ...box,
    class: 'markup-dot-bg',
    fill: markupColors.ground,
    stroke: markupColors.dotBorder,
    'stroke-width': borderWidth,
    style: `--shadow: 0 ${2 * text.decorationScale}px ${5 * text.decorationScale}px`,
  })
  const hit = createSvgElement('rect', { ...box, class: 'markup-text-hit' })
  return [capsule, textOf(text, color), hitTarget(hit, markup, 'move')]
}

/**
 * Without an anchor the list is empty, which the caller can spread. The disc comes second and
 * covers the end of the line.
 */
function drawAnchor({ color, origin, anchor }: LabelPlan): SVGElement[] {
  if (!anchor) return []
  const { place, lineWidth, radius, rimWidth } = anchor
  return [
    lineBetween(place, origin, { stroke: color, 'stroke-width': lineWidth }),
    circleAt(place, radius, { fill: color, stroke: markupColors.ground, 'stroke-width': rimWidth }),
  ]
}

/**
 * Spreading false adds nothing, so a text that isn't centred gets neither of the two alignment
 * attributes.
 */
function textOf(
  { lines, place, isCentered, fontSize, lineHeight, decorationScale }: TextPlan,
  color: string,
) {
  return textBlock(lines, place, lineHeight, {
    class: 'markup-text',
    fill: color,
    stroke: markupColors.letterOutline,
    'font-size': fontSize,
    'stroke-width': 3 * decorationScale,
    ...(isCentered && { 'text-anchor': 'middle', 'dominant-baseline': 'central' }),
  })
}

/**
 * The circle to press is 46 pixels across, around a visible one of 16.
 */
function drawHandle(markup: MarkupRecord, place: ScreenPoint, role: MarkupDragRole): SVGElement[] {
  return [
    circleAt(place, 8, { class: 'markup-handle' }),
    hitTarget(circleAt(place, 23, { class: 'markup-handle-hit' }), markup, role),
  ]
}

/**
 * Drawn inside the turned group, so it turns with the text. Its hit circle reaches from y -74 to
 * -26 and stays clear of the origin.
 */
function drawRotateHandle(markup: MarkupRecord): SVGElement[] {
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
  // Becomes the attribute data-markup-id, which the drag looks for with closest.
  target.dataset['markupId'] = id
  target.dataset['markupRole'] = role
  return target
}
