import { clampColorPart, hexColorToRgb, toColorChannel } from '../../base/view/colors.ts'

/** Black and white are the farthest from each other. */
const rgbDistancePerPercent = Math.hypot(255, 255, 255) / 100

type Rgb = readonly [number, number, number]

/** Channels 0 to 255 of six hexadecimal digits, of three numbers, or of a record whose channels may also run to 1. */
export function parseRgbColor(value: unknown): Rgb | null {
  if (typeof value === 'string') return hexColorToRgb(value.trim())
  if (Array.isArray(value)) {
    return value.length === 3 && value.every((part) => part >= 0 && part <= 255) ? (value as never) : null
  }
  const { r, g, b } = (value ?? {}) as Record<string, unknown>
  const parts = [r, g, b]
  if (!parts.every(Number.isFinite)) return null
  const scale = Math.max(...(parts as number[])) <= 1 ? 255 : 1
  return parts.map((part) => toColorChannel((part as number) * scale)) as never
}

/** The tolerance is a percentage of the distance between black and white. */
export function colorWithinTolerance(a: unknown, b: unknown, tolerance: unknown = 0): boolean {
  const [first, second] = [parseRgbColor(a), parseRgbColor(b)]
  if (!first || !second) return false
  const distance = Math.hypot(...first.map((part, channel) => part - second[channel]!))
  return distance <= clampColorPart(tolerance, 0, 100) * rgbDistancePerPercent + 1e-9
}
