import earcut from 'earcut'
import { type Contour, type Loop, polygonArea } from './section_contours.ts'
import type { Point2 } from './section_graph.ts'

/** An area to be filled: the loop around it and the loops around its holes. */
export interface SectionArea {
  readonly outline: Loop
  readonly holes: readonly Loop[]
  /** As of the contour that is its outline. */
  readonly source: number | null
}

interface NestedLoop extends Contour {
  readonly size: number
  readonly box: readonly [left: number, bottom: number, right: number, top: number]
  readonly inside: Point2
  /** For the way around a hollow: the one around its solid. */
  solid: NestedLoop | null
  /** The ways around the hollows of its solid. */
  readonly hollows: NestedLoop[]
  isHole: boolean
  /** Of the area that it surrounds. */
  holes: Loop[]
  /** The same loop once more: two solids stand in one place. */
  isRepeated: boolean
}

/**
 * Only the hollows of a solid are holes in it: an anchor fills the concrete that it stands in. Open surfaces enclose what lies between
 * them, as the two sides of a pipe do, unless they touch or run through each other: rooms fill a house without emptying it. What is
 * inside a hole is an area again. Takes the contours of each object; the largest area comes first.
 */
export function* nestContours(
  solids: readonly (readonly Contour[])[],
  isSolid: (source: number | null) => boolean,
  tolerance: number,
): Generator<void, SectionArea[]> {
  const nested: NestedLoop[] = []
  for (const contours of solids) {
    nested.push(...(yield* nestInSolid(contours, tolerance)))
    yield
  }
  const surrounding = yield* findParents(nested.sort(byLargest), tolerance)
  const enclosesBetween = (outer: NestedLoop, inner: NestedLoop) =>
    !isSolid(outer.source) && !isSolid(inner.source) && !inner.touches && !fillsHollow(inner, outer)
  for (const inner of nested) {
    const { solid } = inner
    const outer = solid ?? surrounding.get(inner)
    if (!outer) continue
    inner.isRepeated = solid ? solid.isRepeated : !outer.solid && isSameSize(outer, inner, tolerance)
    if (inner.isRepeated && !solid) {
      inner.isHole = outer.isHole
      inner.holes = outer.holes
    } else if (!outer.isHole && (solid || enclosesBetween(outer, inner))) {
      inner.isHole = true
      if (!inner.isRepeated) outer.holes.push(inner.loop)
    }
  }
  return nested
    .filter(({ isHole, isRepeated }) => !isHole && !isRepeated)
    .map(({ loop, holes, source }) => ({ outline: loop, holes, source }))
}

/** A bolt is as wide as its hole, and its corners may reach into the plate. */
const fillsHollow = (inner: NestedLoop, { hollows }: NestedLoop) =>
  hollows.some((hollow) => surrounds(hollow, inner.inside) || surrounds(inner, hollow.inside))

const byLargest = (one: NestedLoop, other: NestedLoop) => other.size - one.size

function* nestInSolid(contours: readonly Contour[], tolerance: number): Generator<void, NestedLoop[]> {
  const nested: NestedLoop[] = contours.map((contour) => ({
    ...contour,
    size: Math.abs(polygonArea(contour.loop)),
    box: boxOf(contour.loop),
    inside: innerPoint(contour.loop),
    solid: null,
    hollows: [],
    isHole: false,
    holes: [],
    isRepeated: false,
  }))
  const surrounding = yield* findParents(nested.sort(byLargest), tolerance)
  for (const inner of nested) {
    const outer = surrounding.get(inner)
    if (!outer || outer.solid) continue
    inner.solid = outer
    outer.hollows.push(inner)
  }
  return nested
}

/**
 * For each loop the smallest of the larger ones around it. Goes from left to right and looks only at the loops that are
 * just being crossed: a cut through a façade has thousands of them.
 */
function* findParents(
  largestFirst: readonly NestedLoop[],
  tolerance: number,
): Generator<void, Map<NestedLoop, NestedLoop>> {
  const parents = new Map<NestedLoop, NestedLoop>()
  if (largestFirst.length < 2) return parents
  const ranks = new Map(largestFirst.map((loop, rank) => [loop, rank]))
  const waiting = [...largestFirst].sort((one, other) => other.box[0] - one.box[0])
  let crossed: NestedLoop[] = []
  for (const inner of [...largestFirst].sort((one, other) => one.inside[0] - other.inside[0])) {
    const x = inner.inside[0]
    while (waiting.length > 0 && waiting.at(-1)!.box[0] <= x) crossed.push(waiting.pop()!)
    crossed = crossed.filter(({ box }) => box[2] >= x)
    const rank = ranks.get(inner)!
    for (const outer of crossed) {
      const parent = parents.get(inner)
      const isNearer = ranks.get(outer)! > (parent ? ranks.get(parent)! : -1)
      if (isNearer && ranks.get(outer)! < rank && holds(outer, inner, tolerance)) parents.set(inner, outer)
    }
    yield
  }
  return parents
}

function isSameSize(outer: NestedLoop, inner: NestedLoop, tolerance: number): boolean {
  const [left, bottom, right, top] = outer.box
  return outer.size - inner.size <= 2 * (right - left + top - bottom) * tolerance
}

function boxOf(loop: Loop): NestedLoop['box'] {
  const box: [number, number, number, number] = [Infinity, Infinity, -Infinity, -Infinity]
  for (const [x, y] of loop) {
    box[0] = Math.min(box[0], x)
    box[1] = Math.min(box[1], y)
    box[2] = Math.max(box[2], x)
    box[3] = Math.max(box[3], y)
  }
  return box
}

/** The middle of the largest triangle: where solids touch, a loop's own points lie on other loops as well. */
function innerPoint(loop: Loop): Point2 {
  const triangles = earcut(loop.flat(), [], 2)
  let best: Loop = [loop[0]!, loop[0]!, loop[0]!]
  let largest = 0
  for (let i = 0; i < triangles.length; i += 3) {
    const triangle = [0, 1, 2].map((corner) => loop[triangles[i + corner]!]!)
    const area = Math.abs(polygonArea(triangle))
    if (area <= largest) continue
    best = triangle
    largest = area
  }
  const [a, b, c] = best as [Point2, Point2, Point2]
  return [(a[0] + b[0] + c[0]) / 3, (a[1] + b[1] + c[1]) / 3]
}

/** Touching loops have points in common. */
function holds(outer: NestedLoop, { inside, loop }: NestedLoop, tolerance: number): boolean {
  return (
    surrounds(outer, inside) &&
    loop.every((point) => surrounds(outer, point) || liesOn(outer.loop, point, tolerance))
  )
}

function liesOn(loop: Loop, [x, y]: Point2, tolerance: number): boolean {
  return loop.some(([x1, y1], index) => {
    const [x2, y2] = loop[(index + 1) % loop.length]!
    const [alongX, alongY] = [x2 - x1, y2 - y1]
    const share = ((x - x1) * alongX + (y - y1) * alongY) / (alongX ** 2 + alongY ** 2)
    const nearest = Math.min(1, Math.max(0, share))
    return Math.hypot(x1 + nearest * alongX - x, y1 + nearest * alongY - y) <= tolerance
  })
}

/** Counts how often a way to the right crosses the loop. */
function surrounds({ loop, box: [left, bottom, right, top] }: NestedLoop, [x, y]: Point2): boolean {
  if (x < left || x > right || y < bottom || y > top) return false
  let inside = false
  loop.forEach(([x1, y1], index) => {
    const [x2, y2] = loop[(index + 1) % loop.length]!
    if (y1 > y !== y2 > y && x < x1 + ((x2 - x1) * (y - y1)) / (y2 - y1)) inside = !inside
  })
  return inside
}
