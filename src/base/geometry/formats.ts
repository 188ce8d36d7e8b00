import type { Point3 } from './points.ts'
import { lengthUnit } from './units.ts'

/** By the number of decimals. Making a format costs more than using it. What rounds to zero has no sign. */
const formats = [0, 1, 2, 3, 4, 5, 6].map(
  (maximumFractionDigits) =>
    new Intl.NumberFormat('zh-CN', { maximumFractionDigits, signDisplay: 'negative' }),
)

/** Lengths and areas: the larger the number, the fewer decimals. */
export function formatMeasurementNumber(value: number): string {
  const size = Math.abs(value)
  const decimals = size >= 10_000 ? 0 : size >= 100 ? 1 : 2
  return formats[decimals]!.format(value)
}

/** A length in model units as the user reads it. `unit`: millimetres per model unit, null when unknown. */
export function formatLength(value: number, unit: number | null, approximate = false): string {
  const text = unit
    ? `${formatMeasurementNumber(value * unit)} mm`
    : `${formatMeasurementNumber(value)} 模型单位`
  return approximate ? `≈${text}` : text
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

/** With two decimals a bracket of 60 × 80 mm would have no area. */
export function formatSquareMeters(value: number): string {
  const size = Math.abs(value)
  const text = size >= 0.1 ? formatMeasurementNumber(value) : formats[size >= 0.001 ? 4 : 6]!.format(value)
  return `${text} ㎡`
}

/** An area in square model units as the user reads it. */
export function formatArea(value: number, unit: number | null, approximate = false): string {
  const text = unit
    ? formatSquareMeters((value * unit * unit) / 1e6)
    : `${formatMeasurementNumber(value)} 模型单位²`
  return approximate ? `≈${text}` : text
}

/** Tenths of a degree, without a zero after the point. */
export function formatAngle(degrees: number, approximate = false): string {
  return `${approximate ? '≈' : ''}${Math.round(degrees * 10) / 10}°`
}
