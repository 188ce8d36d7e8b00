import { using } from '../reading/core_adapter.ts'
import type { CoreCurve } from '../reading/core_types.ts'
import type { FaceSurface } from './face_surface.ts'
import type { BrepTrimTables, TrimLoopRecord, TrimRecord } from './face_tools.ts'
import { chordDeviation, distanceToSegment } from './flatness.ts'

/** A point on a face's border. */
export interface BorderPoint {
  /** Normalised surface parameters; the third coordinate is 0. */
  uv: Float64Array
  point: Float64Array
}

export interface FaceBorder {
  /** Loop after loop, the outer one first. */
  points: BorderPoint[]
  /** Where each inner loop begins. */
  holes: number[]
  /** The sampled loops as line segments of six coordinates. */
  segments: number[]
}

export interface BorderLimits {
  /** Model units: how far the border may stand off its curves. */
  tolerance: number
  /** Diagonal of the face's bounding box. */
  diagonal: number
  maximumVertices: number
}

const MAXIMUM_PIECES = 4096
const MAXIMUM_DEPTH = 14
/** A border may be straight in space and bent in the parameter plane, where the face is triangulated. */
const UV_TOLERANCE = 0.001

const SAME_UV = 1e-12
const STRAIGHT_UV = 1e-10

/** Turns a face's trim loops into closed polygons. */
export function sampleFaceBorder(
  surface: FaceSurface,
  loops: TrimLoopRecord[],
  curves: BrepTrimTables['curve'],
  planar: boolean,
  limits: BorderLimits,
): FaceBorder {
  const border: FaceBorder = { points: [], holes: [], segments: [] }
  for (const loop of loops) {
    const room = limits.maximumVertices - border.points.length
    const samples = removePoints(sampleLoop(surface, loop, curves, limits.tolerance, room), 0, isSamePoint)
    appendOutline(border.segments, samples, limits.diagonal)

    const isStraight = (from: BorderPoint, { uv, point }: BorderPoint, to: BorderPoint) =>
      distanceToSegment(uv, from.uv, to.uv) < STRAIGHT_UV &&
      (!planar || distanceToSegment(point, from.point, to.point) < limits.tolerance)
    const corners = removePoints(samples, 3, isStraight)
    if (corners.length < 3) throw new Error('Invalid surface loop')
    if (border.points.length > 0) border.holes.push(border.points.length)
    for (const corner of corners) border.points.push(corner)
  }
  return border
}

function sampleLoop(
  surface: FaceSurface,
  { trims }: TrimLoopRecord,
  curves: BrepTrimTables['curve'],
  tolerance: number,
  room: number,
): BorderPoint[] {
  const samples: BorderPoint[] = []
  const add = (point: BorderPoint) => {
    if (samples.length >= room) throw new Error('Surface mesh vertex limit')
    samples.push(point)
  }
  for (const trim of trims) {
    if (!trim || !Number.isFinite(trim.from) || !Number.isFinite(trim.to))
      throw new Error('Invalid trim domain')
    using(curves(trim.curve), (curve) => sampleTrim(surface, trim, curve, tolerance, add))
  }
  return samples
}

/** Adds the trim's points but its last, with which the next trim begins. */
function sampleTrim(
  surface: FaceSurface,
  { from, to, reversed }: TrimRecord,
  curve: CoreCurve,
  tolerance: number,
  add: (point: BorderPoint) => void,
): void {
  const pointAt = (share: number): BorderPoint => {
    const alongCurve = reversed ? 1 - share : share
    const [x, y] = curve.pointAt(from * (1 - alongCurve) + to * alongCurve) ?? []
    if (!Number.isFinite(x) || !Number.isFinite(y)) throw new Error('Invalid trim evaluation')
    const u = surface.normalise(0, x!)
    const v = surface.normalise(1, y!)
    return { uv: Float64Array.of(u, v, 0), point: surface.pointAt(u, v) }
  }
  const samplePiece = (start: number, end: number, first: BorderPoint, last: BorderPoint, depth: number) => {
    const middle = (start + end) / 2
    const halfway = pointAt(middle)
    if (depth < MAXIMUM_DEPTH && isBent(first, halfway, last, tolerance)) {
      samplePiece(start, middle, first, halfway, depth + 1)
      samplePiece(middle, end, halfway, last, depth + 1)
    } else add(first)
  }

  const pieces = Math.max(1, Math.min(MAXIMUM_PIECES, 2 * curve.spanCount))
  let first = pointAt(0)
  for (let piece = 0; piece < pieces; piece++) {
    const last = pointAt((piece + 1) / pieces)
    samplePiece(piece / pieces, (piece + 1) / pieces, first, last, 0)
    first = last
  }
}

function isBent(first: BorderPoint, halfway: BorderPoint, last: BorderPoint, tolerance: number): boolean {
  if (chordDeviation(tolerance, halfway.point, first.point, last.point) > 1) return true
  const u = (first.uv[0]! + last.uv[0]!) / 2 - halfway.uv[0]!
  const v = (first.uv[1]! + last.uv[1]!) / 2 - halfway.uv[1]!
  return Math.hypot(u, v) > UV_TOLERANCE
}

function isSamePoint(_before: BorderPoint, { uv }: BorderPoint, { uv: next }: BorderPoint): boolean {
  return Math.hypot(uv[0]! - next[0]!, uv[1]! - next[1]!) < SAME_UV
}

function appendOutline(segments: number[], loop: BorderPoint[], diagonal: number): void {
  const tolerance = Math.max(diagonal * 1e-10, 1e-9)
  const points = removePoints(
    loop.map(({ point }) => point),
    3,
    (from, point, to) => distanceToSegment(point, from, to) < tolerance,
  )
  points.forEach((from, index) => {
    const to = points[(index + 1) % points.length]!
    if (distanceToSegment(from, to, to) > 1e-12) segments.push(...from, ...to)
  })
}

/**
 * Walks a closed row of points from its last to its first and leaves out those that `isNeedless` says, seen between their
 * remaining neighbours. At least `minimum` points stay.
 */
function removePoints<Point>(
  loop: Point[],
  minimum: number,
  isNeedless: (before: Point, point: Point, after: Point) => boolean,
): Point[] {
  const kept: Point[] = []
  for (let index = loop.length - 1; index >= 0; index--) {
    const point = loop[index]!
    const before = loop[index - 1] ?? kept[0] ?? point
    const after = kept.at(-1) ?? loop[0]!
    if (index + 1 + kept.length <= minimum || !isNeedless(before, point, after)) kept.push(point)
  }
  return kept.reverse()
}
