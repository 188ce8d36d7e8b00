import { nearestInBox, type ScreenPoint } from '../../base/geometry/points.ts'
import type { LabelBox } from '../records.ts'

/** Finds room for a label near the point it describes. Pixels, y downwards. */
export interface LabelRoom {
  /** Of the label at its full size. */
  readonly width: number
  readonly height: number
  readonly anchor: ScreenPoint
  /** The part of the view that no bar or cut-out covers. */
  readonly safe: LabelBox
  /** A label that finds no room is made smaller, down to this factor. */
  readonly smallestScale: number
}

export interface FoundRoom extends LabelBox {
  /** 1 unless the label had to be made smaller. */
  readonly scale: number
}

/** Diagonals, so that a label keeps off a line that runs through its anchor; the first free one is taken. */
const corners = [
  { x: 1, y: -1 },
  { x: -1, y: -1 },
  { x: 1, y: 1 },
  { x: -1, y: 1 },
]

/** Of rounding, in pixels. */
const tolerance = 0.01

/** Beside the anchor, at least the gap away from it. Without room even for the smallest label, as near as possible. */
export function placeBesideAnchor(label: LabelRoom, gap: number): FoundRoom {
  const { anchor, safe } = label
  const scale = boundedScale(label, roomBeside(label, gap))
  const [width, height] = [label.width * scale, label.height * scale]
  const boxes = corners.map(({ x, y }) => {
    const left = x > 0 ? anchor.x + gap : anchor.x - gap - width
    const top = y > 0 ? anchor.y + gap : anchor.y - gap - height
    return boxWithin(safe, left, top, width, height)
  })
  const isClear = (box: LabelBox) => distanceTo(box, anchor) >= gap - tolerance
  return { ...(boxes.find(isClear) ?? boxes[0]), scale }
}

/** On top of the anchor, moved only as far as the safe part of the view asks for. */
export function placeOnAnchor(label: LabelRoom): FoundRoom {
  return placeAside(label, { x: 0, y: 0 })
}

/** With its middle so far from the anchor, as far as the safe part of the view allows. */
export function placeAside(label: LabelRoom, { x, y }: ScreenPoint): FoundRoom {
  const { anchor, safe } = label
  const { width, height, scale } = fitted(label)
  const [left, top] = [anchor.x + x - width / 2, anchor.y + y - height / 2]
  return { ...boxWithin(safe, left, top, width, height), scale }
}

/** Whether nothing of a small figure would be seen around a label that lies on it. A figure is seen by what stands out of the label. */
export function wouldCover({ width, height }: LabelRoom, figure: LabelBox, seenEnd: number): boolean {
  return figure.right - figure.left < width + 2 * seenEnd && figure.bottom - figure.top < height + 2 * seenEnd
}

/** Beside a small figure, the gap away from all of it; first where a line that is measured does not run. */
export function placeBesideFigure(label: LabelRoom, figure: LabelBox, gap: number): FoundRoom {
  const { safe } = label
  const { width, height, scale } = fitted(label)
  const [x, y] = [(figure.left + figure.right - width) / 2, (figure.top + figure.bottom - height) / 2]
  const aboveOrBelow = [
    { left: x, top: figure.top - gap - height },
    { left: x, top: figure.bottom + gap },
  ]
  const toTheSide = [
    { left: figure.right + gap, top: y },
    { left: figure.left - gap - width, top: y },
  ]
  const isUpright = figure.bottom - figure.top > figure.right - figure.left
  const places = isUpright ? [...toTheSide, ...aboveOrBelow] : [...aboveOrBelow, ...toTheSide]
  const boxes = places.map(({ left, top }) => boxWithin(safe, left, top, width, height))
  const isClear = (box: LabelBox) =>
    Math.max(
      box.left - figure.right,
      figure.left - box.right,
      box.top - figure.bottom,
      figure.top - box.bottom,
    ) >=
    gap - tolerance
  return { ...(boxes.find(isClear) ?? boxes[0]!), scale }
}

/** So many of the labels that lie in one place are moved around: among more there is no room anyway. */
const mostInPlace = 8

/**
 * Where a label covers nothing that is taken: at home, on the other side of its figure, or the shortest way off the others. Its
 * middle stays within reach, or it would be read as the label of something else. Null without such a place.
 */
export function freePlace(
  home: LabelBox,
  taken: readonly LabelBox[],
  safe: LabelBox,
  reach: LabelBox,
): LabelBox | null {
  const [halfWidth, halfHeight] = [(home.right - home.left) / 2, (home.bottom - home.top) / 2]
  const around = union(grown(reach, halfWidth, halfHeight), home)
  const near = taken.filter((other) => overlap(around, other))
  const isFree = (place: LabelBox) => !near.some((other) => overlap(place, other))
  if (isFree(home)) return home

  const otherSide = moved(
    home,
    reach.left + reach.right - home.left - home.right,
    reach.top + reach.bottom - home.top - home.bottom,
  )
  const inPlace = near.filter((other) => overlap(home, other)).slice(0, mostInPlace)
  const places = inPlace.flatMap((other) => [
    moved(home, 0, other.top - home.bottom),
    moved(home, 0, other.bottom - home.top),
    moved(home, other.left - home.right, 0),
    moved(home, other.right - home.left, 0),
  ])
  const way = (place: LabelBox) => Math.abs(place.left - home.left) + Math.abs(place.top - home.top)
  const allowed = (place: LabelBox) =>
    isWithin(place, safe) && isWithin(grown(place, -halfWidth, -halfHeight), reach) && isFree(place)
  return [...places, otherSide].sort((a, b) => way(a) - way(b)).find(allowed) ?? null
}

/** How many times its height a label that is led back may stand off. */
const farthestLead = 4

/** Around a small figure, the nearest place that covers nothing, and from where a line leads back across nothing; null without one. */
export function placeFarther(home: LabelBox, figure: LabelBox, taken: readonly LabelBox[], safe: LabelBox) {
  const [width, height] = [home.right - home.left, home.bottom - home.top]
  const middle = { x: (figure.left + figure.right) / 2, y: (figure.top + figure.bottom) / 2 }
  // The line back may touch what meets the measured line at its ends.
  const hindrances = taken.filter((other) => !overlap(other, figure))
  for (let steps = 1; steps <= farthestLead; steps++) {
    for (const [across, down] of directions) {
      const left = middle.x - width / 2 + across * (width / 2 + steps * height)
      const top = middle.y - height / 2 + down * (height / 2 + steps * height)
      const place = { left, top, right: left + width, bottom: top + height }
      const isFree = (box: LabelBox) => !taken.some((other) => overlap(box, other))
      if (!isWithin(place, safe) || overlap(place, figure) || !isFree(place)) continue
      const lead = boxesAlong([middle, nearestInBox(place, middle)], height / 4)
      if (!lead.some((box) => hindrances.some((other) => overlap(box, other)))) return place
    }
  }
  return null
}

const directions = [
  [0, -1],
  [0, 1],
  [1, 0],
  [-1, 0],
  [1, -1],
  [-1, -1],
  [1, 1],
  [-1, 1],
] as const

/** Small boxes that cover a line: the box around a slanting one would take far too much room. */
export function boxesAlong(path: readonly ScreenPoint[], step: number): LabelBox[] {
  return path.slice(1).flatMap((end, index) => {
    const start = path[index]!
    const count = Math.max(
      1,
      Math.ceil(Math.max(Math.abs(end.x - start.x), Math.abs(end.y - start.y)) / step),
    )
    const at = (part: number) => ({
      x: start.x + ((end.x - start.x) * part) / count,
      y: start.y + ((end.y - start.y) * part) / count,
    })
    return Array.from({ length: count }, (_, part) => {
      const [one, other] = [at(part), at(part + 1)]
      const box = {
        left: Math.min(one.x, other.x),
        top: Math.min(one.y, other.y),
        right: Math.max(one.x, other.x),
        bottom: Math.max(one.y, other.y),
      }
      return grown(box, 1, 1)
    })
  })
}

export const grown = ({ left, top, right, bottom }: LabelBox, x: number, y: number): LabelBox => ({
  left: left - x,
  top: top - y,
  right: right + x,
  bottom: bottom + y,
})

const union = (one: LabelBox, other: LabelBox): LabelBox => ({
  left: Math.min(one.left, other.left),
  top: Math.min(one.top, other.top),
  right: Math.max(one.right, other.right),
  bottom: Math.max(one.bottom, other.bottom),
})

const moved = ({ left, top, right, bottom }: LabelBox, x: number, y: number): LabelBox => ({
  left: left + x,
  top: top + y,
  right: right + x,
  bottom: bottom + y,
})

export function overlap(one: LabelBox, other: LabelBox): boolean {
  return (
    Math.min(one.right, other.right) - Math.max(one.left, other.left) > tolerance &&
    Math.min(one.bottom, other.bottom) - Math.max(one.top, other.top) > tolerance
  )
}

function isWithin({ left, top, right, bottom }: LabelBox, outer: LabelBox): boolean {
  return (
    left >= outer.left - tolerance &&
    top >= outer.top - tolerance &&
    right <= outer.right + tolerance &&
    bottom <= outer.bottom + tolerance
  )
}

const boundedScale = ({ smallestScale }: LabelRoom, room: number) =>
  Math.min(1, Math.max(smallestScale, room))

/** As large as the safe part of the view allows: a number that is cut off reads as another one. */
function fitted(label: LabelRoom) {
  const { width, height, safe } = label
  const room = Math.min((safe.right - safe.left) / width, (safe.bottom - safe.top) / height)
  const scale = boundedScale(label, room)
  return { width: width * scale, height: height * scale, scale }
}

/** The scale at which the label fits on the side of the anchor that has the most room. */
function roomBeside({ width, height, anchor, safe }: LabelRoom, gap: number): number {
  const toTheSide = Math.max(safe.right - anchor.x, anchor.x - safe.left) - gap
  const aboveOrBelow = Math.max(safe.bottom - anchor.y, anchor.y - safe.top) - gap
  const [safeWidth, safeHeight] = [safe.right - safe.left, safe.bottom - safe.top]
  return Math.max(
    Math.min(toTheSide / width, safeHeight / height),
    Math.min(aboveOrBelow / height, safeWidth / width),
  )
}

function boxWithin(safe: LabelBox, left: number, top: number, width: number, height: number): LabelBox {
  const x = Math.max(safe.left, Math.min(left, safe.right - width))
  const y = Math.max(safe.top, Math.min(top, safe.bottom - height))
  return { left: x, top: y, right: x + width, bottom: y + height }
}

/** Along the axis on which the point is farther away; negative inside the box. */
function distanceTo(box: LabelBox, { x, y }: ScreenPoint): number {
  return Math.max(box.left - x, x - box.right, box.top - y, y - box.bottom)
}
