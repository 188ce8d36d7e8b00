import { type Mesh, Vector3 } from 'three'
import type { Point3 } from '../../base/geometry/points.ts'
import { distanceBetween } from '../../base/geometry/polyline.ts'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import { snapTypes } from '../../base/view/snap_types.ts'
import type { App } from '../app.ts'
import { isFlat } from '../core/edge_steps.ts'
import { snapTolerancePx } from '../core/snap_choice.ts'
import type { SnapCandidate, TapMeaning } from '../records.ts'
import type { Sight } from './sight.ts'
import { aimPx, isOnlyStep, type SnapPoints, unseenPx } from './snap_points.ts'
import { createTapMemory } from './tap_memory.ts'

/** So far beside a point a finger may come down that means it; farther only if it comes no nearer to others than by `slackPx`. */
const thumbPx = 10
const slackPx = 4

/** Two taps that are no farther apart mean one place. */
const samePlacePx = 4

/** What people measure less often must lie nearer to the fingers. In square pixels, as the fingers' misses are added up. */
const handicaps = {
  /** From one object to another, as from the outer corner of a wall to the inner one of the next. */
  apart: 100,
  /** To a line and not to a corner: for each end. */
  line: 144,
  /** To no place in particular on a line. */
  anywhere: 300,
}

/** What comes so close to the likeliest distance may be meant just as well. */
const doubtfulLead = 80

/** Of the corners and of the lines below a finger. Where there are more, nobody can tell which one is meant. */
const mostReadings = 30

/** The cosine of the angle between two lines that stand square to each other, as far as they were drawn with care. */
const squareCosine = 2e-3

/** One of the corners, ends and lines that a finger covered, and how far beside it the finger came down, in pixels. */
interface Reading {
  readonly point: SnapCandidate
  readonly miss: number
  /** Of an angle's corner: its first side. */
  readonly side?: Way
}

interface Tap {
  readonly readings: readonly Reading[]
  readonly isCrowded: boolean
  readonly isOnDrawing: boolean
  /** From the point that was taken to the finger, in pixels. */
  readonly aside: { readonly x: number; readonly y: number }
}

/** From one point to the next. */
interface Way {
  readonly from: Reading
  readonly start: SnapCandidate
  readonly end: SnapCandidate
  readonly offset: Vector3
  readonly cost: number
  /** How far the finger alone decides where it ends, as a part of its length: 0 for a certain place. */
  readonly slack: number
}

/**
 * In a plan a finger covers both sides of a wall. What two taps measure is found among all that they covered: most likely it lies
 * between two corners of one outline, or square between two lines.
 */
export function createDrawingTaps(app: App, { isInSight }: Sight, { distanceFrom, footOn }: SnapPoints) {
  const { session, selection } = app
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
    const isLineNear = candidates.some(({ hit, isOnCut }) => !hit.face && !isOnCut)
    if (!(isLineNear || before) || nearest.isOnCut || nearest.type === 'surface-intersection') return null

    const readings = readingsNear(candidates, pointer)
    const reach = distanceFrom(pointer)(nearest) + unseenPx
    const isOnDrawing = isLineNear && !readings.some(({ point, miss }) => miss <= reach && isOfSolid(point))
    const { x, y } = selection.pointerLayerPoint(pointer)
    const aside = { x: x - nearest.screenPoint.x, y: y - nearest.screenPoint.y }
    const isCrowded = readings.length >= mostReadings || before?.isCrowded === true
    const tap = { readings, isCrowded, isOnDrawing, aside }
    keepTap(number, nearest.worldPoint, tap)
    if (!isOnDrawing && !before?.isOnDrawing) return null
    if (!last || !(tool?.snapsSquare || tool?.snapsAlong)) return aloneAmong(readings, nearest, pointer)
    if (!before) return null
    if (isRepeated(last as Point3, before, pointer)) {
      return { point: { ...nearest, worldPoint: [...(last as Point3)] }, last: null, doubt: 0 }
    }
    return meaningOfBoth(before, tap, number, tool.snapsAlong === true)
  }

  /** Null where one can't see that the two taps mean two places. */
  function meaningOfBoth(before: Tap, tap: Tap, number: number, isAngle: boolean): TapMeaning | null {
    const wayBetween = isAngle ? sideOf : distanceOf
    const ways = before.readings.flatMap((from) => tap.readings.flatMap((to) => wayBetween(from, to) ?? []))
    if (ways.length === 0) return null
    const best = ways.reduce((one, other) => (other.cost < one.cost ? other : one))
    const { start, end, offset, slack } = best
    const likely = ways.filter(({ cost }) => cost < best.cost + doubtfulLead)
    const doubtAbout = (measure: (way: Way) => number, leastDoubt: number) =>
      tap.isCrowded
        ? Number.POSITIVE_INFINITY
        : Math.max(leastDoubt, ...likely.map((way) => Math.abs(measure(way) - measure(best))))

    keepTap(number - 1, start.worldPoint, before)
    if (!isAngle) {
      const doubt = doubtAbout((way) => way.offset.length(), slack * offset.length())
      return { point: end, last: start, doubt }
    }
    // Of loose lines each has a corner of its own there.
    const corners = likely.flatMap((side) =>
      tap.readings
        .filter(({ point }) => pixelsBetween(point, side.end) < unseenPx)
        .map(({ point }) => ({ point, miss: Math.sqrt(side.cost), side })),
    )
    keepTap(number, end.worldPoint, { ...tap, readings: corners })
    const { side } = best.from
    const turn = doubtAbout(angleOf, degrees(slack + (side?.slack ?? 0)))
    return { point: end, last: start, doubt: 0, turn, ...(side && { first: side.start }) }
  }

  function aloneAmong(
    readings: readonly Reading[],
    nearest: SnapCandidate,
    pointer: PointerRecord,
  ): TapMeaning {
    const likely = distanceFrom(pointer)(nearest) ** 2 + doubtfulLead
    const { priority } = snapTypes[nearest.type]
    const others = readings.filter(
      ({ point, miss }) => snapTypes[point.type].priority === priority && miss ** 2 < likely,
    )
    const lengths = others.map(({ point }) => distanceBetween(point.worldPoint, nearest.worldPoint))
    return { point: nearest, last: null, doubt: Math.max(0, ...lengths) }
  }

  function isRepeated(last: Point3, { aside }: Tap, pointer: PointerRecord): boolean {
    const place = selection.projectToLayerPixels(last)
    const { x, y } = selection.pointerLayerPoint(pointer)
    return place !== null && Math.hypot(place.x + aside.x - x, place.y + aside.y - y) < samePlacePx
  }

  function readingsNear(candidates: readonly SnapCandidate[], pointer: PointerRecord): Reading[] {
    const distanceTo = distanceFrom(pointer)
    const nearAmong = (points: readonly SnapCandidate[]): Reading[] => {
      const byPlace = new Map(points.map((point) => [`${point.object.id} ${point.worldPoint}`, point]))
      const all = [...byPlace.values()].map((point) => ({ point, miss: distanceTo(point) }))
      all.sort((one, other) => one.miss - other.miss)
      const farthest = Math.min(
        Math.max(thumbPx, (all[0]?.miss ?? 0) + slackPx),
        snapTolerancePx(pointer.pointerType),
      )
      return all.filter(({ miss }) => miss <= farthest).slice(0, mostReadings)
    }
    const corners = nearAmong(candidates.filter(({ type }) => snapTypes[type].priority === 0))
    const lines = nearAmong(candidates.filter(isWithinStep))
    return [...corners, ...lines].filter(({ point }) => isInSight(point, pointer) && !isOnlyStep(point))
  }

  function distanceOf(from: Reading, to: Reading): Way | null {
    const [fromLine, toLine] = [from.point.step, to.point.step]
    const foot = toLine ? footOn(to.point, from.point) : fromLine ? footOn(from.point, to.point) : null
    const start = !toLine && foot ? foot : from.point
    const end = toLine && foot ? foot : to.point
    const isCertain = (offset: Vector3) =>
      foot !== null && (!fromLine || !toLine || Math.abs(cosineBetween(fromLine, offset)) < squareCosine)
    return wayFrom(from, to, start, end, isCertain)
  }

  /** One side of an angle: its points may lie anywhere on a line that leads to the corner. */
  function sideOf(from: Reading, to: Reading): Way | null {
    const lines = [from.point.step, to.point.step].filter((step) => step !== undefined)
    const isCertain = (offset: Vector3) =>
      lines.length === 1 && Math.abs(cosineBetween(lines[0]!, offset)) > 1 - squareCosine ** 2 / 2
    return wayFrom(from, to, from.point, to.point, isCertain)
  }

  /** Null where one can't see that these are two places. */
  function wayFrom(
    from: Reading,
    to: Reading,
    start: SnapCandidate,
    end: SnapCandidate,
    isCertain: (offset: Vector3) => boolean,
  ): Way | null {
    const place = selection.projectToLayerPixels(start.worldPoint)
    const pixels = place ? Math.hypot(place.x - end.screenPoint.x, place.y - end.screenPoint.y) : 0
    if (pixels < unseenPx) return null
    const offset = new Vector3(...end.worldPoint).sub(new Vector3(...start.worldPoint))
    const lineCount = [from, to].filter(({ point }) => point.step).length
    const isAnywhere = lineCount > 0 && !isCertain(offset)
    const isApart = start.object !== end.object
    const handicap = isAnywhere ? handicaps.anywhere : isApart ? handicaps.apart : 0
    const cost = from.miss ** 2 + to.miss ** 2 + lineCount * handicaps.line + handicap
    return { from, start, end, offset, cost, slack: isAnywhere ? aimPx / pixels : 0 }
  }

  return { meaningInDrawing }
}

const pixelsBetween = ({ screenPoint: one }: SnapCandidate, { screenPoint: other }: SnapCandidate) =>
  Math.hypot(one.x - other.x, one.y - other.y)

/** At its end the next step of the line, or a corner, is as near. */
function isWithinStep({ type, step, worldPoint }: SnapCandidate): boolean {
  const place = new Vector3(...worldPoint)
  return type === 'curve-nearest' && step !== undefined && step.every((end) => end.distanceTo(place) > 0)
}

function cosineBetween([from, to]: readonly [Vector3, Vector3], way: Vector3): number {
  const line = to.clone().sub(from)
  return line.dot(way) / (line.length() * way.length())
}

const degrees = (radians: number) => (radians * 180) / Math.PI

/** In degrees; 0 while there is but one side. */
const angleOf = ({ from: { side }, offset }: Way) =>
  side ? degrees(side.offset.clone().negate().angleTo(offset)) : 0

const isOfSolid = ({ hit, object }: SnapCandidate) => Boolean(hit.face) && !isFlat(object as Mesh)
