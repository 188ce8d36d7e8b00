/** In CSS pixels of the page, which count from above. */
export interface PageRectangle {
  readonly left: number
  readonly top: number
  readonly right: number
  readonly bottom: number
}

/** A part of a view's picture, from -1 at its left and lower edge to 1 at its right and upper one. */
export interface PicturePart {
  readonly left: number
  readonly right: number
  readonly bottom: number
  readonly top: number
}

export const wholePicture: readonly PicturePart[] = [{ left: -1, right: 1, bottom: -1, top: 1 }]

export function isInParts({ x, y }: { x: number; y: number }, parts: readonly PicturePart[]): boolean {
  return parts.some(({ left, right, bottom, top }) => x >= left && x <= right && y >= bottom && y <= top)
}

/** In pixels. Narrower strips beside a bar are no place to show anything in. */
const narrowestPart = 48

/** The largest parts of a view that none of the covers touches; the whole view when they leave nothing of use. */
export function freePictureParts(
  view: PageRectangle,
  covers: readonly PageRectangle[],
): readonly PicturePart[] {
  // A rectangle measured on the page can't be copied with its sides.
  const { left, top, right, bottom } = view
  let free: PageRectangle[] = [{ left, top, right, bottom }]
  for (const cover of covers) {
    const parts = free.flatMap((part) => (overlaps(part, cover) ? partsBeside(part, cover) : part))
    free = parts.filter(
      (part, index) => !parts.some((other, at) => at !== index && holds(other, part, at < index)),
    )
  }
  const [middleX, middleY] = [(left + right) / 2, (top + bottom) / 2]
  const [halfWidth, halfHeight] = [middleX - left, middleY - top]
  const parts = free.map((part) => ({
    left: (part.left - middleX) / halfWidth,
    right: (part.right - middleX) / halfWidth,
    bottom: (middleY - part.bottom) / halfHeight,
    top: (middleY - part.top) / halfHeight,
  }))
  return parts.length > 0 ? parts : wholePicture
}

function overlaps(one: PageRectangle, other: PageRectangle): boolean {
  return one.left < other.right && other.left < one.right && one.top < other.bottom && other.top < one.bottom
}

/** Left of the cover, right of it, above and below, each as large as it can be. */
function partsBeside(part: PageRectangle, cover: PageRectangle): PageRectangle[] {
  return [
    { ...part, right: cover.left },
    { ...part, left: cover.right },
    { ...part, bottom: cover.top },
    { ...part, top: cover.bottom },
  ].filter(({ left, top, right, bottom }) => Math.min(right - left, bottom - top) >= narrowestPart)
}

/** Of two equal parts only the first one holds the other. */
function holds(outer: PageRectangle, inner: PageRectangle, isEarlier: boolean): boolean {
  const isAround =
    outer.left <= inner.left &&
    outer.top <= inner.top &&
    outer.right >= inner.right &&
    outer.bottom >= inner.bottom
  return isAround && (isEarlier || !isSame(outer, inner))
}

function isSame(one: PageRectangle, other: PageRectangle): boolean {
  return (
    one.left === other.left &&
    one.top === other.top &&
    one.right === other.right &&
    one.bottom === other.bottom
  )
}

/** The shortest way by which something comes into one of the parts; null when none of them has room for it. */
export function wayIntoParts(
  thing: PicturePart,
  parts: readonly PicturePart[],
): { x: number; y: number } | null {
  const ways = parts
    .filter((part) => width(thing) <= width(part) && height(thing) <= height(part))
    .map((part) => ({
      x: Math.max(0, part.left - thing.left) + Math.min(0, part.right - thing.right),
      y: Math.max(0, part.bottom - thing.bottom) + Math.min(0, part.top - thing.top),
    }))
  const [first, ...others] = ways
  if (!first) return null
  return others.reduce(
    (best, way) => (Math.hypot(way.x, way.y) < Math.hypot(best.x, best.y) ? way : best),
    first,
  )
}

const width = ({ left, right }: PicturePart) => right - left
const height = ({ bottom, top }: PicturePart) => top - bottom
