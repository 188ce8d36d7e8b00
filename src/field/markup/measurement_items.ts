/*
 * Turns the plan of a measurement mark, in which points, colours and sizes are already settled,
 * into SVG elements. Figure, leader and label are built apart and then sorted into two parts: what
 * is merely drawn, and the group that stands for the label.
 */
import { markupColors } from '../core/markup_colors.ts'
import type { MarkLeader, MeasurementMarkPlan } from './measurement_mark_plan.ts'
import { circleAt, createSvgElement, pointList, textBlock } from './svg.ts'

/** A tap is compared with the label, to which the lines of a mark smaller than it belong. */
export interface MeasurementMarkDrawing {
  readonly lines: readonly SVGElement[]
  readonly label: SVGElement
}

/** Draws a planned measurement mark for the markup layer. */
export function drawMeasurementMark(plan: MeasurementMarkPlan): MeasurementMarkDrawing {
  const { color, paths, pathWidth, dash, leader, capsule } = plan
  // SVG takes the dashes as one list, so 4 and 2 become "4 2"; a plan without dashes gives a solid
  // line.
  const lines = paths.map((path) =>
    createSvgElement('polyline', {
      class: 'markup-line',
      points: pointList(path),
      stroke: color,
      'stroke-width': pathWidth,
      'stroke-dasharray': dash?.join(' ') ?? 'none',
    }),
  )
  const leaderParts = leader ? drawLeader(leader, plan) : []
  // SVG paints in document order, so the capsule has to come before the text. A folded label is
  // the dot alone.
  const labelParts =
    plan.label.form === 'folded'
      ? [drawFolded(plan)]
      : [...(capsule ? [drawCapsule(plan)] : []), drawLabelText(plan)]
  // Lines that join the label go into its group first, so that the label is painted over them. The
  // leader stays out in both cases, as the box of the group would otherwise grow by its length.
  return plan.label.besideFigure
    ? { lines: leaderParts, label: createSvgElement('g', {}, ...lines, ...labelParts) }
    : { lines: [...lines, ...leaderParts], label: createSvgElement('g', {}, ...labelParts) }
}

function drawLeader({ points, arrow }: MarkLeader, { color, label }: MeasurementMarkPlan): SVGElement[] {
  const { leaderStrokeWidthPx, anchorRadiusPx } = label.metrics
  const line = createSvgElement('polyline', {
    class: 'markup-line',
    points: pointList(points),
    stroke: color,
    'stroke-width': leaderStrokeWidthPx,
  })
  // The first point of the leader is the anchored end. Without an arrow it gets a dot, whose rim
  // in the ground colour sets it off from what lies beneath.
  const end = arrow
    ? createSvgElement('polygon', { class: 'markup-radius-arrow', points: pointList(arrow), fill: color })
    : circleAt(points[0], anchorRadiusPx, {
        fill: color,
        stroke: markupColors.ground,
        'stroke-width': leaderStrokeWidthPx,
      })
  return [line, end]
}

/** A dot says that there is a number, which shows when one comes closer or taps it. */
function drawFolded({ color, label: { left, top, right, bottom } }: MeasurementMarkPlan): SVGElement {
  const center = { x: (left + right) / 2, y: (top + bottom) / 2 }
  // Half of a stroke lies outside its circle, so the radius is shortened by half the rim. A label
  // 20 wide gets a rim of 4 and a radius of 8, and 8 + 2 is again half the width.
  const rimWidth = (right - left) / 5
  return circleAt(center, (right - left - rimWidth) / 2, {
    class: 'markup-folded-label',
    fill: markupColors.ground,
    stroke: color,
    'stroke-width': rimWidth,
  })
}

/**
 * A corner radius of half the height rounds the ends to half circles. The border width is set in
 * any case, but has no effect while the stroke is none.
 */
function drawCapsule({ capsule, label }: MeasurementMarkPlan): SVGElement {
  const { left, top, right, bottom, metrics } = label
  const { capsuleBorderWidthPx, shadowOffsetYPx, shadowBlurPx } = metrics
  return createSvgElement('rect', {
    class: 'markup-coordinate-capsule',
    fill: markupColors.ground,
    stroke: capsule === 'bordered' ? markupColors.angleBorder : 'none',
    x: left,
    y: top,
    width: right - left,
    height: bottom - top,
    rx: (bottom - top) / 2,
    'stroke-width': capsuleBorderWidthPx,
    style: `--shadow: 0 ${shadowOffsetYPx}px ${shadowBlurPx}px`,
  })
}

/**
 * On a capsule the text has a colour of its own; without one it takes that of the mark.
 */
function drawLabelText({ color, capsule, label }: MeasurementMarkPlan): SVGElement {
  const { lines, textX, baseline, lineHeight, fontSize, fontWeight, metrics } = label
  return textBlock(lines, { x: textX, y: baseline }, lineHeight, {
    class: 'markup-text',
    fill: capsule ? markupColors.capsuleText : color,
    stroke: markupColors.letterOutline,
    'font-size': fontSize,
    'stroke-width': metrics.textStrokeWidthPx,
    style: `font-weight: ${fontWeight}`,
  })
}
