/*
 * Checks which typed texts become a value and which a refusal, per mode of the gizmo, and how a
 * finished step is worded.
 */
import { expect, test } from 'vitest'
import { readTypedValue, typedMoveLabel, typedValueRange } from './typed_value.ts'

/**
 * The smallest length of 0.1 is replaced by 0 for a move, which is why 0.01 is accepted below.
 */
const lengths = { name: '移动距离', min: 0.1, max: 90_000, unit: 'mm' }

// 1e999 overflows to Infinity and is refused as not finite, while 1e30 is a number that merely
// lies out of range.
test.each([
  ['translate', ' 25.5 ', { value: 25.5 }],
  ['translate', '0.01', { value: 0.01 }],
  ['translate', '', { refusal: '请输入数值' }],
  ['translate', '1e9', { refusal: '移动距离（mm）请输入 0–90,000' }],
  ['translate', '-25', { refusal: '请输入非负数，再用正向或负向按钮选择方向' }],
  ['rotate', '1e999', { refusal: '请输入有效的有限数值' }],
  ['rotate', '1e30', { refusal: '旋转角度（°）请输入 0–3,600' }],
  ['rotate', '720', { refusal: '旋转角度为 720 时没有变化', changesNothing: true }],
  ['scale', '0', { refusal: '缩放倍数请输入 0.001–1,000' }],
  ['scale', '1', { refusal: '缩放倍数为 1 时没有变化', changesNothing: true }],
] as const)('%s by "%s"', (mode, text, result) => {
  expect(readTypedValue(text, typedValueRange(mode, lengths))).toEqual(result)
})

test.each([
  [{ mode: 'translate', axis: 'X' }, 100, 'mm', 1, '沿 X轴正向移动 100 mm'],
  [{ mode: 'rotate', axis: 'Z' }, 90, '°', -1, '绕Z轴负向旋转 90°'],
  [{ mode: 'scale', axis: 'XYZ' }, 1.1, '倍', 1, 'XYZ 等比缩放 1.1 倍'],
] as const)('%o by %s %s', (handle, value, unit, direction, label) => {
  expect(typedMoveLabel(handle, value, unit, direction)).toBe(label)
})
