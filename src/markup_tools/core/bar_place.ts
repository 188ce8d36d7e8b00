import type { LabelBox } from '../../measure/records.ts'

/** Between the bar and what it stands beside, or the edge of the view. */
const gapPx = 6

interface BarPlace {
  readonly left: number
  readonly top: number
}

/**
 * Where a bar with buttons stands beside a mark: above it where there is room, else below it, so that its handles stay free. Where it
 * would lie on a neighbour's number, it stands in the nearest free place; where there is none, it stays.
 */
export function placeBar(
  { width, height }: { readonly width: number; readonly height: number },
  mark: LabelBox,
  neighbours: readonly LabelBox[],
  safe: LabelBox,
): BarPlace {
  const left = within((mark.left + mark.right - width) / 2, safe.left + gapPx, safe.right - gapPx - width)
  const topWithin = (top: number) => within(top, safe.top + gapPx, safe.bottom - gapPx - height)
  const above = mark.top - gapPx - height
  const below = mark.bottom + gapPx
  const first = { left, top: topWithin(above >= safe.top || below + height > safe.bottom ? above : below) }
  const isFree = (place: BarPlace) =>
    [mark, ...neighbours].every(
      (box) =>
        place.left >= box.right ||
        place.left + width <= box.left ||
        place.top >= box.bottom ||
        place.top + height <= box.top,
    )
  if (neighbours.length === 0 || isFree(first)) return first

  const boxes = [mark, ...neighbours]
  const tops = boxes.flatMap((box) => [box.top - gapPx - height, box.bottom + gapPx])
  const lefts = boxes.flatMap((box) => [box.left - gapPx - width, box.right + gapPx])
  const places = [
    ...tops.map((top) => ({ left, top })),
    ...lefts.flatMap((beside) => [above, below].map((top) => ({ left: beside, top }))),
  ]
  const distanceTo = (place: BarPlace) => Math.hypot(place.left - first.left, place.top - first.top)
  return (
    places
      .filter(({ left: x, top: y }) => x >= safe.left && x + width <= safe.right && y === topWithin(y))
      .sort((one, other) => distanceTo(one) - distanceTo(other))
      .find(isFree) ?? first
  )
}

const within = (value: number, low: number, high: number) => Math.max(low, Math.min(value, high))
