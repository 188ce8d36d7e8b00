/** The part of the page's height that the on-screen keyboard leaves free, in layout pixels. */
export interface VisibleBand {
  readonly top: number
  readonly height: number
  readonly bottom: number
}

export function visualViewportBand(viewport: {
  layoutHeight: number
  visualHeight?: number
  visualOffsetTop?: number
}): VisibleBand {
  const layoutHeight = Math.max(1, viewport.layoutHeight || 1)
  const height = Math.min(layoutHeight, Math.max(1, viewport.visualHeight || layoutHeight))
  const top = Math.min(layoutHeight - height, Math.max(0, viewport.visualOffsetTop || 0))
  return { top, height, bottom: layoutHeight - top - height }
}
