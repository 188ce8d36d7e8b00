import { labelFontFamily, labelLineHeight, markupFontWeight } from '../../measure/core/label_font.ts'
import {
  arrowHeadTriangle,
  decorationScale,
  markupFontSizePx,
  type ScreenPoint,
} from '../../measure/core/size_scale.ts'
import type { LabelSurface } from '../../measure/records.ts'
import type { App } from '../app.ts'
import { captionPlace } from '../core/label_geometry.ts'
import {
  fallbackMarkupColor,
  isMeasurement,
  isModelAnchored,
  isPlaneAnchored,
  isStroke,
} from '../core/markup_record.ts'
import { toPixels } from '../core/view_projection.ts'
import { createMarkupItems } from '../markup/markup_items.ts'
import { createMarkupPlaces } from '../markup/markup_places.ts'
import { createMeasurementMarkPlans, type MeasurementMarkPlan } from '../markup/measurement_mark_plan.ts'
import type { MarkupRecord } from '../records.ts'

type Pen = CanvasRenderingContext2D

const textOutline = 'rgb(0 0 0 / 0.92)'
const darkOutline = 'rgb(18 22 29 / 0.94)'
const capsuleText = '#f5f7fb'

/** Paints the markups into a picture of the view, where the page shows them. */
export function createMarkupPainter(app: App) {
  const { session, measure } = app
  const places = createMarkupPlaces(app)
  const { textBox } = createMarkupItems(app, places)
  const { planMeasurementMark } = createMeasurementMarkPlans(app)

  function paintMarkups(pen: Pen, surface: LabelSurface) {
    for (const markup of session.field.markupRecords) {
      // What lies in a plane is part of the scene, and in the picture already.
      if (measure.isMarkupOnRemovedObject(markup) || isPlaneAnchored(markup)) continue
      pen.save()
      pen.lineCap = 'round'
      pen.lineJoin = 'round'
      if (isMeasurement(markup)) {
        const plan = planMeasurementMark(markup, surface)
        if (plan) paintMeasurementMark(pen, plan)
      } else if (isStroke(markup)) paintStroke(pen, markup, surface)
      else paintText(pen, markup, surface)
      pen.restore()
    }
  }

  function paintStroke(pen: Pen, markup: MarkupRecord, surface: LabelSurface) {
    const ends = places.strokeEnds(markup, surface)
    if (!ends) return
    const { pixelScale, width } = surface
    const [start, end] = [toPixels(ends[0], surface), toPixels(ends[1], surface)]
    const [tail, tip] = markup.type === 'leader' ? [end, start] : [start, end]
    const [, left, right] = arrowHeadTriangle(tail, tip, markup, pixelScale)
    pen.strokeStyle = pen.fillStyle = markup.color || fallbackMarkupColor
    pen.lineWidth = Math.max(4, width / 240)
    pen.shadowColor = 'rgb(0 0 0 / 0.75)'
    pen.shadowBlur = 5
    // Up to the head only, or the line's round end would blunt the tip.
    strokePath(pen, [tail, { x: (left!.x + right!.x) / 2, y: (left!.y + right!.y) / 2 }])
    fillPath(pen, [tip, left!, right!])
    if (markup.type !== 'leader' || !markup.text) return
    const fontSize = markupFontSizePx(markup) * pixelScale
    pen.font = `${markupFontWeight} ${fontSize}px ${labelFontFamily}`
    paintLines(pen, markup.text.split('\n'), {
      ...captionPlace(end, tip, { width: textBox(markup).right * pixelScale, fontSize }, width, pixelScale),
      lineHeight: labelLineHeight * fontSize,
      outlineWidth: outlineWidth(markup, 3, fontSize / 8, pixelScale),
    })
  }

  function paintText(pen: Pen, markup: MarkupRecord, surface: LabelSurface) {
    const place = places.textPlace(markup, surface)
    if (!place) return
    const { pixelScale } = surface
    const origin = toPixels(place, surface)
    const isDot = markup.type === 'dot'
    const color = markup.color || fallbackMarkupColor
    const scale = decorationScale(markup) * pixelScale
    if (!isDot) paintModelAnchor(pen, markup, origin, surface)
    pen.translate(origin.x, origin.y)
    pen.rotate(((markup.rotation ?? 0) * Math.PI) / 180)
    const fontSize = markupFontSizePx(markup) * pixelScale
    const lines = (markup.text ?? '').split('\n')
    if (isDot) {
      const { left, top, right, bottom } = textBox(markup)
      const box = [left, top, right - left, bottom - top].map((length) => length * pixelScale)
      pen.beginPath()
      pen.roundRect(box[0]!, box[1]!, box[2]!, box[3]!, 0.7 * fontSize)
      pen.fillStyle = 'rgb(24 28 35 / 0.9)'
      pen.fill()
      pen.strokeStyle = 'rgb(255 255 255 / 0.5)'
      pen.lineWidth = 1.5 * scale
      pen.stroke()
      pen.textAlign = 'center'
      pen.textBaseline = 'middle'
    }
    pen.fillStyle = color
    pen.font = `${markupFontWeight} ${fontSize}px ${labelFontFamily}`
    paintLines(pen, lines, {
      x: 0,
      y: isDot ? (-(lines.length - 1) * labelLineHeight * fontSize) / 2 : 0,
      lineHeight: labelLineHeight * fontSize,
      outlineWidth: outlineWidth(markup, 4, fontSize / 7, pixelScale),
    })
  }

  /** Shows which point of the model a text belongs to. */
  function paintModelAnchor(pen: Pen, markup: MarkupRecord, origin: ScreenPoint, surface: LabelSurface) {
    const place = isModelAnchored(markup) && places.anchorPlace(markup, surface)
    if (!place) return
    const anchor = toPixels(place, surface)
    const scale = decorationScale(markup) * surface.pixelScale
    pen.strokeStyle = pen.fillStyle = markup.color || fallbackMarkupColor
    pen.lineWidth = 1.5 * scale
    strokePath(pen, [anchor, origin])
    paintDisc(pen, anchor, 3.25 * scale, 1.25 * scale)
  }

  return { paintMarkups }
}

/** At least as wide as the size of the text asks for. */
function outlineWidth(markup: MarkupRecord, least: number, ofFontSize: number, pixelScale: number): number {
  const scale = decorationScale(markup)
  return Math.max(least * scale * (scale < 1 ? pixelScale : 1), ofFontSize)
}

function paintMeasurementMark(pen: Pen, plan: MeasurementMarkPlan) {
  const { color, paths, pathWidth, dash, leader, capsule, label } = plan
  const { metrics, left, top, right, bottom } = label
  pen.strokeStyle = pen.fillStyle = color
  pen.lineWidth = pathWidth
  if (dash) {
    pen.setLineDash([...dash])
    pen.lineCap = 'butt'
  }
  for (const path of paths) strokePath(pen, path)
  pen.setLineDash([])
  pen.lineCap = 'round'
  if (leader) {
    pen.lineWidth = metrics.leaderStrokeWidthPx
    strokePath(pen, leader.points)
    if (leader.arrow) fillPath(pen, leader.arrow)
    else paintDisc(pen, leader.points[0]!, metrics.anchorRadiusPx, metrics.leaderStrokeWidthPx)
  }
  if (capsule) {
    pen.save()
    pen.shadowColor = 'rgb(0 0 0 / 0.58)'
    pen.shadowOffsetY = metrics.shadowOffsetYPx
    pen.shadowBlur = metrics.shadowBlurPx
    pen.beginPath()
    pen.roundRect(left, top, right - left, bottom - top, Math.min(right - left, bottom - top) / 2)
    pen.fillStyle = darkOutline
    pen.fill()
    pen.restore()
    if (capsule === 'bordered') {
      pen.strokeStyle = 'rgb(255 122 26 / 0.5)'
      pen.lineWidth = metrics.capsuleBorderWidthPx
      pen.stroke()
    }
  }
  pen.fillStyle = capsule ? capsuleText : color
  pen.font = `${label.fontWeight} ${label.fontSize}px ${labelFontFamily}`
  paintLines(pen, label.lines, {
    x: label.textX,
    y: label.baseline,
    lineHeight: label.lineHeight,
    outlineWidth: metrics.textStrokeWidthPx,
  })
}

function paintLines(
  pen: Pen,
  lines: readonly string[],
  {
    x,
    y,
    lineHeight,
    outlineWidth,
  }: ScreenPoint & { readonly lineHeight: number; readonly outlineWidth: number },
) {
  pen.strokeStyle = textOutline
  pen.lineWidth = outlineWidth
  for (const [index, line] of lines.entries()) pen.strokeText(line, x, y + index * lineHeight)
  for (const [index, line] of lines.entries()) pen.fillText(line, x, y + index * lineHeight)
}

/** In the pen's fill colour, with a dark rim. */
function paintDisc(pen: Pen, { x, y }: ScreenPoint, radius: number, rimWidth: number) {
  pen.beginPath()
  pen.arc(x, y, radius, 0, 2 * Math.PI)
  pen.fill()
  pen.strokeStyle = darkOutline
  pen.lineWidth = rimWidth
  pen.stroke()
}

function strokePath(pen: Pen, points: readonly ScreenPoint[]) {
  tracePath(pen, points)
  pen.stroke()
}

function fillPath(pen: Pen, points: readonly ScreenPoint[]) {
  tracePath(pen, points)
  pen.closePath()
  pen.fill()
}

function tracePath(pen: Pen, points: readonly ScreenPoint[]) {
  pen.beginPath()
  for (const { x, y } of points) pen.lineTo(x, y)
}
