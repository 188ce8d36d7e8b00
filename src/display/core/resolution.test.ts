/*
 * Checks that the tightest of several limits sets the pixel ratio, down to a lowest value.
 */
import { expect, test } from 'vitest'
import { renderPixelRatio } from './resolution.ts'

type View = Parameters<typeof renderPixelRatio>[0]
/**
 * Unchanged, the pixel budget would decide, at about 2.82, so each case has to bring its own limit
 * below that.
 */
const phone: View = {
  quality: 'ultra',
  devicePixelRatio: 3,
  width: 412,
  height: 915,
  maximumBufferSize: 8192,
}

// For example, 1080 by 2340 gives the root of 3,000,000 / 2,527,200, and 4096 / 4000 gives 1.024.
test.each<[string, Partial<View>, number]>([
  ['the quality caps a sharp screen', { quality: 'balanced' }, 1.5],
  ['the pixel budget caps a large viewport', { width: 1080, height: 2340 }, 1.09],
  ['the drawing buffer caps a long viewport', { width: 100, height: 4000, maximumBufferSize: 4096 }, 1.02],
  ['it never gets too coarse to read', { devicePixelRatio: 0.5 }, 0.75],
  ['an unknown quality counts as the standard one', { quality: 'best' as 'high' }, 1.5],
  ['a viewport without a size yet', { width: 0, height: 0, devicePixelRatio: 2 }, 2],
])('%s', (_case, view, expected) => {
  expect(renderPixelRatio({ ...phone, ...view })).toBeCloseTo(expected, 2)
})
