import { type Mesh, Vector3 } from 'three'
import type { Point3 } from '../../base/geometry/points.ts'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import { snapTypes } from '../../base/view/snap_types.ts'
import type { App } from '../app.ts'
import { isFlat } from '../core/edge_steps.ts'
import { snapTolerancePx } from '../core/snap_choice.ts'
import type { SnapCandidate, TapMeaning } from '../records.ts'
import type { Sight } from './sight.ts'
import { aimPx, isOnlyStep, type SnapPoints, unseenPx } from './snap_points.ts'

/** So far beside a point a finger may come down that means it; farther only if it comes no nearer to others than by `slackPx`. */
const thumbPx = 10
const slackPx = 4

/** Two taps that are no farther apart mean one place. */
const samePlacePx = 4

/** So far from the finger a line may be met square: nobody comes down exactly opposite to the first point. */
const footReachPx = 36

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

/** Of the corners and of the lines below a finger. */
const mostReadings = 30

/** The cosine of the angle between two lines that stand square to each other, as far as they were drawn with care. */
const squareCosine = 2e-3

/** One of the corners, ends and lines that a finger covered, and how far beside it the finger came down, in pixels. */
interface Reading {
  readonly point: SnapCandidate
  readonly miss: number
}

interface Tap {
  readonly readings: readonly Reading[]
  readonly isOnDrawing: boolean
  /** From the point that was taken to the finger, in pixels. */
  readonly aside: { readonly x: number; readonly y: number }
}

interface Distance {
  readonly start: SnapCandidate
  readonly end: SnapCandidate
  readonly length: number
  readonly cost: number
  /** How much of the length is up to the finger: it ends at no place in particular on a line. */
  readonly slack: number
}

/**
 * In a plan a finger covers both sides of a wall. What two taps measure is found among all that they covered: most likely it lies
 * between two corners of one outline, or square between two lines.
 */
export function createDrawingTaps(
  { session, selection }: App,
  { isInSight }: Sight,
  { distanceFrom }: SnapPoints,
) {
  /** By the point that was taken. */
  const tapOf = new WeakMap<object, Tap>()

  /** `nearest` is what the tap would mean alone. Null where neither it nor the tap before it is on a drawing. */
  function meaningInDrawing(
    nearest: SnapCandidate,
    candidates: readonly SnapCandidate[],
    pointer: PointerRecord,
  ): TapMeaning | null {
    const tool = session.shell.runningTool
    const last = tool?.points?.at(-1)
    const before = last && tapOf.get(last)
    const isLineNear = candidates.some(({ hit, isOnCut }) => !hit.face && !isOnCut)
    if (!(isLineNear || before) || nearest.isOnCut || nearest.type === 'surface-intersection') return null

    const readings = readingsNear(candidates, pointer)
    const reach = distanceFrom(pointer)(nearest) + unseenPx
    const isOnDrawing = isLineNear && !readings.some(({ point, miss }) => miss <= reach && isOfSolid(point))
    const { x, y } = selection.pointerLayerPoint(pointer)
    const aside = { x: x - nearest.screenPoint.x, y: y - nearest.screenPoint.y }
    tapOf.set(nearest.worldPoint, { readings, isOnDrawing, aside })
    if (!isOnDrawing && !before?.isOnDrawing) return null
    if (!last || !tool?.snapsSquare) return { point: nearest, last: null, doubt: 0 }
    if (!before) return null
    if (isRepeated(last as Point3, before, pointer)) {
      return { point: { ...nearest, worldPoint: [...(last as Point3)] }, last: null, doubt: 0 }
    }
    const distances = before.readings.flatMap((from) => readings.flatMap((to) => distanceOf(from, to) ?? []))
    if (distances.length === 0) return null
    const { start, end, length, cost, slack } = distances.reduce((one, other) =>
      other.cost < one.cost ? other : one,
    )
    tapOf.set(start.worldPoint, before)
    const others = distances.filter((other) => other.cost < cost + doubtfulLead)
    const doubt = Math.max(slack, ...others.map((other) => Math.abs(other.length - length)))
    return { point: end, last: start, doubt }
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

  /** Null where one can't see that these are two places. */
  function distanceOf(from: Reading, to: Reading): Distance | null {
    const [fromLine, toLine] = [from.point.step, to.point.step]
    const foot = toLine ? footOn(to.point, from.point) : fromLine ? footOn(from.point, to.point) : null
    const start = !toLine && foot ? foot : from.point
    const end = toLine && foot ? foot : to.point
    const place = selection.projectToLayerPixels(start.worldPoint)
    const pixels = place ? Math.hypot(place.x - end.screenPoint.x, place.y - end.screenPoint.y) : 0
    if (pixels < unseenPx) return null

    const way = new Vector3(...end.worldPoint).sub(new Vector3(...start.worldPoint))
    const length = way.length()
    const lineCount = Number(fromLine !== undefined) + Number(toLine !== undefined)
    const isAnywhere = lineCount > 0 && !(foot && (lineCount === 1 || isSquareTo(fromLine!, way)))
    const isApart = from.point.object !== to.point.object
    const handicap = isAnywhere ? handicaps.anywhere : isApart ? handicaps.apart : 0
    const cost = from.miss ** 2 + to.miss ** 2 + lineCount * handicaps.line + handicap
    return { start, end, length, cost, slack: isAnywhere ? (aimPx * length) / pixels : 0 }
  }

  /** Where a point on a line stands square to another; null where that is beyond the line's ends, or too far from the finger. */
  function footOn(point: SnapCandidate, other: SnapCandidate): SnapCandidate | null {
    const [from, to] = point.step!
    const line = to.clone().sub(from)
    const share = new Vector3(...other.worldPoint).sub(from).dot(line) / line.lengthSq()
    const place = from.clone().addScaledVector(line, share)
    const screenPoint = selection.projectToLayerPixels(place)
    const tapped = selection.projectToLayerPixels(point.worldPoint)
    const isOnLine = share >= 0 && share <= 1
    if (!isOnLine || !screenPoint || !tapped) return null
    const isNear = Math.hypot(screenPoint.x - tapped.x, screenPoint.y - tapped.y) <= footReachPx
    return isNear ? { ...point, worldPoint: place.toArray(), screenPoint } : null
  }

  return { meaningInDrawing }
}

/** At its end the next step of the line, or a corner, is as near. */
function isWithinStep({ type, step, worldPoint }: SnapCandidate): boolean {
  const place = new Vector3(...worldPoint)
  return type === 'curve-nearest' && step !== undefined && step.every((end) => end.distanceTo(place) > 0)
}

function isSquareTo([from, to]: readonly [Vector3, Vector3], way: Vector3): boolean {
  const line = to.clone().sub(from)
  return Math.abs(line.dot(way)) < squareCosine * line.length() * way.length()
}

const isOfSolid = ({ hit, object }: SnapCandidate) => Boolean(hit.face) && !isFlat(object as Mesh)
