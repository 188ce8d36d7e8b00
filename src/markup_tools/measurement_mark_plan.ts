import { nearestInBox, type Point3, type ScreenPoint } from '../base/geometry/points.ts'
import { fallbackMarkupColor, type MeasurementMark } from '../base/markup/markup_record.ts'
import { markupFontSizePx } from '../base/markup/size_scale.ts'
import { projectPath, projectToView, toPixels } from '../base/view/view_projection.ts'
import type {
  LabelBox,
  LabelPlacement,
  LabelSurface,
  LabelToPlace,
  MeasurementLabelSpec,
} from '../measure/records.ts'
import type { App } from './app.ts'
import { isAnchorNearViewport, layoutLeaderArrow } from './core/label_geometry.ts'

/** Everything that is drawn of a measurement mark, in output pixels: for the markup layer, and for a picture of it. */
export interface MeasurementMarkPlan {
  readonly color: string
  readonly paths: readonly (readonly ScreenPoint[])[]
  readonly pathWidth: number
  /** Lengths of dash and gap; null for solid lines. */
  readonly dash: readonly [number, number] | null
  /** Joins the label to its anchor; null for a label that lies on it. */
  readonly leader: MarkLeader | null
  /** The label lies in a dark capsule; that of a face angle has a border. */
  readonly capsule: false | 'plain' | 'bordered'
  readonly label: LabelPlacement
}

export interface MarkLeader {
  readonly points: readonly ScreenPoint[]
  /** A radius ends in an arrow head, other leaders in a disc. */
  readonly arrow: readonly ScreenPoint[] | null
}

/** Length of the short bars at the ends of a small distance, in CSS pixels. */
const endTickPx = 10

/** A mark that can be seen, without the place of its label. */
interface SeenMark {
  readonly mark: MeasurementMark
  readonly spec: MeasurementLabelSpec
  readonly paths: readonly (readonly ScreenPoint[])[]
  readonly label: LabelToPlace
}

/** While the view comes closer letters grow in steps, which nobody sees: to set each text anew in every frame takes long. */
const fontStepPx = 0.5

export function createMeasurementMarkPlans({ session, measure }: App) {
  /** Of the marks that can be seen. Where labels are crowded, what was measured last finds its place first. */
  function planMeasurementMarks(
    marks: readonly MeasurementMark[],
    surface: LabelSurface,
  ): Map<MeasurementMark, MeasurementMarkPlan> {
    const seen = marks.flatMap((mark) => seenMark(mark, surface) ?? []).reverse()
    const placed = measure.placeLabels(
      seen.map(({ label }) => label),
      surface,
    )
    return new Map(seen.map((one, index) => [one.mark, planMark(one, placed[index]!, surface)]))
  }

  /** Null when the mark, or the place of its label, can't be seen. */
  function seenMark(mark: MeasurementMark, surface: LabelSurface): SeenMark | null {
    const anchorPoint = measure.measurementLabelAnchor(mark)
    const anchorPlace = anchorPoint && projectToView(anchorPoint, surface)
    if (!anchorPlace || !isAnchorNearViewport(anchorPlace, surface, 10 * surface.pixelScale)) return null
    const spec = measure.measurementLabelSpec(mark)
    const paths =
      spec.figure === 'pointer'
        ? []
        : measure.measurementPaths(mark).map((path) => projectPath(path, surface))
    if (!paths.every((path) => path !== null)) return null
    const drawnPaths = paths.filter(({ length }) => length > 1)
    const place = {
      anchor: toPixels(anchorPlace, surface),
      figure: boxAround(drawnPaths.flat()),
      paths: drawnPaths,
    }
    return {
      mark,
      spec,
      paths: drawnPaths,
      label: { ...place, ...labelOf(mark, spec, anchorPoint, surface) },
    }
  }

  function labelOf(
    mark: MeasurementMark,
    spec: MeasurementLabelSpec,
    anchorPoint: Point3,
    surface: LabelSurface,
  ): Omit<LabelToPlace, 'anchor' | 'figure' | 'paths'> {
    const { pixelScale } = surface
    const { lines, shortLines, capsule, centered, gapPx, fontWeight, paddingX, paddingY } = spec
    const isPointer = spec.figure === 'pointer'
    const exactFontSize = measure.measurementFontSize(mark, anchorPoint, surface)
    const fontSize = Math.round(exactFontSize / fontStepPx) * fontStepPx
    const metrics = measure.measurementCapsuleMetrics(mark, capsule ? fontSize : markupFontSizePx(mark), {
      outputScale: pixelScale,
      paddingX: capsule ? paddingX : isPointer ? 4 : 0,
      paddingY: capsule ? paddingY : 0,
      gapPx,
      leaderStrokeWidthPx: isPointer ? 2 : 1.5,
    })
    const { selectedMarkupIds } = session.markList
    const isSelected = selectedMarkupIds.size === 1 && selectedMarkupIds.has(mark.id)
    const text = { lines, shortLines, fontSize: fontSize * pixelScale, fontWeight }
    return { id: mark.id, isSelected, ...text, metrics, centered }
  }

  return { planMeasurementMarks }
}

function planMark(
  { mark, spec, paths, label: { anchor } }: SeenMark,
  label: LabelPlacement,
  surface: LabelSurface,
): MeasurementMarkPlan {
  const { capsule, figure } = spec
  const scaled = (pixels: number, least: number) =>
    surface.pixelScale * Math.max(least, pixels * label.metrics.cameraScale)
  const isArc = figure === 'arc' || figure === 'face-arc'
  const isFolded = label.form === 'folded'
  return {
    color: mark.color || fallbackMarkupColor,
    paths: label.besideFigure ? paths.flatMap((path) => withEndTicks(path, surface)) : paths,
    pathWidth: scaled(2, 0.8),
    // Dashes would leave the ends of a short line open.
    dash: isArc || label.besideFigure ? null : [scaled(7, 2.5), scaled(3, 1.25)],
    leader: isFolded
      ? null
      : figure === 'pointer'
        ? radiusLeader(label, anchor, surface)
        : label.isLedBack
          ? { points: [anchor, nearestInBox(label, anchor)], arrow: null }
          : capsule
            ? null
            : plainLeader(label, anchor),
    capsule: capsule && (figure === 'face-arc' ? 'bordered' : 'plain'),
    label,
  }
}

function radiusLeader(label: LabelPlacement, tip: ScreenPoint, { pixelScale }: LabelSurface): MarkLeader {
  const { cameraScale: visualScale } = label.metrics
  const fontSize = Math.max(18 * visualScale * pixelScale, label.fontSize)
  const { leader, arrow } = layoutLeaderArrow(tip, label, fontSize, { pixelScale, visualScale })
  return { points: leader, arrow }
}

/** A line that is short on the screen shows between which two points it runs. */
function withEndTicks(path: readonly ScreenPoint[], { pixelScale }: LabelSurface) {
  const [start, end] = path
  const length = path.length === 2 ? Math.hypot(end!.x - start!.x, end!.y - start!.y) : 0
  if (length === 0) return [path]
  const half = (endTickPx * pixelScale) / 2
  const aside = { x: (half * (start!.y - end!.y)) / length, y: (half * (end!.x - start!.x)) / length }
  const ticks = path.map(({ x, y }) => [
    { x: x - aside.x, y: y - aside.y },
    { x: x + aside.x, y: y + aside.y },
  ])
  return [path, ...ticks]
}

function boxAround(points: readonly ScreenPoint[]): LabelBox | null {
  if (points.length === 0) return null
  const [xs, ys] = [points.map(({ x }) => x), points.map(({ y }) => y)]
  return { left: Math.min(...xs), top: Math.min(...ys), right: Math.max(...xs), bottom: Math.max(...ys) }
}

/** Straight to the near side of the label. */
function plainLeader(label: LabelPlacement, anchor: ScreenPoint): MarkLeader {
  const isRightOfAnchor = anchor.x <= (label.left + label.right) / 2
  const x = isRightOfAnchor ? label.left : label.right
  const y = Math.min(label.bottom, Math.max(label.top, anchor.y))
  return { points: [anchor, { x, y }], arrow: null }
}

export type MeasurementMarkPlans = ReturnType<typeof createMeasurementMarkPlans>
