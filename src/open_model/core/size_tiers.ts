/*
 * Sorts a model into a tier by its size and turns the tier into display budgets, then judges from
 * plain numbers whether a label may be shown and whether a batch of dimensions looks broken. The
 * profile built here is what the label check is later given. Nothing is kept between calls, and
 * doubtful measures go through one helper that makes them 0.
 */
import type { DimensionAnchorReport, ModelPerformanceProfile, ModelSizeTier } from '../records.ts'

/** What a model's size is judged by. Anything but a positive number counts as 0. */
export interface ModelSize {
  readonly fileBytes?: number
  readonly renderables?: number
  readonly annotations?: number
  /** Points of point clouds. */
  readonly points?: number
}

type SizeLimits = Required<ModelSize>

/**
 * Limits are inclusive: 48 MiB exactly is large, one byte less is normal by that measure.
 */
const modelSizeTierThresholds: Readonly<Record<'large' | 'extreme', SizeLimits>> = {
  large: { fileBytes: 48 * 1024 * 1024, renderables: 12_000, annotations: 3_000, points: 500_000 },
  extreme: { fileBytes: 128 * 1024 * 1024, renderables: 25_000, annotations: 8_000, points: 1_500_000 },
}

const tierBudgets = {
  normal: { maxVisibleLabels: 240, minimumLabelPixels: 7, pointBudget: 1_000_000 },
  large: { maxVisibleLabels: 120, minimumLabelPixels: 11, pointBudget: 600_000 },
  extreme: { maxVisibleLabels: 60, minimumLabelPixels: 16, pointBudget: 350_000 },
} as const

/** One measure over its limit is enough. */
function classifyModelSizeTier(size: ModelSize): ModelSizeTier {
  // Extreme is asked first, because a size that reaches it also reaches the lower limits of large.
  if (reaches(size, modelSizeTierThresholds.extreme)) return 'extreme'
  return reaches(size, modelSizeTierThresholds.large) ? 'large' : 'normal'
}

export function buildModelPerformanceProfile(size: ModelSize = {}): ModelPerformanceProfile {
  const tier = classifyModelSizeTier(size)
  return {
    tier,
    ...tierBudgets[tier],
    deferSearchIndex: tier !== 'normal',
    annotationsUseLod: positive(size.annotations) >= modelSizeTierThresholds.extreme.annotations,
  }
}

/** Whether one more annotation label may be shown. */
export function acceptAnnotationLabel(
  label: { readonly projectedSpanPixels: number; readonly acceptedLabelCount: number },
  profile: ModelPerformanceProfile,
): boolean {
  if (!profile.annotationsUseLod) return true
  // In the extreme tier a label needs 16 pixels and fewer than 60 accepted before it. The caller
  // keeps that count, so the order in which labels are offered decides which ones get in.
  if (label.projectedSpanPixels < profile.minimumLabelPixels) return false
  return label.acceptedLabelCount < profile.maxVisibleLabels
}

export interface DimensionAnchorFacts {
  readonly dimensionCount: number
  /** Dimensions whose anchor lay away from what they measure. */
  readonly detachedAnchorCount: number
  readonly modelCenterDistance: number
  readonly modelDiagonal: number
}

const detachedBatchDefaults = {
  minimumDimensions: 20,
  minimumDetachedAnchors: 8,
  minimumDetachedRatio: 0.15,
  minimumFarOriginDimensions: 100,
  minimumFarOriginRatio: 5,
}

/**
 * A file whose dimensions lost their anchors in numbers, or whose model stands many times its own size away from the
 * origin, probably went through a faulty export.
 */
export function detectDetachedDimensionBatch(
  facts: DimensionAnchorFacts,
  thresholds: Partial<typeof detachedBatchDefaults> = {},
): Omit<DimensionAnchorReport, 'individuallyRepaired' | 'quarantinedLineObjects'> {
  const limits = { ...detachedBatchDefaults, ...thresholds }
  const dimensionCount = Math.floor(positive(facts.dimensionCount))
  // Capped at the number of dimensions, so that the ratio stays between 0 and 1.
  const detachedAnchorCount = Math.min(dimensionCount, Math.floor(positive(facts.detachedAnchorCount)))
  const detachedRatio = dimensionCount > 0 ? detachedAnchorCount / dimensionCount : 0
  // A diagonal near zero, as without any solids, gives 0 instead of a huge or infinite ratio.
  const farOriginRatio =
    facts.modelDiagonal > 1e-9 ? positive(facts.modelCenterDistance) / facts.modelDiagonal : 0
  // All three must hold: 8 of 20 is 0.4 and passes, while 8 of 100 is 0.08 and fails on the ratio
  // alone.
  const detachedBatch =
    dimensionCount >= limits.minimumDimensions &&
    detachedAnchorCount >= limits.minimumDetachedAnchors &&
    detachedRatio >= limits.minimumDetachedRatio
  const farOriginBatch =
    dimensionCount >= limits.minimumFarOriginDimensions && farOriginRatio >= limits.minimumFarOriginRatio
  // When both signs are met, the reason names the detached anchors.
  return {
    active: false,
    detected: detachedBatch || farOriginBatch,
    reason: detachedBatch ? 'detached-batch' : farOriginBatch ? 'far-origin-batch' : '',
    dimensionCount,
    detachedAnchorCount,
    detachedRatio,
    farOriginRatio,
  }
}

function reaches(size: ModelSize, limits: SizeLimits): boolean {
  return (Object.keys(limits) as (keyof SizeLimits)[]).some((key) => positive(size[key]) >= limits[key])
}

/**
 * Infinity becomes 0 like NaN and negatives, so an unusable measure cannot raise the tier.
 */
function positive(value: number | undefined): number {
  return typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : 0
}
