import { expect, test } from 'vitest'
import { readTypedValue, typedMoveLabel } from './typed_value.ts'

test.each([
  ['translate', ' 25.5 ', { value: 25.5 }],
  ['translate', '', { error: '请输入数值' }],
  ['rotate', '1e999', { error: '请输入有效的有限数值' }],
  ['translate', '-25', { error: '请输入非负数，再用正向或负向按钮选择方向' }],
  ['scale', '0', { error: '缩放倍数必须大于 0' }],
] as const)('%s by "%s"', (mode, text, result) => {
  expect(readTypedValue(mode, text)).toEqual(result)
})

test.each([
  [{ mode: 'translate', axis: 'X' }, 100, 'mm', 1, '沿 X轴正向移动 100 mm'],
  [{ mode: 'rotate', axis: 'Z' }, 90, '°', -1, '绕Z轴负向旋转 90°'],
  [{ mode: 'scale', axis: 'XYZ' }, 1.1, '倍', 1, 'XYZ 等比缩放 1.1 倍'],
] as const)('%o by %s %s', (handle, value, unit, direction, label) => {
  expect(typedMoveLabel(handle, value, unit, direction)).toBe(label)
})
