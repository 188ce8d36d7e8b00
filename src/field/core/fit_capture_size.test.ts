/*
 * Checks the size fitted to a view when different limits hold it back, then the refusal of a view
 * or a graphics limit of zero.
 */
import { expect, test } from 'vitest'
import { fitCaptureSize } from './fit_capture_size.ts'

// The smallest scale wins: 1000 by 500 gets 3200 / 1000 = 3.2, but with 2e6 pixels only sqrt(2e6 /
// 500,000) = 2.
test.each([
  ['enlarges a small view', { width: 1000, height: 500 }, [3200, 1600]],
  ['keeps to the pixels that the memory allows', { width: 1000, height: 500, maxPixels: 2e6 }, [2000, 1000]],
  ['keeps to the graphics card', { width: 400, height: 800, maxRenderbufferSize: 2048 }, [1024, 2048]],
  ['leaves a thin strip one pixel', { width: 100_000, height: 1, targetLongEdge: 100 }, [100, 1]],
])('%s', (_case, view, [width, height]) => {
  // The view is spread last, so a case's own 2048 replaces 16384.
  const size = fitCaptureSize({ maxRenderbufferSize: 16384, ...view })
  expect(size).toMatchObject({ ok: true, width, height, pixels: width! * height! })
})

test('refuses what has no size', () => {
  const refused = { ok: false, reason: 'invalid-capability' }
  expect(fitCaptureSize({ width: 0, height: 10, maxRenderbufferSize: 4096 })).toEqual(refused)
  expect(fitCaptureSize({ width: 10, height: 10, maxRenderbufferSize: 0 })).toEqual(refused)
})
