import { MathUtils } from 'three'
import type { ScreenPoint } from '../../base/geometry/points.ts'
import type { LabelBox } from '../../measure/records.ts'
import { triangleAtTip } from './arrow_heads.ts'

/** Sizes on the screen are in pixels, y downwards. */

/** A label's anchor that is projected to fractions of the view; a little outside of it the label still shows. */
export function isAnchorNearViewport(
  anchor: ScreenPoint,
  view: { readonly width: number; readonly height: number },
  marginPx = 10,
): boolean {
  const [marginX, marginY] = [marginPx / view.width, marginPx / view.height]
  return anchor.x >= -marginX && anchor.x <= 1 + marginX && anchor.y >= -marginY && anchor.y <= 1 + marginY
}

/** The label that a tap means: the nearest within the padding, of several equally near ones the last, which lies on top. */
export function nearestLabel<Label extends { readonly box: LabelBox }>(
  { x, y }: ScreenPoint,
  labels: readonly Label[],
  padding: number,
): Label | null {
  let nearest: Label | null = null
  let shortest = padding
  for (const label of labels) {
    const { left, top, right, bottom } = label.box
    const distance = Math.hypot(Math.max(left - x, 0, x - right), Math.max(top - y, 0, y - bottom))
    if (distance > shortest) continue
    nearest = label
    shortest = distance
  }
  return nearest
}

/**
 * The leader of a radius: a straight leg from the tip, a short horizontal landing into the middle of the box's near side,
 * and an arrow head at the tip. `visualScale` is the label's own scale, `pixelScale` output pixels per CSS pixel.
 */
export function layoutLeaderArrow(
  tip: ScreenPoint,
  box: LabelBox,
  fontSize: number,
  { pixelScale = 1, visualScale = 1 }: { readonly pixelScale?: number; readonly visualScale?: number } = {},
): { readonly leader: ScreenPoint[]; readonly arrow: ScreenPoint[] } {
  const cssFontSize = fontSize / pixelScale
  const length = (ofFontSize: number, shortest: number, longest: number) =>
    pixelScale * visualScale * MathUtils.clamp(ofFontSize * cssFontSize, shortest, longest)
  const landing = length(0.62, 10, 12)

  const isRightOfTip = (box.left + box.right) / 2 >= tip.x
  const attached = { x: isRightOfTip ? box.left : box.right, y: (box.top + box.bottom) / 2 }
  const bend = { x: attached.x + (isRightOfTip ? -landing : landing), y: attached.y }
  return {
    leader: [tip, bend, attached],
    arrow: triangleAtTip(bend, tip, length(0.56, 8.5, 12), length(0.25, 3.75, 5.5)),
  }
}

/**
 * Where the caption of a leader begins: beside its end, on the side that the line to the tip leaves free. People draw leaders
 * out to the margin: there the caption moves back into the view. `size` is that of its text.
 */
export function captionPlace(
  end: ScreenPoint,
  tip: ScreenPoint,
  size: { readonly width: number; readonly fontSize: number },
  viewWidth: number,
): ScreenPoint {
  const gap = 8
  const isInView = end.x > -gap && end.x < viewWidth + gap
  const farthest = isInView ? Math.max(0, viewWidth - gap - size.width) : end.x + gap
  const x = Math.min(end.x + gap, farthest)
  const isRightOfEnd = x + size.width / 2 > end.x
  const isCrossedAbove = tip.y < end.y && tip.x > end.x === isRightOfEnd
  const hasRoomAbove = end.y < 0 || end.y >= gap + size.fontSize
  return { x, y: isCrossedAbove || !hasRoomAbove ? end.y + gap + size.fontSize : end.y - gap }
}
