import { Vector3 } from 'three'
import type { Point3, ScreenPoint } from '../../base/geometry/points.ts'
import { distanceBetween } from '../../base/geometry/polyline.ts'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import { snapTypes } from '../../base/view/snap_types.ts'
import type { App } from '../app.ts'
import { snapTolerancePx } from '../core/snap_choice.ts'
import type { SnapCandidate, TapMeaning } from '../records.ts'
import { mostMissPx, type Sign, type TappedWay } from './distance_signs.ts'
import type { Sight } from './sight.ts'
import { isOnFace, isOnlyStep, type SnapPoints, unseenPx } from './snap_points.ts'

/** So far beside a point a finger may come down that means it; farther only if it comes no nearer to others than by `slackPx`. */
const thumbPx = 12
const slackPx = 4

/** What comes so close to the likeliest point or angle may be meant just as well. In square pixels, as the fingers' misses are added up. */
export const doubtfulLead = 80

/** Of the corners and of the lines below a finger: each is compared with each below the next one. */
const mostReadings = 120

/** One of the corners, ends, lines and edges that a finger covered, and how far beside it the finger came down, in pixels. */
export interface Reading {
  readonly point: SnapCandidate
  readonly miss: number
  /** The finger covered more than could be compared: nobody can tell what it means. */
  readonly isInCrowd?: boolean
}

/** The cosine of the angle between lines that stand square to each other, as far as they were drawn with care. */
const squareCosine = 2e-3

/** The same of a line and what leads across it, rather than along it. */
const acrossCosine = 0.5

/** In a fixed view the foot of a wall shows at the same place as the eaves above it. */
export const samePixelPx = 0.2

/** Two taps that are no farther apart mean one place. */
const samePlacePx = 2.5

/** What else than the nearest point a tap may mean. */
export function createTapReadings(
  { session, views }: App,
  { isInSight, standsBehind }: Sight,
  { distanceFrom }: SnapPoints,
) {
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
      return all.filter(({ miss }) => miss <= farthest)
    }
    const corners = nearAmong(candidates.filter(({ type }) => snapTypes[type].priority === 0))
    const lines = nearAmong(candidates.filter(isWithinStep))
    const isInCrowd = [corners, lines].some(
      (near) => (near[mostReadings]?.miss ?? Number.POSITIVE_INFINITY) <= mostMissPx,
    )
    return [corners, lines]
      .flatMap((near) => near.slice(0, mostReadings))
      .filter(
        ({ point }) => point.isOnCut || (isInSight(point.shownBy ?? point, pointer) && !isOnlyStep(point)),
      )
      .map((reading) => ({ ...reading, isInCrowd }))
  }

  /**
   * Without the far corners and edges of a thin panel, which show where its near ones do. `isOuter`: those of a panel's outline, which
   * give way to others within it only when these cover them.
   */
  function inFront<Kind extends Reading>(
    readings: readonly Kind[],
    pointer: PointerRecord,
    isOuter: (point: SnapCandidate) => boolean,
  ): Kind[] {
    return readings.filter(
      ({ point }) =>
        !readings.some(
          ({ point: other }) =>
            other.object === point.object &&
            other.type === point.type &&
            pixelsBetween(point, other) < (isOuter(other) || !isOuter(point) ? unseenPx : samePixelPx) &&
            standsBehind(point, other, pointer, 1),
        ),
    )
  }

  /** Of a tap that is the first one. */
  function meaningAmong(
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

  /** Between two points, in pixels as they show now; 0 where one of them can't be seen. */
  function shownLength(start: Pick<SnapCandidate, 'worldPoint'>, end: SnapCandidate): number {
    const place = views.projectToLayerPixels(start.worldPoint)
    return place ? Math.hypot(place.x - end.screenPoint.x, place.y - end.screenPoint.y) : 0
  }

  /** From the point that is taken for a tap to the finger, in pixels. */
  function asideOf({ screenPoint }: SnapCandidate, pointer: PointerRecord): ScreenPoint {
    const { x, y } = views.pointerLayerPoint(pointer)
    return { x: x - screenPoint.x, y: y - screenPoint.y }
  }

  /** The last point of the tool, if the finger comes down again where it was for that. */
  function repeatedPoint(
    aside: ScreenPoint,
    nearest: SnapCandidate,
    pointer: PointerRecord,
  ): TapMeaning | null {
    const last = session.shell.runningTool?.points?.at(-1) as Point3 | undefined
    const worldPoint: Point3 | undefined = last && [...last]
    const place = worldPoint && views.projectToLayerPixels(worldPoint)
    const { x, y } = views.pointerLayerPoint(pointer)
    if (!place || Math.hypot(place.x + aside.x - x, place.y + aside.y - y) >= samePlacePx) return null
    return { point: { ...nearest, worldPoint }, last: null, doubt: 0 }
  }

  return { asideOf, repeatedPoint, readingsNear, inFront, meaningAmong, shownLength }
}

export const pixelsBetween = ({ screenPoint: one }: SnapCandidate, { screenPoint: other }: SnapCandidate) =>
  Math.hypot(one.x - other.x, one.y - other.y)

/**
 * Whether the finger alone decides how long a distance is: an end of it lies on a face, or on a line or an edge that it doesn't leave
 * squarely.
 */
export const isLooseBetween = (start: SnapCandidate, end: SnapCandidate) =>
  slantBetween(start, end) > squareCosine

/** The cosine at the end that the distance leaves least squarely; 1 on a face. */
function slantBetween(start: SnapCandidate, end: SnapCandidate): number {
  const way = new Vector3(...end.worldPoint).sub(new Vector3(...start.worldPoint))
  const slants = [start, end].map((point) => {
    if (isOnFace(point)) return 1
    return point.step ? Math.abs(cosineBetween(point.step, way)) : 0
  })
  return Math.max(...slants)
}

function signsOfSlant(slant: number): Sign[] {
  if (slant > acrossCosine) return ['loose']
  return slant > squareCosine ? ['slanting'] : []
}

export function cosineBetween([from, to]: readonly [Vector3, Vector3], way: Vector3): number {
  const line = to.clone().sub(from)
  return line.dot(way) / (line.length() * way.length())
}

/** What is known of a distance by its ends. `signs`: those against it besides that it may be loose. */
export const tappedBetween = (
  from: Reading,
  to: Reading,
  start: SnapCandidate,
  end: SnapCandidate,
  shown: number,
  signs: readonly Sign[],
): TappedWay => ({
  start,
  end,
  shown,
  length: distanceBetween(start.worldPoint, end.worldPoint),
  miss: from.miss ** 2 + to.miss ** 2,
  worstMiss: Math.max(from.miss, to.miss),
  isInCrowd: [from, to].some((reading) => reading.isInCrowd),
  signs: [...signs, ...signsOfSlant(slantBetween(start, end))],
})

/** At its end the next step of the line, or a corner, is as near. */
function isWithinStep({ type, step, worldPoint }: SnapCandidate): boolean {
  const place = new Vector3(...worldPoint)
  return type === 'curve-nearest' && step !== undefined && step.every((end) => end.distanceTo(place) > 0)
}
