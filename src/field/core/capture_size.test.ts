/*
 * Checks the arithmetic and limits of capture sizes: typed sizes against a device, presets,
 * previews and the side that follows from the other. Devices are plain records of graphics limits
 * and memory, so no graphics card is needed.
 */
import { expect, test } from 'vitest'
import {
  capturePreviewSize,
  otherSideForAspect,
  presetCaptureSize,
  validateCaptureSize,
} from './capture_size.ts'

const phone = { graphicsLimits: [4096, 4096, 4096, 4096], memory: 8 }
const smallPhone = { ...phone, memory: 4 }
const wanted = { width: '1080', height: '1920', multiplier: '1', transparent: false }
const range = '宽高请输入至少64的整数；缩放比范围0.25–8'

// Each row holds a size, a device and the part of the result that matters. 4000 by 2500 is 10
// megapixels: it passes under the limit of 24 but fails under 8, which applies with less memory or
// transparency.
test.each([
  [wanted, phone, { ok: true, width: 1080, height: 1920, tileEdge: 2048 }],
  [{ ...wanted, multiplier: '0.5' }, phone, { ok: true, width: 540, height: 960 }],
  [{ ...wanted, multiplier: '8' }, phone, { reason: '截图超出安全上限：长边10000px、24百万像素' }],
  [{ ...wanted, multiplier: '0.2' }, phone, { reason: range }],
  [{ ...wanted, width: '63' }, phone, { reason: range }],
  [{ ...wanted, width: '100.5' }, phone, { reason: range }],
  [{ ...wanted, width: '' }, phone, { reason: range }],
  [{ ...wanted, width: 4000, height: 2500 }, phone, { ok: true }],
  [
    { ...wanted, width: 4000, height: 2500 },
    smallPhone,
    { reason: '截图超出安全上限：长边10000px、8百万像素' },
  ],
  [
    { ...wanted, width: 4000, height: 2500, transparent: true },
    phone,
    { reason: '透明PNG超出安全上限：长边10000px、8百万像素' },
  ],
  [wanted, { ...phone, graphicsLimits: [4096, Number.NaN] }, { reason: '无法读取当前设备的截图能力' }],
  [wanted, { ...phone, graphicsLimits: [1024, 4096] }, { tileEdge: 1024 }],
])('the size %j on %j', (size, device, expected) => {
  expect(validateCaptureSize(size, device)).toMatchObject(expected)
})

test('a preset keeps the aspect of the view; a transparent one is smaller', () => {
  const view = { width: 400, height: 800 }
  expect(presetCaptureSize(view, 2000, phone, false)).toMatchObject({ width: 1000, height: 2000 })
  // At the full 2000 a square would have 4 million pixels, so the preset has to shrink.
  const transparent = presetCaptureSize({ width: 800, height: 800 }, 2000, phone, true)!
  expect(transparent.width * transparent.height).toBeLessThanOrEqual(2e6)
})

test('a preview is small, unless the picture is too narrow for one', () => {
  // The long side goes from 2000 to 384, and 1000 shrinks alike to 192.
  expect(capturePreviewSize(1000, 2000)).toEqual({ width: 192, height: 384 })
  expect(capturePreviewSize(100, 200)).toEqual({ width: 100, height: 200 })
  // At a long side of 384 this one would be about 19 pixels high.
  expect(capturePreviewSize(2000, 100)).toBeNull()
})

test('the other side follows the aspect of the view', () => {
  // Aspect is width over height: 1500 / 0.5 = 3000, and the other way 1500 * 0.5 = 750.
  expect(otherSideForAspect('1500', 0.5, 'width')).toBe(3000)
  expect(otherSideForAspect('1500', 0.5, 'height')).toBe(750)
  expect(otherSideForAspect('12', 0.5, 'width')).toBeNull()
})
