import type { Point3 } from './points.ts'
import { lengthUnit } from './units.ts'

/** More of them say nothing that was measured. */
const mostDecimals = 8

/** By the number of decimals. Making a format costs more than using it. What rounds to zero has no sign. */
const formats = Array.from(
  { length: mostDecimals + 1 },
  (_, maximumFractionDigits) =>
    new Intl.NumberFormat('zh-CN', { maximumFractionDigits, signDisplay: 'negative' }),
)

/** The larger the number, the fewer decimals. A small one keeps three digits, as far as so many decimals are allowed. */
function formatNumber(value: number, most = mostDecimals): string {
  const size = Math.abs(value)
  const decimals = size < 1 ? 2 - Math.floor(Math.log10(size)) : size < 100 ? 2 : size < 10_000 ? 1 : 0
  return formats[Math.min(decimals, most)]!.format(value)
}

/**
 * A length in model units, as a number of what `lengthUnit` names. `unit`: millimetres per model unit, null when unknown. It may be one
 * of metres, so small lengths keep more decimals than millimetres do.
 */
export const formatLengthNumber = (value: number, unit: number | null) =>
  formatNumber(value * (unit ?? 1), unit ? 2 : 5)

/** A length in model units as the user reads it. */
export function formatLength(value: number, unit: number | null, approximate = false): string {
  return `${approximate ? '≈' : ''}${formatLengthNumber(value, unit)} ${lengthUnit(unit)}`
}

export interface PointCoordinates {
  readonly lines: string[]
  readonly compactText: string
  readonly values: Point3
  readonly unit: 'mm' | '模型单位'
  readonly converted: boolean
}

/** A world point in whole millimetres, or in whole model units when their size is unknown. */
export function formatPointCoordinates(
  point: Point3,
  unit: number | null,
  approximate = false,
): PointCoordinates {
  const [x, y, z] = point.map((coordinate) => coordinate * (unit ?? 1)) as [number, number, number]
  const unitName = lengthUnit(unit)
  const texts = [x, y, z].map((value) => String(Number(value.toFixed(0)) || 0))
  return {
    lines: texts.map((text, axis) => `${'XYZ'[axis]}${approximate ? '≈' : '='}${text} ${unitName}`),
    compactText: `${approximate ? '≈' : ''}${texts.join(', ')} ${unitName}`,
    values: [x, y, z],
    unit: unitName,
    converted: unit !== null,
  }
}

/** In square millimetres. Told in square metres, smaller areas would have more zeros than digits. */
const leastSquareMeters = 1000

/** Of a small round thing the drawn triangles tell no more than square centimetres. */
const decimalsOfUnsure = 4

const formatMetricArea = (area: number, approximate: boolean) =>
  area < leastSquareMeters
    ? `${formatNumber(Number(area.toPrecision(3)))} mm²`
    : `${formatNumber(area / 1e6, approximate ? decimalsOfUnsure : mostDecimals)} ㎡`

/** An area in square model units as the user reads it. */
export function formatArea(value: number, unit: number | null, approximate = false): string {
  const text = unit ? formatMetricArea(value * unit ** 2, approximate) : `${formatNumber(value)} 模型单位²`
  return approximate ? `≈${text}` : text
}

/** Tenths of a degree, without a zero after the point. */
export function formatAngle(degrees: number, approximate = false): string {
  return `${approximate ? '≈' : ''}${Math.round(degrees * 10) / 10}°`
}
