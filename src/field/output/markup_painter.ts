/*
 * Draws the visible markups onto a canvas that holds a picture of the view. Two coordinate systems
 * meet here: measurements are planned in picture pixels and drawn as they are, while strokes and
 * labels are planned in page pixels and drawn with the pen scaled up. The lines of the
 * measurements go first, then each markup in list order. Helpers leave colours, widths and
 * transforms changed on the pen, so the order of calls and the pairs of `save` and `restore`
 * matter.
 */
import type { ScreenPoint } from '../../base/geometry/points.ts'
import { labelFontFamily, markupFontWeight } from '../../base/markup/label_font.ts'
import { isMeasurement, isPlaneAnchored, isStroke } from '../../base/markup/markup_record.ts'
import { markupColors } from '../../markup_tools/core/markup_colors.ts'
import type { LabelPlan, StrokePlan, TextPlan } from '../../markup_tools/markup_plan.ts'
import type { MeasurementMarkPlan } from '../../markup_tools/measurement_mark_plan.ts'
import type { LabelSurface } from '../../measure/records.ts'
import type { App } from '../app.ts'

type Pen = CanvasRenderingContext2D

/** Paints the markups into a picture of the view, where the page shows them. */
export function createMarkupPainter(app: App) {
  const { markList, markupTools } = app
  const { places } = markList
  const { planStroke, planLabel, planMeasurementMarks } = markupTools.plans

  /** Answers how many measurements found no room for their number. */
  function paintMarkups(pen: Pen, surface: LabelSurface): number {
    // The surface is measured in picture pixels, and dividing gives the page's size: 1600 at a
    // `pixelScale` of 2 becomes 800.
    const { camera, pixelScale } = surface
    const { left, top, right, bottom } = surface.safe
    const view = {
      camera,
      width: surface.width / pixelScale,
      height: surface.height / pixelScale,
      safe: {
        left: left / pixelScale,
        top: top / pixelScale,
        right: right / pixelScale,
        bottom: bottom / pixelScale,
      },
    }
    // What lies in a plane is part of the scene, and in the picture already.
    const markups = places
      .markupsIn()
      .filter((markup) => !markList.isMarkupOnRemovedObject(markup) && !isPlaneAnchored(markup))
    // The measurements are planned in one call, and the answer is looked up by markup; one without
    // a plan is skipped below.
    const plans = planMeasurementMarks(markups.filter(isMeasurement), surface)
    // Keeps the clip and the line style from reaching what the caller draws afterwards.
    pen.save()
    // What lies below the view is no part of it.
    pen.beginPath()
    pen.rect(0, 0, surface.width, surface.height)
    pen.clip()
    pen.lineCap = 'round'
    pen.lineJoin = 'round'
    // Done before the labels, so that no measurement's line runs across another's number.
    for (const plan of plans.values()) paintMarkLines(pen, plan)
    for (const markup of markups) {
      // Labels move and turn the pen, strokes give it a shadow, and text may change its alignment;
      // without this the next markup would inherit all that.
      pen.save()
      if (isMeasurement(markup)) {
        const plan = plans.get(markup)
        if (plan) paintMarkLabel(pen, plan)
      } else {
        pen.scale(pixelScale, pixelScale)
        const stroke = isStroke(markup) ? planStroke(markup, view) : null
        const label = isStroke(markup) ? null : planLabel(markup, view)
        if (stroke) paintStroke(pen, stroke, surface)
        if (label) paintLabel(pen, label, surface)
      }
      pen.restore()
    }
    pen.restore()
    return [...plans.values()].filter(({ label }) => label.form === 'folded').length
  }

  return { paintMarkups }
}

function paintStroke(
  pen: Pen,
  { color, shaft, head, caption }: StrokePlan,
  { width, pixelScale }: LabelSurface,
) {
  pen.strokeStyle = pen.fillStyle = color
  // At least 4 picture pixels, more from a width of 960 on. A width of 2400 gives 10, which is 5
  // in the scaled pen's units when `pixelScale` is 2.
  pen.lineWidth = Math.max(4, width / 240) / pixelScale
  pen.shadowColor = 'rgb(0 0 0 / 0.75)'
  // Canvas shadows ignore the transform, so this is in picture pixels at any scale.
  pen.shadowBlur = 5
  strokePath(pen, shaft)
  fillPath(pen, head)
  if (caption) paintText(pen, caption, outlineWidth(caption, 3, 1 / 8, pixelScale))
}

function paintLabel(
  pen: Pen,
  { color, origin, rotation, text, capsule, anchor }: LabelPlan,
  { pixelScale }: LabelSurface,
) {
  pen.strokeStyle = pen.fillStyle = color
  // Drawn before the pen moves, because the anchor and the origin are given in the view's
  // coordinates. The capsule and the text are relative to the origin.
  if (anchor) {
    pen.lineWidth = anchor.lineWidth
    strokePath(pen, [anchor.place, origin])
    paintDisc(pen, anchor.place, anchor.radius, anchor.rimWidth)
  }
  // Moving first makes the rotation turn the label about its own origin.
  pen.translate(origin.x, origin.y)
  pen.rotate((rotation * Math.PI) / 180)
  if (capsule) {
    const { left, top, right, bottom, radius, borderWidth } = capsule
    pen.beginPath()
    pen.roundRect(left, top, right - left, bottom - top, radius)
    pen.fillStyle = markupColors.ground
    pen.fill()
    pen.strokeStyle = markupColors.dotBorder
    pen.lineWidth = borderWidth
    pen.stroke()
  }
  // The capsule has changed the fill colour, so it is set again for the letters.
  pen.fillStyle = color
  paintText(pen, text, outlineWidth(text, 4, 1 / 7, pixelScale))
}

/** A picture has finer outlines than the page, but at least as wide as the size of the text asks for. */
function outlineWidth(
  { fontSize, decorationScale }: TextPlan,
  least: number,
  share: number,
  pixelScale: number,
) {
  // From a `decorationScale` of 1 on, the least width is counted in picture pixels. With `least`
  // 4, `share` 1/7, a font size of 28 and a `pixelScale` of 2, the least is 2 and the share of the
  // text 4, so 4 is used.
  const leastWidth = decorationScale < 1 ? least * decorationScale : least / pixelScale
  return Math.max(leastWidth, share * fontSize)
}

function paintText(
  pen: Pen,
  { lines, place, isCentered, fontSize, lineHeight }: TextPlan,
  outlineWidth: number,
) {
  // Text that isn't centred relies on the pen's alignment being untouched, which the `restore`
  // after each markup sees to.
  if (isCentered) {
    pen.textAlign = 'center'
    pen.textBaseline = 'middle'
  }
  pen.font = `${markupFontWeight} ${fontSize}px ${labelFontFamily}`
  paintLines(pen, lines, { ...place, lineHeight, outlineWidth })
}

function paintMarkLines(pen: Pen, plan: MeasurementMarkPlan) {
  const { color, paths, pathWidth, dash, leader, label } = plan
  pen.strokeStyle = pen.fillStyle = color
  pen.lineWidth = pathWidth
  if (dash) {
    pen.setLineDash([...dash])
    // Round caps would reach into the gaps between the dashes.
    pen.lineCap = 'butt'
  }
  for (const path of paths) strokePath(pen, path)
  // The leader is solid, and there is no `restore` between plans, so the dash and the caps must be
  // reset here.
  pen.setLineDash([])
  pen.lineCap = 'round'
  if (leader) {
    const { leaderStrokeWidthPx, anchorRadiusPx } = label.metrics
    pen.lineWidth = leaderStrokeWidthPx
    strokePath(pen, leader.points)
    if (leader.arrow) fillPath(pen, leader.arrow)
    else paintDisc(pen, leader.points[0]!, anchorRadiusPx, leaderStrokeWidthPx)
  }
}

function paintMarkLabel(pen: Pen, { color, capsule, label }: MeasurementMarkPlan) {
  const { metrics, left, top, right, bottom } = label
  // No number is drawn for this form. A box 40 wide becomes a disc of radius 20 with a rim of 8.
  if (label.form === 'folded') {
    pen.fillStyle = color
    paintDisc(pen, { x: (left + right) / 2, y: (top + bottom) / 2 }, (right - left) / 2, (right - left) / 5)
    return
  }
  if (capsule) {
    // Limits the shadow to the capsule's ground; the border and the text are drawn without it.
    pen.save()
    pen.shadowColor = 'rgb(0 0 0 / 0.58)'
    pen.shadowOffsetY = metrics.shadowOffsetYPx
    pen.shadowBlur = metrics.shadowBlurPx
    pen.beginPath()
    pen.roundRect(left, top, right - left, bottom - top, Math.min(right - left, bottom - top) / 2)
    pen.fillStyle = markupColors.ground
    pen.fill()
    pen.restore()
    if (capsule === 'bordered') {
      pen.strokeStyle = markupColors.angleBorder
      pen.lineWidth = metrics.capsuleBorderWidthPx
      // `restore` doesn't discard the current path, so this still outlines the rounded rectangle
      // from above.
      pen.stroke()
    }
  }
  pen.fillStyle = capsule ? markupColors.capsuleText : color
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
  pen.strokeStyle = markupColors.letterOutline
  pen.lineWidth = outlineWidth
  // Outlines of all lines come before any filling, else the outline of one line could cover
  // letters of the line above. With `y` 100 and a line height of 20, the third line stands at 140.
  for (const [index, line] of lines.entries()) pen.strokeText(line, x, y + index * lineHeight)
  for (const [index, line] of lines.entries()) pen.fillText(line, x, y + index * lineHeight)
}

/** In the pen's fill colour, with a dark rim. */
function paintDisc(pen: Pen, { x, y }: ScreenPoint, radius: number, rimWidth: number) {
  // The caller sets the fill colour beforehand; the stroke colour and line width are left changed.
  pen.beginPath()
  pen.arc(x, y, radius, 0, 2 * Math.PI)
  pen.fill()
  pen.strokeStyle = markupColors.ground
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
  // On an empty path the first `lineTo` only sets the starting point, so no `moveTo` is needed.
  for (const { x, y } of points) pen.lineTo(x, y)
}
