import { formatMeasurementNumber } from '../../base/geometry/formats.ts'
import type { GizmoAxis, GizmoHandle, GizmoMode } from './gizmo_layout.ts'

/** What is typed for a handle of the gizmo, and how it reads afterwards. */

export interface TypedValueField {
  readonly label: string
  readonly initial: string
  readonly min: string
  readonly placeholder: string
}

export const typedValueFields: Readonly<Record<GizmoMode, TypedValueField>> = {
  translate: { label: '移动距离', initial: '100', min: '0', placeholder: '请输入非负数' },
  rotate: { label: '旋转角度', initial: '90', min: '0', placeholder: '请输入非负数' },
  scale: { label: '缩放倍数', initial: '1.1', min: '0.000001', placeholder: '例如 1.2' },
}

export type TypedValue = { readonly value: number } | { readonly error: string }

/** The sign is chosen with the direction buttons. */
export function readTypedValue(mode: GizmoMode, text: string): TypedValue {
  const value = Number(text)
  if (text.trim() === '') return { error: '请输入数值' }
  if (!Number.isFinite(value)) return { error: '请输入有效的有限数值' }
  if (mode === 'scale') return value > 0 ? { value } : { error: '缩放倍数必须大于 0' }
  return value >= 0 ? { value } : { error: '请输入非负数，再用正向或负向按钮选择方向' }
}

export function axisWord(axis: GizmoAxis): string {
  return axis === 'XYZ' ? 'XYZ 等比' : `${axis}轴`
}

/** As in "沿 X轴正向移动 100 mm". */
export function typedMoveLabel(
  { mode, axis }: GizmoHandle,
  value: number,
  unit: string,
  direction: number,
): string {
  const number = formatMeasurementNumber(value)
  const way = direction < 0 ? '负向' : '正向'
  if (mode === 'scale') return `${axisWord(axis)}缩放 ${number} ${unit}`
  if (mode === 'rotate') return `绕${axisWord(axis)}${way}旋转 ${number}${unit}`
  return `沿 ${axisWord(axis)}${way}移动 ${number} ${unit}`
}
