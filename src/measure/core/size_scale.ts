export const maximumSizeLevel = 2000

/** A whole size level, 1 to 2000; the fallback stands in for what is no number. */
export function clampSizeLevel(value: unknown, fallback = 30): number {
  const given = value === null || value === '' ? Number.NaN : Number(value)
  const level = Number.isFinite(given) ? given : fallback
  return Math.min(maximumSizeLevel, Math.max(1, Math.round(level)))
}

export function sliderMaximumLevel(value: unknown, fallback = 200): number {
  return clampSizeLevel(value, fallback)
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
