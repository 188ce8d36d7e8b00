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
