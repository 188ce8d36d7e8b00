import { type ScreenPoint, triangleAtTip } from '../../measure/core/size_scale.ts'
import type { CapsuleMetrics, LabelBox } from '../../measure/records.ts'

/**
 * Labels that belong to the model: they keep their size in model units while the user zooms, but only as far as they stay
 * readable. All sizes on the screen are in pixels, y downwards.
 */

/** How small and large a label may be drawn. */
export interface LabelSizePolicy {
  readonly minimumFontSizePx: number
  readonly maximumFontSizePx: number
  /** Factors on the size that the user chose. */
  readonly minimumScale: number
  readonly maximumScale: number
}

const defaultLabelScaleLimits: LabelSizePolicy = {
  minimumFontSizePx: 11,
  maximumFontSizePx: 20,
  minimumScale: 0.55,
  maximumScale: 1.1,
}

const clamp = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value))

export function normalizeLabelSizePolicy(limits: Partial<LabelSizePolicy> = {}): LabelSizePolicy {
  const policy = { ...defaultLabelScaleLimits, ...limits }
  return {
    ...policy,
    maximumFontSizePx: Math.max(policy.minimumFontSizePx, policy.maximumFontSizePx),
    maximumScale: Math.max(policy.minimumScale, policy.maximumScale),
  }
}

function clampLabelFontSize(fontSize: number, policy: LabelSizePolicy): number {
  return clamp(fontSize, policy.minimumFontSizePx, policy.maximumFontSizePx)
}

/** The height in model units that shows a label at this font size, where a model unit covers so many pixels. */
export function labelWorldHeightFor(
  fontSize: number,
  pixelsPerUnit: number,
  policy: LabelSizePolicy,
): number {
  return clampLabelFontSize(fontSize, policy) / pixelsPerUnit
}

/** The font size for a label that is `heightPx` high in the model; the chosen size when that isn't known. */
export function labelFontSizeForHeight(
  baseFontSize: number,
  heightPx: number | null,
  policy: LabelSizePolicy,
): number {
  const base = clampLabelFontSize(baseFontSize, policy)
  const smallest = Math.max(policy.minimumFontSizePx, base * policy.minimumScale)
  const largest = Math.max(smallest, Math.min(policy.maximumFontSizePx, base * policy.maximumScale))
  return clamp(heightPx ?? base, smallest, largest)
}

/** At the size that the user chose, in CSS pixels. */
const capsuleMetricDefaults: CapsuleMetrics = {
  cameraScale: 1,
  paddingX: 7,
  paddingY: 4,
  gapPx: 8,
  edgePaddingPx: 4,
  textStrokeWidthPx: 2,
  capsuleBorderWidthPx: 1,
  leaderStrokeWidthPx: 1.5,
  anchorRadiusPx: 3.25,
  selectionGapPx: 6,
  shadowOffsetYPx: 2,
  shadowBlurPx: 5,
}

export function scaleCapsuleMetrics(
  metrics: CapsuleMetrics,
  factor: number,
  kept: readonly (keyof CapsuleMetrics)[] = [],
): CapsuleMetrics {
  const entries = Object.entries(metrics) as [keyof CapsuleMetrics, number][]
  const scaled = entries.map(([name, value]) => [name, kept.includes(name) ? value : value * factor])
  return Object.fromEntries(scaled)
}

/** Paddings, gaps and strokes that go with a drawn font size; `outputScale` is output pixels per CSS pixel. */
export function labelCapsuleMetrics(
  fontSizes: { readonly base: number; readonly drawn: number; readonly outputScale?: number },
  metrics: Partial<CapsuleMetrics>,
  policy: LabelSizePolicy,
): CapsuleMetrics {
  const { base, drawn, outputScale = 1 } = fontSizes
  const ratio = drawn / clampLabelFontSize(base, policy)
  const cameraScale = clamp(ratio, policy.minimumScale, policy.maximumScale)
  const scaled = scaleCapsuleMetrics({ ...capsuleMetricDefaults, ...metrics }, cameraScale * outputScale)
  return { ...scaled, cameraScale }
}

/** A label's anchor that is projected to fractions of the view; a little outside of it the label still shows. */
export function isAnchorNearViewport(
  anchor: ScreenPoint,
  view: { readonly width: number; readonly height: number },
  marginPx = 10,
): boolean {
  const [marginX, marginY] = [marginPx / view.width, marginPx / view.height]
  return anchor.x >= -marginX && anchor.x <= 1 + marginX && anchor.y >= -marginY && anchor.y <= 1 + marginY
}

/** The label that a tap means: the nearest within the padding, of several equally near ones the last, which lies on top. */
export function nearestLabel<Label extends { readonly box: LabelBox }>(
  { x, y }: ScreenPoint,
  labels: readonly Label[],
  padding: number,
): Label | null {
  let nearest: Label | null = null
  let shortest = padding
  for (const label of labels) {
    const { left, top, right, bottom } = label.box
    const distance = Math.hypot(Math.max(left - x, 0, x - right), Math.max(top - y, 0, y - bottom))
    if (distance > shortest) continue
    nearest = label
    shortest = distance
  }
  return nearest
}

/**
 * The leader of a radius: a straight leg from the tip, a short horizontal landing into the middle of the box's near side,
 * and an arrow head at the tip. `visualScale` is the label's own scale, `pixelScale` output pixels per CSS pixel.
 */
export function layoutLeaderArrow(
  tip: ScreenPoint,
  box: LabelBox,
  fontSize: number,
  { pixelScale = 1, visualScale = 1 }: { readonly pixelScale?: number; readonly visualScale?: number } = {},
): { readonly leader: ScreenPoint[]; readonly arrow: ScreenPoint[] } {
  const cssFontSize = fontSize / pixelScale
  const length = (ofFontSize: number, shortest: number, longest: number) =>
    pixelScale * visualScale * clamp(ofFontSize * cssFontSize, shortest, longest)
  const landing = length(0.62, 10, 12)

  const isRightOfTip = (box.left + box.right) / 2 >= tip.x
  const attached = { x: isRightOfTip ? box.left : box.right, y: (box.top + box.bottom) / 2 }
  const bend = { x: attached.x + (isRightOfTip ? -landing : landing), y: attached.y }
  return {
    leader: [tip, bend, attached],
    arrow: triangleAtTip(bend, tip, length(0.56, 8.5, 12), length(0.25, 3.75, 5.5)),
  }
}

/**
 * Where the caption of a leader begins: beside its end, on the side that the line to the tip leaves free. People draw leaders
 * out to the margin: there the caption moves back into the view. `size` is that of its text.
 */
export function captionPlace(
  end: ScreenPoint,
  tip: ScreenPoint,
  size: { readonly width: number; readonly fontSize: number },
  viewWidth: number,
): ScreenPoint {
  const gap = 8
  const isInView = end.x > -gap && end.x < viewWidth + gap
  const farthest = isInView ? Math.max(0, viewWidth - gap - size.width) : end.x + gap
  const x = Math.min(end.x + gap, farthest)
  const isRightOfEnd = x + size.width / 2 > end.x
  const isCrossedAbove = tip.y < end.y && tip.x > end.x === isRightOfEnd
  const hasRoomAbove = end.y < 0 || end.y >= gap + size.fontSize
  return { x, y: isCrossedAbove || !hasRoomAbove ? end.y + gap + size.fontSize : end.y - gap }
}
