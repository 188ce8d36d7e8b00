/**
 * Which numbers make sense where the user types one. Whoever asks for a number says so with such a range and reads it by
 * `readTypedNumber`: it is taken as it was typed, or refused with the reason.
 */
export interface NumberRange {
  /** What the number is, as the user reads it. */
  readonly name: string
  readonly min: number
  readonly max: number
  readonly unit?: string
  readonly isWhole?: boolean
  /** True for a number with which all would stay as it is. */
  readonly changesNothing?: (value: number) => boolean
}

export type TypedNumber =
  { readonly value: number } | { readonly refusal: string; readonly changesNothing?: boolean }

/** What is closer to zero than this is no length, no turn and no growth. */
const tolerance = 1e-7

export const isNone = (value: number) => Math.abs(value) < tolerance

/** More turns than this are a slip of the finger. */
const mostDegrees = 3600

export const angleRange: NumberRange = {
  name: '旋转角度',
  min: -mostDegrees,
  max: mostDegrees,
  unit: '°',
  changesNothing: (degrees) => isNone(degrees - 360 * Math.round(degrees / 360)),
}

/** From metres to millimetres and back. */
export const scaleRange: NumberRange = {
  name: '缩放倍数',
  min: 0.001,
  max: 1000,
  changesNothing: (factor) => isNone(factor - 1),
}

export function readTypedNumber(typed: string | number, range: NumberRange): TypedNumber {
  const { name, min, max, unit = '', isWhole, changesNothing } = range
  if (String(typed).trim() === '') return { refusal: '请输入数值' }
  const value = Number(typed)
  if (!Number.isFinite(value)) return { refusal: '请输入有效的有限数值' }
  if (value < min || value > max || (isWhole && !Number.isInteger(value)))
    return { refusal: `${name}${unit && `（${unit}）`}请输入 ${rangeText(range)}` }
  if (changesNothing?.(value))
    return { refusal: `${name}为 ${formatTypedNumber(value)} 时没有变化`, changesNothing: true }
  return { value }
}

function rangeText({ min, max, isWhole }: NumberRange): string {
  const most = formatTypedNumber(max)
  return min === -max ? `±${most} 以内的数` : `${formatTypedNumber(min)}–${most}${isWhole ? ' 的整数' : ''}`
}

/** With all of its digits, however small it is. */
const digits = new Intl.NumberFormat('zh-CN', { maximumSignificantDigits: 15 })

export const formatTypedNumber = (value: number) => digits.format(value)
