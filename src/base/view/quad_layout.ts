import { VIEW_KEYS, type ViewKey } from './view_keys.ts'

/** One view's part of the quad overlay, in overlay pixels. */
export interface QuadViewCell {
  readonly view: ViewKey
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
}

const wholePixels = (length: number) => Math.max(1, Math.floor(length) || 1)

/** Two rows of two, in the order of the view keys. Odd pixels go to the right column and the lower row. */
export function layoutQuadViews(width: number, height: number): QuadViewCell[] {
  const [fullWidth, fullHeight] = [wholePixels(width), wholePixels(height)]
  const leftWidth = Math.floor(fullWidth / 2)
  const upperHeight = Math.floor(fullHeight / 2)
  return VIEW_KEYS.map((view, index) => {
    const isRight = index % 2 === 1
    const isLower = index >= 2
    return {
      view,
      x: isRight ? leftWidth : 0,
      y: isLower ? upperHeight : 0,
      width: isRight ? fullWidth - leftWidth : leftWidth,
      height: isLower ? fullHeight - upperHeight : upperHeight,
    }
  })
}
