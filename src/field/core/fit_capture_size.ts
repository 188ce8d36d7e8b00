/** A picture of a view, as large as asked for and as the graphics card and the memory of a phone allow. */

const targetLongEdge = 3200
const mostPixels = 8_000_000
const longEdgeLimit = 4096

export type CaptureSize =
  | {
      readonly ok: true
      readonly width: number
      readonly height: number
      readonly pixels: number
      /** Captured pixels for one pixel of the view. */
      readonly scale: number
    }
  | { readonly ok: false; readonly reason: 'invalid-capability' }

const orDefault = (value: number | undefined, standard: number) =>
  value !== undefined && value > 0 ? Math.max(1, value) : standard

/** Fits the size of a view to the capture; a small view is enlarged. */
export function fitCaptureSize(view: {
  readonly width: number
  readonly height: number
  readonly maxRenderbufferSize: number
  readonly targetLongEdge?: number
  readonly maxPixels?: number
  readonly longEdgeLimit?: number
}): CaptureSize {
  const { width, height } = view
  const renderbuffer = Math.floor(view.maxRenderbufferSize)
  const budget = orDefault(view.maxPixels, mostPixels)
  const edge = Math.min(renderbuffer, orDefault(view.longEdgeLimit, longEdgeLimit))
  const longSide = Math.max(width, height)
  const scale = Math.min(
    orDefault(view.targetLongEdge, targetLongEdge) / longSide,
    edge / longSide,
    Math.sqrt(budget / (width * height)),
  )
  const usable = width > 0 && height > 0 && renderbuffer > 0 && scale > 0 && Number.isFinite(scale)
  if (!usable) return { ok: false, reason: 'invalid-capability' }

  // Rounded down, a side of at least one pixel may still be too much for the budget of a very long strip.
  const whole = (length: number) => Math.min(edge, Math.max(1, Math.floor(length)))
  const [fullWidth, fullHeight] = [whole(width * scale), whole(height * scale)]
  const shrink = Math.min(1, Math.sqrt(budget / (fullWidth * fullHeight)))
  const [capturedWidth, capturedHeight] = [whole(fullWidth * shrink), whole(fullHeight * shrink)]
  return {
    ok: true,
    width: capturedWidth,
    height: capturedHeight,
    pixels: capturedWidth * capturedHeight,
    scale: Math.min(capturedWidth / width, capturedHeight / height),
  }
}
