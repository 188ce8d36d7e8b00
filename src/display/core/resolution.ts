import { type DisplayQuality, normalizeDisplayQuality } from '../../base/view/settings_record.ts'

const QUALITY_CAPS: Record<DisplayQuality, number> = { performance: 1, balanced: 1.5, high: 2.25, ultra: 3 }

/** Device pixels that a phone still fills fluently. */
const PIXEL_BUDGET = 3_000_000
/** Below this lines and texts are hard to read, whatever the budget says. */
const LOWEST_RATIO = 0.75

/** Device pixels per layout pixel for a viewport of that many layout pixels. */
export function renderPixelRatio(view: {
  quality: DisplayQuality
  devicePixelRatio: number
  width: number
  height: number
  /** The longest side of a drawing buffer; 0 when unknown. */
  maximumBufferSize: number
}): number {
  const width = Math.max(1, view.width || 1)
  const height = Math.max(1, view.height || 1)
  return Math.max(
    LOWEST_RATIO,
    Math.min(
      view.devicePixelRatio || 1,
      QUALITY_CAPS[normalizeDisplayQuality(view.quality)],
      Math.sqrt(PIXEL_BUDGET / (width * height)),
      (view.maximumBufferSize || 4096) / Math.max(width, height),
    ),
  )
}
