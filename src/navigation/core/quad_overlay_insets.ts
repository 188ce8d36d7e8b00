type Rectangle = Pick<DOMRectReadOnly, 'top' | 'bottom' | 'width' | 'height'>

const isVisible = (rectangle: Rectangle | null): rectangle is Rectangle =>
  rectangle !== null && rectangle.width > 0 && rectangle.height > 0

/** How far the four views keep from the edges of the viewport, to stay clear of the bars above and below. */
export interface OverlayInsets {
  readonly top: number
  readonly right: number
  readonly bottom: number
  readonly left: number
}

/** In client pixels. Null while the viewport has no size. At least one pixel is left, however low the viewport. */
export function computeQuadOverlayInsets(page: {
  readonly viewport: Rectangle
  /** Where the lowest thing ends that stands above the views; null without any. */
  readonly barsBottom: number | null
  readonly toolbar: Rectangle | null
  readonly gap: number
  readonly leftGap: number
  readonly rightGap: number
}): OverlayInsets | null {
  const { viewport, barsBottom, toolbar, gap } = page
  if (!isVisible(viewport)) return null
  const upperEdge = Math.max(viewport.top, barsBottom ?? viewport.top)
  const lowerEdge = isVisible(toolbar) ? toolbar.top : viewport.bottom
  const within = (length: number, available: number) =>
    Math.max(0, Math.min(available - 1, Math.ceil(length)))

  const top = within(upperEdge - viewport.top + gap, viewport.height)
  const bottom = within(viewport.bottom - lowerEdge + gap, viewport.height - top)
  const left = within(page.leftGap, viewport.width)
  const right = within(page.rightGap, viewport.width - left)
  return { top, right, bottom, left }
}
