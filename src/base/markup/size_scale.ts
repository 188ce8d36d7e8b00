import { MathUtils } from 'three'
import { writtenNumberOr } from '../storage/stored_values.ts'
export const maximumSizeLevel = 2000
export const defaultSizeLevel = 30

/** A whole size level, 1 to 2000; the fallback stands in for what is no number. */
export function clampSizeLevel(value: unknown, fallback = defaultSizeLevel): number {
  return MathUtils.clamp(Math.round(writtenNumberOr(value, fallback)), 1, maximumSizeLevel)
}

export function sliderMaximumLevel(value: unknown, fallback = 200): number {
  return clampSizeLevel(value, fallback)
}

/** Pixels per level up to level 30, and of the curve above it at its end. */
const smallSlope = 10.6 / 29
const largeSlope = 18 / (100 * Math.LN2)

/**
 * Font size in CSS pixels: 1.4 at level 1, 12 at 30, 113.8 at 100, 191.6 at 2000. Steps are even up to level 30; from level
 * 100 on, each doubling of the level adds as much as the last one. A smooth curve joins the two.
 */
export function fontSizeForLevel(sizeLevel: unknown = defaultSizeLevel): number {
  const level = clampSizeLevel(sizeLevel)
  if (level <= 30) return 1.4 + (level - 1) * smallSlope
  if (level >= 100) return Math.round((36 + 18 * Math.log2(level / 5)) * 10) / 10
  const t = (level - 30) / 70
  const [t2, t3] = [t * t, t * t * t]
  return (
    (2 * t3 - 3 * t2 + 1) * 12 +
    (t3 - 2 * t2 + t) * 70 * smallSlope +
    (3 * t2 - 2 * t3) * 113.8 +
    (t3 - t2) * 70 * largeSlope
  )
}

/** The level whose font is nearest to a size in pixels. */
function sizeLevelForFontSize(pixels: number): number {
  if (!(pixels > 0)) return defaultSizeLevel
  let [low, high] = [1, maximumSizeLevel]
  while (low < high) {
    const middle = Math.floor((low + high) / 2)
    if (fontSizeForLevel(middle) >= pixels) high = middle
    else low = middle + 1
  }
  const below = Math.max(1, low - 1)
  return pixels - fontSizeForLevel(below) <= fontSizeForLevel(low) - pixels ? below : low
}

/** What the size of a markup reads of its record. */
export interface SizedMarkup {
  readonly type?: string
  readonly sizeLevel?: number
  readonly fontSize?: number
  readonly arrowSizeLevel?: number
}

/** Records of an earlier version have only a font size; their measurements all had the same one. */
const earlierMeasurementFontSize = 28

export function sizeLevelOf({ type, sizeLevel, fontSize = 0 }: SizedMarkup): number {
  if (Number.isFinite(sizeLevel)) return clampSizeLevel(sizeLevel)
  if (type === 'measurement' && fontSize === earlierMeasurementFontSize) return defaultSizeLevel
  return sizeLevelForFontSize(fontSize)
}

/** In CSS pixels. */
export function markupFontSizePx({ sizeLevel, fontSize = 0 }: SizedMarkup): number {
  if (Number.isFinite(sizeLevel)) return fontSizeForLevel(sizeLevel)
  return fontSize > 0 ? fontSize : fontSizeForLevel()
}

/** How much smaller the paddings and strokes of a small mark are; 1 for every text of 14 pixels and more. */
export function decorationScale({ sizeLevel }: { readonly sizeLevel?: number }): number {
  return Number.isFinite(sizeLevel) ? Math.min(1, fontSizeForLevel(sizeLevel) / 14) : 1
}

export type TypedSizeLevel =
  | { readonly ok: false; readonly reason: 'required' | 'invalid' }
  | {
      readonly ok: true
      readonly value: number
      /** Why the value isn't what was typed; empty when it is. */
      readonly reason: '' | 'below-minimum' | 'above-maximum' | 'rounded'
    }

/** Reads a typed size level and says how it had to be changed. */
export function validateSizeLevel(typed: string | number): TypedSizeLevel {
  if (typeof typed === 'string' && typed.trim() === '') return { ok: false, reason: 'required' }
  const level = Number(typed)
  if (!Number.isFinite(level)) return { ok: false, reason: 'invalid' }
  const value = clampSizeLevel(level)
  if (level < 1) return { ok: true, value, reason: 'below-minimum' }
  if (level > maximumSizeLevel) return { ok: true, value, reason: 'above-maximum' }
  return { ok: true, value, reason: value === level ? '' : 'rounded' }
}
