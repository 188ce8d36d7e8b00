import { MathUtils } from 'three'
import type { CapsuleMetrics } from '../records.ts'

/**
 * Labels that belong to the model: they keep their size in model units while the user zooms, but only as far as they stay
 * readable.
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

export function normalizeLabelSizePolicy(limits: Partial<LabelSizePolicy> = {}): LabelSizePolicy {
  const policy = { ...defaultLabelScaleLimits, ...limits }
  return {
    ...policy,
    maximumFontSizePx: Math.max(policy.minimumFontSizePx, policy.maximumFontSizePx),
    maximumScale: Math.max(policy.minimumScale, policy.maximumScale),
  }
}

function clampLabelFontSize(fontSize: number, policy: LabelSizePolicy): number {
  return MathUtils.clamp(fontSize, policy.minimumFontSizePx, policy.maximumFontSizePx)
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
  return MathUtils.clamp(heightPx ?? base, smallest, largest)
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
const metricNames = Object.keys(capsuleMetricDefaults) as (keyof CapsuleMetrics)[]

export function scaleCapsuleMetrics(
  metrics: CapsuleMetrics,
  factor: number,
  kept: readonly (keyof CapsuleMetrics)[] = [],
): CapsuleMetrics {
  if (factor === 1) return metrics
  const scaled: { -readonly [name in keyof CapsuleMetrics]: number } = { ...metrics }
  for (const name of metricNames) if (!kept.includes(name)) scaled[name] *= factor
  return scaled
}

/** Paddings, gaps and strokes that go with a drawn font size; `outputScale` is output pixels per CSS pixel. */
export function labelCapsuleMetrics(
  fontSizes: { readonly base: number; readonly drawn: number; readonly outputScale?: number },
  metrics: Partial<CapsuleMetrics>,
  policy: LabelSizePolicy,
): CapsuleMetrics {
  const { base, drawn, outputScale = 1 } = fontSizes
  const ratio = drawn / clampLabelFontSize(base, policy)
  const cameraScale = MathUtils.clamp(ratio, policy.minimumScale, policy.maximumScale)
  const scaled = scaleCapsuleMetrics({ ...capsuleMetricDefaults, ...metrics }, cameraScale * outputScale)
  return { ...scaled, cameraScale }
}
