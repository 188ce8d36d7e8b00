import type { ScreenPoint } from '../base/geometry/points.ts'
import { markupColors } from './core/markup_colors.ts'
import type { MeasurementMarkPlan } from './measurement_mark_plan.ts'
import { changeAttributes, circleAt, createSvgElement, pointList, textBlock } from './svg.ts'

/** A mark on the page. While it looks the same, a redraw only moves its parts: most are the same for thousands of frames. */
export interface MarkElements {
  readonly look: string
  /** Below the labels of all marks. */
  readonly lines: SVGElement
  /** The label, to which the lines of a mark smaller than it belong: a tap is compared with it. */
  readonly item: SVGElement
  /** The measured lines, and the dark edge below them: shadows take the browser long, and most of all while the view turns. */
  readonly paths: readonly SVGElement[]
  readonly label: SVGElement
  readonly leader: { readonly line: SVGElement; readonly end: SVGElement } | null
}

/** Draws a planned measurement mark for the markup layer, with the elements that it had before if they still fit. */
export function drawMeasurementMark(
  plan: MeasurementMarkPlan,
  isSelected: boolean,
  before: MarkElements | undefined,
): MarkElements {
  const look = lookOf(plan, isSelected)
  const elements = before?.look === look ? before : createElements(plan, isSelected, look)
  placeElements(elements, plan)
  return elements
}

/** All that the elements depend on, but for their places. */
function lookOf(
  { color, paths, pathWidth, dash, leader, capsule, label }: MeasurementMarkPlan,
  isSelected: boolean,
) {
  const { besideFigure, form, lines, fontSize, fontWeight, metrics } = label
  const { textStrokeWidthPx, leaderStrokeWidthPx, paddingX } = metrics
  const strokes = [
    color,
    paths.length > 0,
    pathWidth,
    dash,
    leader !== null,
    capsule,
    besideFigure,
    isSelected,
  ]
  const text = [form, fontSize, fontWeight, textStrokeWidthPx, leaderStrokeWidthPx, paddingX, ...lines]
  return [...strokes, ...text].join('|')
}

function createElements(plan: MeasurementMarkPlan, isSelected: boolean, look: string): MarkElements {
  const { color, paths, pathWidth, dash, capsule, label } = plan
  const state = isSelected ? ' is-selected' : ''
  const line = createSvgElement('path', {
    class: 'markup-line measured-line',
    stroke: color,
    'stroke-width': pathWidth,
    'stroke-dasharray': dash?.join(' ') ?? 'none',
  })
  const edge = createSvgElement('path', { class: 'measured-line-edge', 'stroke-width': pathWidth + 2 })
  const drawnPaths = paths.length > 0 ? [edge, line] : []
  const leader = plan.leader && createLeader(plan)
  const parts =
    label.form === 'folded'
      ? [drawFolded(plan)]
      : [...(capsule ? [drawCapsule(plan)] : []), drawLabelText(plan)]
  const labelGroup = createSvgElement('g', {}, ...parts)
  const isInItem = label.besideFigure
  const below = [...(isInItem ? [] : drawnPaths), ...(leader ? [leader.line, leader.end] : [])]
  return {
    look,
    lines: createSvgElement('g', { class: `markup-lines${state}` }, ...below),
    item: createSvgElement(
      'g',
      { class: `markup-item${state}` },
      ...(isInItem ? drawnPaths : []),
      labelGroup,
    ),
    paths: drawnPaths,
    label: labelGroup,
    leader,
  }
}

function placeElements({ paths, label, leader }: MarkElements, plan: MeasurementMarkPlan) {
  const d = plan.paths.map((points) => `M${pointList(points)}`).join('')
  for (const path of paths) changeAttributes(path, { d })
  changeAttributes(label, { transform: `translate(${plan.label.left} ${plan.label.top})` })
  if (!leader || !plan.leader) return
  const { points, arrow } = plan.leader
  changeAttributes(leader.line, { points: pointList(points) })
  const [{ x, y }] = points as [ScreenPoint]
  changeAttributes(leader.end, arrow ? { points: pointList(arrow) } : { cx: x, cy: y })
}

function createLeader({ color, leader, label }: MeasurementMarkPlan) {
  const { leaderStrokeWidthPx, anchorRadiusPx } = label.metrics
  const line = createSvgElement('polyline', {
    class: 'markup-line measured-line',
    stroke: color,
    'stroke-width': leaderStrokeWidthPx,
  })
  const end = leader!.arrow
    ? createSvgElement('polygon', { class: 'markup-radius-arrow', fill: color })
    : createSvgElement('circle', {
        r: anchorRadiusPx,
        fill: color,
        stroke: markupColors.ground,
        'stroke-width': leaderStrokeWidthPx,
      })
  return { line, end }
}

/** A dot says that there is a number, which shows when one comes closer or taps it. */
function drawFolded({ color, label: { left, right } }: MeasurementMarkPlan): SVGElement {
  const radius = (right - left) / 2
  const rimWidth = 0.4 * radius
  return circleAt({ x: radius, y: radius }, radius - rimWidth / 2, {
    fill: markupColors.ground,
    stroke: color,
    'stroke-width': rimWidth,
  })
}

function drawCapsule({ capsule, label }: MeasurementMarkPlan): SVGElement {
  const { left, top, right, bottom, metrics } = label
  const { capsuleBorderWidthPx, shadowOffsetYPx, shadowBlurPx } = metrics
  return createSvgElement('rect', {
    class: 'markup-coordinate-capsule',
    fill: markupColors.ground,
    stroke: capsule === 'bordered' ? markupColors.angleBorder : 'none',
    width: right - left,
    height: bottom - top,
    rx: (bottom - top) / 2,
    'stroke-width': capsuleBorderWidthPx,
    style: `--shadow: 0 ${shadowOffsetYPx}px ${shadowBlurPx}px`,
  })
}

function drawLabelText({ color, capsule, label }: MeasurementMarkPlan): SVGElement {
  const { lines, left, top, textX, baseline, lineHeight, fontSize, fontWeight, metrics } = label
  return textBlock(lines, { x: textX - left, y: baseline - top }, lineHeight, {
    class: 'markup-text',
    fill: capsule ? markupColors.capsuleText : color,
    stroke: markupColors.letterOutline,
    'font-size': fontSize,
    'stroke-width': metrics.textStrokeWidthPx,
    style: `font-weight: ${fontWeight}`,
  })
}
