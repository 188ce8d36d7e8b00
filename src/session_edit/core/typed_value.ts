/*
 * Turns the text typed for a gizmo handle into a number or a refusal, and words the finished step.
 * The mode picks the range, and the text is then read against it. The sign travels apart from the
 * number, as a direction that comes in again with the label.
 */
import {
  angleRange,
  formatTypedNumber,
  isNone,
  type NumberRange,
  readTypedNumber,
  scaleRange,
  type TypedNumber,
} from '../../base/interaction/typed_number.ts'
import type { GizmoAxis, GizmoHandle, GizmoMode } from './gizmo_layout.ts'

/** What is typed for a handle of the gizmo, and how it reads afterwards. */

export interface TypedValueField {
  readonly label: string
  readonly initial: string
  readonly placeholder: string
}

export const typedValueFields: Readonly<Record<GizmoMode, TypedValueField>> = {
  translate: { label: '移动距离', initial: '100', placeholder: '请输入非负数' },
  rotate: { label: '旋转角度', initial: '90', placeholder: '请输入非负数' },
  scale: { label: '缩放倍数', initial: '1.1', placeholder: '例如 1.2' },
}

/** The sign is chosen with the direction buttons. */
export function typedValueRange(mode: GizmoMode, lengths: NumberRange): NumberRange {
  if (mode === 'scale') return scaleRange
  // Zero as the lower bound also switches on the refusal of negative numbers in readTypedValue.
  return mode === 'rotate' ? { ...angleRange, min: 0 } : { ...lengths, min: 0, changesNothing: isNone }
}

export function readTypedValue(text: string, range: NumberRange): TypedNumber {
  // Text that is no number gives NaN, which is not below 0, so it goes on to the general reader,
  // as does empty text, which counts as 0 here.
  if (range.min === 0 && Number(text) < 0) return { refusal: '请输入非负数，再用正向或负向按钮选择方向' }
  return readTypedNumber(text, range)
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
  const number = formatTypedNumber(value)
  // A direction of 0 reads as forwards; scaling leaves the word out.
  const way = direction < 0 ? '负向' : '正向'
  if (mode === 'scale') return `${axisWord(axis)}缩放 ${number} ${unit}`
  if (mode === 'rotate') return `绕${axisWord(axis)}${way}旋转 ${number}${unit}`
  return `沿 ${axisWord(axis)}${way}移动 ${number} ${unit}`
}
