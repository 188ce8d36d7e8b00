import type { ScreenPoint } from '../../base/geometry/points.ts'
import type { SizedMarkup } from '../../base/markup/size_scale.ts'

/** Length in CSS pixels by arrow size level, 1 to 5. */
const arrowHeadLengths = [10, 15, 20, 26, 34]

const arrowHeadHalfWidth = 0.43

export const defaultArrowSizeLevel = 2

/** A whole arrow size level, 1 to 5. */
export function clampArrowSizeLevel(value: unknown): number {
  const level = typeof value === 'number' && Number.isFinite(value) ? value : defaultArrowSizeLevel
  return Math.min(arrowHeadLengths.length, Math.max(1, Math.round(level)))
}

/** The head of a line from tail to tip: its point and its two rear corners. */
export function arrowHeadTriangle(
  tail: ScreenPoint,
  tip: ScreenPoint,
  { arrowSizeLevel }: SizedMarkup = {},
): ScreenPoint[] {
  const headLength = arrowHeadLengths[clampArrowSizeLevel(arrowSizeLevel) - 1]
  return triangleAtTip(tail, tip, headLength, arrowHeadHalfWidth * headLength)
}

/** A line without length gets a head that points to the right. */
export function triangleAtTip(
  tail: ScreenPoint,
  tip: ScreenPoint,
  length: number,
  halfWidth: number,
): ScreenPoint[] {
  const distance = Math.hypot(tip.x - tail.x, tip.y - tail.y)
  const [x, y] = distance > 1e-9 ? [(tip.x - tail.x) / distance, (tip.y - tail.y) / distance] : [1, 0]
  const rear = { x: tip.x - x * length, y: tip.y - y * length }
  return [
    tip,
    { x: rear.x - y * halfWidth, y: rear.y + x * halfWidth },
    { x: rear.x + y * halfWidth, y: rear.y - x * halfWidth },
  ]
}
