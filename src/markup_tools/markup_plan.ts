import type { ScreenPoint } from '../base/geometry/points.ts'
import { labelLineHeight, markupFontWeight } from '../base/markup/label_font.ts'
import {
  fallbackMarkupColor,
  isFixedOnScreen,
  isModelAnchored,
  isStroke,
  type MarkupRecord,
} from '../base/markup/markup_record.ts'
import { decorationScale, markupFontSizePx } from '../base/markup/size_scale.ts'
import { readableLines } from '../base/markup/wrapped_lines.ts'
import { type MarkupView, toPixels } from '../base/view/view_projection.ts'
import type { MarkupPlaces } from '../mark_list/markup_places.ts'
import type { LabelBox } from '../measure/records.ts'
import type { App } from './app.ts'
import { arrowHeadTriangle } from './core/arrow_heads.ts'
import { captionPlace } from './core/label_geometry.ts'

/** Everything that is drawn of an arrow or leader, in CSS pixels of the view: for the markup layer, and for a picture of it. */
export interface StrokePlan {
  readonly color: string
  /** In the order of the record: an arrow points to the second one, a leader to the first. */
  readonly ends: readonly [start: ScreenPoint, end: ScreenPoint]
  /** Up to the head only, or the line's round end would blunt the tip. */
  readonly shaft: readonly [tail: ScreenPoint, neck: ScreenPoint]
  readonly head: readonly ScreenPoint[]
  /** What a leader says. */
  readonly caption: TextPlan | null
}

/** The same of a text or dot. */
export interface LabelPlan {
  readonly color: string
  readonly origin: ScreenPoint
  /** In degrees, clockwise. */
  readonly rotation: number
  /** Counted from the origin. */
  readonly text: TextPlan
  /** Behind the text of a dot; counted from the origin. */
  readonly capsule: (LabelBox & { readonly radius: number; readonly borderWidth: number }) | null
  /** Shows which point of the model a text belongs to: a disc there, and a line to the text. */
  readonly anchor: {
    readonly place: ScreenPoint
    readonly lineWidth: number
    readonly radius: number
    readonly rimWidth: number
  } | null
}

export interface TextPlan {
  readonly lines: readonly string[]
  /** The first line begins here on its baseline, or has its middle here. */
  readonly place: ScreenPoint
  readonly isCentered: boolean
  readonly fontSize: number
  readonly lineHeight: number
  /** How much smaller than usual strokes are; 1 for texts of some size. */
  readonly decorationScale: number
}

export function createMarkupPlans({ measure }: App, places: MarkupPlaces) {
  /**
   * What is fixed on the screen may lie beyond its edge after the phone was turned. What it says is brought back inside; what it
   * points at stays where it is. The markup keeps its place, for when the phone is turned back.
   */
  function broughtInside<Markup extends MarkupRecord>(markup: Markup, view: PlannedView): Markup {
    const { width, height, safe = { left: 0, top: 0, right: width, bottom: height } } = view
    if (!isFixedOnScreen(markup) || markup.anchorMode === 'model') return markup
    if (!isStroke(markup)) {
      const { x = 0, y = 0 } = markup
      const place = placeInside({ x: x * width, y: y * height }, turnedBox(markup, view), safe)
      return { ...markup, x: place.x / width, y: place.y / height }
    }
    const { x1 = 0, y1 = 0, x2 = x1, y2 = y1 } = markup
    const isLeader = markup.type === 'leader'
    const [free, tip] = isLeader
      ? [
          { x: x2, y: y2 },
          { x: x1, y: y1 },
        ]
      : [
          { x: x1, y: y1 },
          { x: x2, y: y2 },
        ]
    // An arrow whose head is to be seen says all that it has to say.
    if (isInView(free) || (!isLeader && isInView(tip))) return markup
    const room = { left: -strayEndPx, top: -strayEndPx, right: strayEndPx, bottom: strayEndPx }
    const place = placeInside({ x: free.x * width, y: free.y * height }, room, safe)
    const [x, y] = [place.x / width, place.y / height]
    return { ...markup, ...(isLeader ? { x2: x, y2: y } : { x1: x, y1: y }) }
  }

  function turnedBox(markup: MarkupRecord, view: ViewWidth): LabelBox {
    const { left, top, right, bottom } = textBox(markup, view)
    const angle = ((markup.rotation ?? 0) * Math.PI) / 180
    const corners = [left, right].flatMap((x) =>
      [top, bottom].map((y) => ({
        x: x * Math.cos(angle) - y * Math.sin(angle),
        y: x * Math.sin(angle) + y * Math.cos(angle),
      })),
    )
    const [xs, ys] = [corners.map(({ x }) => x), corners.map(({ y }) => y)]
    return {
      left: Math.min(...xs) - returnedEdgePx,
      top: Math.min(...ys) - returnedEdgePx,
      right: Math.max(...xs) + returnedEdgePx,
      bottom: Math.max(...ys) + returnedEdgePx,
    }
  }

  /** Null for what the camera can't show. */
  function planStroke(stored: MarkupRecord, view: PlannedView): StrokePlan | null {
    const markup = broughtInside(stored, view)
    const ends = places.strokeEnds(markup, view)
    if (!ends) return null
    const [start, end] = [toPixels(ends[0], view), toPixels(ends[1], view)]
    const isLeader = markup.type === 'leader'
    const [tail, tip] = isLeader ? [end, start] : [start, end]
    const head = arrowHeadTriangle(tail, tip, markup)
    const [, left, right] = head
    return {
      color: markup.color || fallbackMarkupColor,
      ends: [start, end],
      shaft: [tail, { x: (left!.x + right!.x) / 2, y: (left!.y + right!.y) / 2 }],
      head,
      caption: isLeader && markup.text ? planCaption(markup, end, tip, view) : null,
    }
  }

  function planCaption(markup: MarkupRecord, end: ScreenPoint, tip: ScreenPoint, view: MarkupView): TextPlan {
    const size = { width: textBox(markup, view).right, fontSize: markupFontSizePx(markup) }
    return planText(markup, view, captionPlace(end, tip, size, view.width))
  }

  /** Null for what the camera can't show. */
  function planLabel(stored: MarkupRecord, view: PlannedView): LabelPlan | null {
    const markup = broughtInside(stored, view)
    const place = places.textPlace(markup, view)
    if (!place) return null
    const isDot = markup.type === 'dot'
    const anchor = !isDot && isModelAnchored(markup) ? places.anchorPlace(markup, view) : null
    const scale = decorationScale(markup)
    return {
      color: markup.color || fallbackMarkupColor,
      origin: toPixels(place, view),
      rotation: markup.rotation ?? 0,
      text: planText(markup, view, { x: 0, y: isDot ? -extraHeight(markup, view) / 2 : 0 }),
      capsule: isDot
        ? { ...textBox(markup, view), radius: 0.7 * markupFontSizePx(markup), borderWidth: 1.5 * scale }
        : null,
      anchor: anchor && {
        place: toPixels(anchor, view),
        lineWidth: 1.5 * scale,
        radius: 3.25 * scale,
        rimWidth: 1.25 * scale,
      },
    }
  }

  /** In CSS pixels from the origin: the centre of a dot's capsule, the start of a text's first baseline. */
  function textBox(markup: MarkupRecord, view: ViewWidth): LabelBox {
    const fontSize = markupFontSizePx(markup)
    const { width } = measure.measureLabelText(linesOf(markup, view), fontSize, markupFontWeight)
    if (markup.type !== 'dot')
      return { left: 0, top: -fontSize, right: width, bottom: 0.25 * fontSize + extraHeight(markup, view) }
    const [halfWidth, halfHeight] = [
      width / 2 + 0.55 * fontSize,
      0.74 * fontSize + extraHeight(markup, view) / 2,
    ]
    return { left: -halfWidth, top: -halfHeight, right: halfWidth, bottom: halfHeight }
  }

  return { planStroke, planLabel, textBox, broughtInside }
}

export type MarkupPlans = ReturnType<typeof createMarkupPlans>

/** `safe`: the part that no bar covers, in CSS pixels; without it, all. */
type PlannedView = MarkupView & { readonly safe?: LabelBox }

/** So much of an arrow or leader that leads out of the view is seen of it, in CSS pixels. */
const strayEndPx = 36

/** Between a text that was brought back and the edge, in CSS pixels. */
const returnedEdgePx = 4

const isInView = ({ x, y }: ScreenPoint) => x >= 0 && x <= 1 && y >= 0 && y <= 1

/** Moves an origin so that what reaches around it lies inside, or at least begins there. */
function placeInside({ x, y }: ScreenPoint, box: LabelBox, area: LabelBox): ScreenPoint {
  return {
    x: Math.max(area.left - box.left, Math.min(x, area.right - box.right)),
    y: Math.max(area.top - box.top, Math.min(y, area.bottom - box.bottom)),
  }
}

type ViewWidth = Pick<MarkupView, 'width'>

/** Left free beside a line that is as long as its view, in CSS pixels. */
const edgePx = 12

function linesOf(markup: MarkupRecord, { width }: ViewWidth): string[] {
  const room = (width - 2 * edgePx) / markupFontSizePx(markup)
  return readableLines(markup.text ?? '', room)
}

/** Of the lines after the first. */
const extraHeight = (markup: MarkupRecord, view: ViewWidth) =>
  (linesOf(markup, view).length - 1) * labelLineHeight * markupFontSizePx(markup)

function planText(markup: MarkupRecord, view: ViewWidth, place: ScreenPoint): TextPlan {
  const fontSize = markupFontSizePx(markup)
  return {
    lines: linesOf(markup, view),
    place,
    isCentered: markup.type === 'dot',
    fontSize,
    lineHeight: labelLineHeight * fontSize,
    decorationScale: decorationScale(markup),
  }
}
