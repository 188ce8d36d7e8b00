import type { Line, Mesh, Object3D, Vector3 } from 'three'
import type { ScreenPoint } from '../../base/geometry/points.ts'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import { drawnRange, readLineWorldPoints } from '../../base/model/drawn_geometry.ts'
import { kindFlags } from '../../base/model/object_kinds.ts'
import { snapTypes } from '../../base/view/snap_types.ts'
import type { App } from '../app.ts'
import { isFlat } from '../core/edge_steps.ts'
import type { SnapCandidate, TapMeaning } from '../records.ts'
import { type Distance, likeliestAmong, type Sign } from './distance_signs.ts'
import type { Sight } from './sight.ts'
import { isOfSurface, isOnFace, isOnlyStep, type SnapPoints, unseenPx } from './snap_points.ts'
import { createTapMemory } from './tap_memory.ts'
import { createTapReadings, isLooseBetween, type Reading, tappedBetween } from './tap_readings.ts'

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
    const { start, end, doubt } = likeliestAmong(ways)
    keepTap(number - 1, start.worldPoint, before)
    return { point: end, last: start, doubt }
  }

  /** Null where one can't see that these are two places. */
  function wayBetween(from: DrawnReading, to: DrawnReading): Distance | null {
    const [fromLine, toLine] = [from.point.step, to.point.step]
    const foot = toLine ? footOn(to.point, from.point) : fromLine ? footOn(from.point, to.point) : null
    const start = !toLine && foot ? foot : from.point
    const end = toLine && foot ? foot : to.point
    const shown = shownLength(start, end)
    if (shown < unseenPx) return null
    const isApart = start.object !== end.object && !doMeet(from.ends, to.ends)
    const nearEnds = [from, to].filter(({ isNearEnd }) => isNearEnd)
    const signs: Sign[] = nearEnds.map(() => (isApart ? 'noCornerApart' : 'noCorner'))
    if (isApart) signs.push('apart')
    // Beside a bend, too, one rather aims at the corner than at any of its steps.
    if (isLooseBetween(start, end)) signs.push('noCorner')
    return { ...tappedBetween(from, to, start, end, shown, signs), kind: 'drawn' }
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
