/*
 * Pins down the limits of size_tiers.ts by calling its three functions with plain numbers on both
 * sides of each border. Profiles built from a size feed the label checks, and the dimension facts
 * go straight into the batch detector, so no model or state is set up.
 */
import { expect, test } from 'vitest'
import {
  acceptAnnotationLabel,
  buildModelPerformanceProfile,
  detectDetachedDimensionBatch,
  type ModelSize,
} from './size_tiers.ts'

const MIB = 1024 * 1024

// Missing, negative, NaN and infinite measures count as 0, hence normal. The last two rows differ
// in one point: 25,000 renderables give extreme without label thinning, 8,000 annotations bring
// both.
test.each<[ModelSize, string, boolean]>([
  [{}, 'normal', false],
  [{ fileBytes: Number.NaN, renderables: -1, annotations: Number.POSITIVE_INFINITY }, 'normal', false],
  [{ fileBytes: 48 * MIB - 1, renderables: 11_999, points: 499_999 }, 'normal', false],
  [{ fileBytes: 48 * MIB }, 'large', false],
  [{ annotations: 3_000 }, 'large', false],
  [{ renderables: 25_000 }, 'extreme', false],
  [{ annotations: 8_000 }, 'extreme', true],
])('%o is %s', (size, tier, annotationsUseLod) => {
  expect(buildModelPerformanceProfile(size)).toMatchObject({ tier, annotationsUseLod })
})

test('a heavy drawing shows its largest 60 labels, others show all', () => {
  const heavy = buildModelPerformanceProfile({ annotations: 8_000 })
  const label = (projectedSpanPixels: number, acceptedLabelCount: number) => ({
    projectedSpanPixels,
    acceptedLabelCount,
  })
  expect(acceptAnnotationLabel(label(16, 59), heavy)).toBe(true)
  expect(acceptAnnotationLabel(label(16, 60), heavy)).toBe(false)
  expect(acceptAnnotationLabel(label(15, 0), heavy)).toBe(false)
  expect(acceptAnnotationLabel(label(0, 9_999), buildModelPerformanceProfile())).toBe(true)
})

// With 19 dimensions the minimum of 20 is missed; 14 of 100 is 0.14, short of 0.15. A distance of
// 50 over a diagonal of 10 is 5, which counts from 100 dimensions on.
test.each([
  [19, 19, 0, ''],
  [20, 8, 0, 'detached-batch'],
  [100, 14, 0, ''],
  [100, 0, 50, 'far-origin-batch'],
  [99, 0, 50, ''],
])(
  '%i dimensions, %i detached, %i away from the origin: “%s”',
  (dimensionCount, detached, distance, reason) => {
    const report = detectDetachedDimensionBatch({
      dimensionCount,
      detachedAnchorCount: detached,
      modelCenterDistance: distance,
      modelDiagonal: 10,
    })
    expect(report).toMatchObject({ reason, detected: reason !== '' })
  },
)
