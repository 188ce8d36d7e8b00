import type { Line, Mesh, Object3D, Vector3 } from 'three'
import type { ScreenPoint } from '../../base/geometry/points.ts'
import { distanceBetween } from '../../base/geometry/polyline.ts'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import { drawnRange, readLineWorldPoints } from '../../base/model/drawn_geometry.ts'
import { kindFlags } from '../../base/model/object_kinds.ts'
import { snapTypes } from '../../base/view/snap_types.ts'
import type { App } from '../app.ts'
import { isFlat } from '../core/edge_steps.ts'
import type { SnapCandidate, TapMeaning } from '../records.ts'
import type { Sight } from './sight.ts'
import { isOfSurface, isOnFace, isOnlyStep, type SnapPoints, unseenPx } from './snap_points.ts'
import { createTapMemory } from './tap_memory.ts'
import {
  areRightOn,
  createTapReadings,
  doubtAbout,
  isAsLikely,
  isFromCornerToLine,
  isInReach,
  isLooseBetween,
  missesOf,
  type Reading,
  type Weighed,
} from './tap_readings.ts'

/** What people measure less often must lie nearer to the fingers. In square pixels, as the fingers' misses are added up. */
const handicaps = {
  /** From one outline to another, as from the outer corner of a wall to the inner one of the next. */
  apart: 150,
  /** To a line, with the finger near its end. */
  nearEnd: 144,
  /** The same between two outlines, where one rather measures square than from end to end. */
  nearEndApart: 72,
  /** To a place that the finger alone decides. */
  loose: 300,
}

/** What is measured less often may still be meant where it costs so little more than the likeliest. */
const rivalLead = 60

/** Where the fingers came nearer to so many other distances, one of these may be meant, however rarely people measure each. */
const manyNearer = 8

/** So near to the end of a line a finger means the end, in pixels; on a shorter line than that nobody can tell. */
const nearEndPx = 12
const shortLinePx = 30

/** Ends of lines that are closer together meet, as far as they were drawn with care: parts of a line's length. */
const meetingShare = 1e-3

interface DrawnReading extends Reading {
  /** On a line. */
  readonly isNearEnd: boolean
  /** Of a loose line. */
  readonly ends: readonly Vector3[]
}

interface Tap {
  readonly readings: readonly DrawnReading[]
  readonly isOnDrawing: boolean
  readonly aside: ScreenPoint
}

/** From one point to the next. */
interface Way extends Weighed {
  readonly start: SnapCandidate
  readonly end: SnapCandidate
  readonly isRightOn: boolean
  /** The finger alone decides where it ends. */
  readonly isLoose: boolean
}

/**
 * In a plan a finger covers both sides of a wall. What two taps measure is found among all that they covered: most likely it lies
 * between two corners of one outline, or square between two lines.
 */
export function createDrawingTaps(app: App, sight: Sight, snapPoints: SnapPoints) {
  const { session } = app
  const { distanceFrom, footOn } = snapPoints
  const { asideOf, repeatedPoint, readingsNear, meaningAmong, shownLength } = createTapReadings(
    app,
    sight,
    snapPoints,
  )
  const { keepTap, tapBehind } = createTapMemory<Tap>(app)

  /** `nearest` is what the tap would mean alone. Null where neither it nor the tap before it is on a drawing. */
  function meaningInDrawing(
    nearest: SnapCandidate,
    candidates: readonly SnapCandidate[],
    pointer: PointerRecord,
  ): TapMeaning | null {
    const tool = session.shell.runningTool
    const last = tool?.points?.at(-1)
    const number = tool?.points?.length ?? 0
    const before = tapBehind(number - 1)
    const isLineNear = candidates.some((point) => !isOfSurface(point) && !point.isOnCut)
    if (nearest.isOnCut) return null

    const readings = (
      isOnFace(nearest) ? [{ point: nearest, miss: 0 }] : readingsNear(candidates, pointer)
    ).map(withEnds)
    const isOnDrawing = isLineNear && !isOfSolid(nearest)
    const tap = { readings, isOnDrawing, aside: asideOf(nearest, pointer) }
    keepTap(number, nearest.worldPoint, tap)
    if (!isOnDrawing && !before?.isOnDrawing) return null
    if (!last) return meaningAmong(readings, nearest, pointer)
    if (!before) return null
    return repeatedPoint(before.aside, nearest, pointer) ?? meaningOfBoth(before, tap, number)
  }

  /** Who looks along the ground sees the lines on it where the panels behind them end, and means the panels. */
  function solidBehind(
    point: SnapCandidate,
    candidates: readonly SnapCandidate[],
    pointer: PointerRecord,
  ): SnapCandidate | undefined {
    if (isOfSolid(point)) return undefined
    const distanceTo = distanceFrom(pointer)
    const farthest = distanceTo(point) + unseenPx
    return candidates
      .filter(
        (other) =>
          isOfSolid(other) &&
          snapTypes[other.type].priority === snapTypes[point.type].priority &&
          distanceTo(other) <= farthest,
      )
      .sort((one, other) => one.depth - other.depth)
      .find((other) => sight.isInSight(other, pointer) && !isOnlyStep(other))
  }

  function withEnds(reading: Reading): DrawnReading {
    const { point } = reading
    const [toStart = 0, toEnd = 0] = (point.step ?? []).map((end) =>
      shownLength({ worldPoint: end.toArray() }, point),
    )
    const isNearEnd = toStart + toEnd > shortLinePx && Math.min(toStart, toEnd) < nearEndPx
    return { ...reading, isNearEnd, ends: looseEnds(point.object) }
  }

  /** Null where one can't see that the two taps mean two places. */
  function meaningOfBoth(before: Tap, tap: Tap, number: number): TapMeaning | null {
    const ways = before.readings.flatMap((from) => tap.readings.flatMap((to) => wayBetween(from, to) ?? []))
    if (ways.length === 0) return null
    const best = ways.reduce((one, other) => (other.cost < one.cost ? other : one))
    const { start, end } = best
    const nearer = ways.filter((way) => way.miss < best.miss && isInReach(way) && !way.isLoose)
    const isInMiddle = new Set(nearer.map((way) => (way.length / best.length).toFixed(3))).size >= manyNearer
    // People rarely measure such, or miss it by so much: whatever else lies near may be meant.
    const isUnlikely = !isInReach(best) || (start.object !== end.object && isFromCornerToLine(best))
    const others = ways.filter(
      (way) =>
        way.cost < best.cost + rivalLead ||
        isAsLikely(way, best) ||
        way.isRightOn ||
        (isUnlikely && isInReach(way) && !way.isLoose),
    )
    keepTap(number - 1, start.worldPoint, before)
    return { point: end, last: start, doubt: doubtAbout(best, isInMiddle ? [...others, ...nearer] : others) }
  }

  /** Null where one can't see that these are two places. */
  function wayBetween(from: DrawnReading, to: DrawnReading): Way | null {
    const [fromLine, toLine] = [from.point.step, to.point.step]
    const foot = toLine ? footOn(to.point, from.point) : fromLine ? footOn(from.point, to.point) : null
    const start = !toLine && foot ? foot : from.point
    const end = toLine && foot ? foot : to.point
    if (shownLength(start, end) < unseenPx) return null
    const isApart = start.object !== end.object && !doMeet(from.ends, to.ends)
    const isLoose = isLooseBetween(start, end)
    const handicap = isLoose ? handicaps.loose : isApart ? handicaps.apart : 0
    const nearEnds = Number(from.isNearEnd) + Number(to.isNearEnd)
    const misses = missesOf(from, to)
    const ofEnds = nearEnds * (isApart ? handicaps.nearEndApart : handicaps.nearEnd)
    return {
      start,
      end,
      length: distanceBetween(start.worldPoint, end.worldPoint),
      ...misses,
      cost: misses.miss + handicap + ofEnds,
      isRightOn: areRightOn(start, end, misses.miss),
      isLoose,
    }
  }

  return { meaningInDrawing, solidBehind }
}

const isOfSolid = (point: SnapCandidate) => isOfSurface(point) && !isFlat(point.object as Mesh)

function looseEnds(object: Object3D): Vector3[] {
  if (!kindFlags(object).isLine) return []
  const { start, end } = drawnRange((object as Line).geometry)
  return end - start === 2 ? readLineWorldPoints(object as Line) : []
}

/** Loose lines that meet make one outline. */
function doMeet(ends: readonly Vector3[], others: readonly Vector3[]): boolean {
  const near = meetingShare * (ends[0]?.distanceTo(ends[1]!) ?? 0)
  return ends.some((end) => others.some((other) => end.distanceTo(other) <= near))
}
