import { type Object3D, Vector3 } from 'three'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import type { App } from '../app.ts'
import type { SnapCandidate, TapMeaning } from '../records.ts'
import { type Distance, kindOf, type LikelyDistance, likeliestOf } from './likely_distances.ts'
import type { Sight } from './sight.ts'
import { isOfSurface, isOnFace, isOnlyStep, type SnapPoints, unseenPx } from './snap_points.ts'
import { createTapMemory } from './tap_memory.ts'
import { isLooseBetween, pixelsBetween } from './tap_readings.ts'
import { createTappedPanels } from './tapped_panels.ts'

/** So far beside a point a finger may come down that means it; farther only if it comes no nearer to others than by `slackPx`. */
const thumbPx = 12
const slackPx = 4

/** In a fixed view the back of a panel shows at the same place as its front. */
const samePixelPx = 0.2

/** What people measure less often must lie nearer to the fingers. In square pixels, as the fingers' misses are added up. */
const handicaps = {
  /** For each end that is an edge and not a corner. */
  edge: 144,
  /** To a place that the finger alone decides. */
  loose: 300,
}

/** Of the corners and edges below a finger. Where there are more, nobody can tell which one is meant, and a few of them will do. */
const mostReadings = 150
const fewReadings = 30

/** One of the corners and edges that a finger covered, or else the place on the face. */
interface Reading {
  readonly point: SnapCandidate
  /** The square of how far the finger missed it, in pixels. */
  readonly miss: number
  /** With its handicap. */
  readonly cost: number
}

interface SolidTap {
  readonly readings: readonly Reading[]
  readonly isCrowded: boolean
  /** All that the finger covered. */
  readonly parts: readonly Object3D[]
}

/**
 * From afar a finger covers the corners and edges of several panels. What two taps measure is found among all that they covered:
 * one measures a panel from end to end, or the joint between two.
 */
export function createSolidTaps(
  app: App,
  { isInSight, standsBehind }: Sight,
  { distanceFrom, footOn }: SnapPoints,
) {
  const { session, selection } = app
  const { panelsAmong } = createTappedPanels(app)
  const { keepTap, tapBehind } = createTapMemory<SolidTap>(app)

  /** `nearest` is what the tap would mean alone. Null where the tap before it was on no solid. */
  function meaningOnSolids(
    nearest: SnapCandidate,
    candidates: readonly SnapCandidate[],
    pointer: PointerRecord,
  ): TapMeaning | null {
    const number = session.shell.runningTool?.points?.length ?? 0
    const before = tapBehind(number - 1)
    if (number > 0 && !before) return null
    const now = tapAt(nearest, candidates, pointer)
    const distance = before && likeliest(before, now)
    if (!distance) {
      keepTap(number, nearest.worldPoint, now)
      return { point: nearest, last: null, doubt: doubtOfFirst(nearest, now) }
    }
    const { start, end, withJoint } = distance
    const doubt = before.isCrowded || now.isCrowded ? Number.POSITIVE_INFINITY : distance.doubt
    keepTap(number - 1, start.worldPoint, before)
    // What the second point is shows here; a third one can't change it any more.
    keepTap(number, end.worldPoint, { ...now, readings: [{ point: end, miss: 0, cost: 0 }] })
    return { point: end, last: start, doubt, ...(withJoint && { withJoint }) }
  }

  /** How far the next tap may still move the first point. */
  function doubtOfFirst(nearest: SnapCandidate, { readings }: SolidTap): number {
    const others = readings.filter(({ point }) => {
      const isOther = point.object !== nearest.object || pixelsBetween(point, nearest) > unseenPx
      return point.type === nearest.type && isOther
    })
    return Math.max(0, ...others.map(({ point }) => placeOf(point).distanceTo(placeOf(nearest))))
  }

  function tapAt(
    nearest: SnapCandidate,
    candidates: readonly SnapCandidate[],
    pointer: PointerRecord,
  ): SolidTap {
    const ofSolids = candidates.filter(isOfSurface)
    const distanceTo = distanceFrom(pointer)
    const near = (type: SnapCandidate['type']) => {
      const all = ofSolids.filter((point) => point.type === type)
      const farthest = Math.max(thumbPx, Math.min(...all.map(distanceTo)) + slackPx)
      return all.filter((point) => distanceTo(point) <= farthest)
    }
    const onFace = isOnFace(nearest) ? [nearest] : []
    const points = [...onFace, ...near('vertex'), ...near('curve-nearest')]
    const distinct = new Map(
      points.map((point) => [`${point.object.id} ${point.type} ${point.worldPoint}`, point]),
    )
    const seen = [...distinct.values()].filter(
      (point) => point.isOnCut || (isInSight(point, pointer) && !isOnlyStep(point)),
    )
    const isBehindOther = (point: SnapCandidate) =>
      seen.some(
        (other) =>
          other.object === point.object &&
          other.type === point.type &&
          pixelsBetween(point, other) < samePixelPx &&
          standsBehind(point, other, pointer),
      )
    const readings = seen
      .filter((point) => !isBehindOther(point))
      .map((point) => {
        const miss = distanceTo(point) ** 2
        return { point, miss, cost: miss + (point.step ? handicaps.edge : 0) }
      })
      .sort((one, other) => one.cost - other.cost)
    const isCrowded = readings.length > mostReadings
    return {
      readings: isCrowded ? readings.slice(0, fewReadings) : readings,
      isCrowded,
      parts: [...new Set(ofSolids.map(({ object }) => object))],
    }
  }

  function likeliest(before: SolidTap, now: SolidTap): LikelyDistance | null {
    const panels = panelsAmong([...before.parts, ...now.parts])
    const distances = before.readings
      .flatMap((from) => now.readings.flatMap((to) => distanceOf(from, to) ?? []))
      .map((distance) => ({ ...distance, kind: kindOf(distance, panels) }))
      .filter(({ kind, shown }) => kind === 'apart' || kind === 'nothing' || shown > unseenPx)
    return likeliestOf(distances)
  }

  function distanceOf(from: Reading, to: Reading): Distance | null {
    const [fromEdge, toEdge] = [from.point.step, to.point.step]
    const footOnEnd = toEdge ? footOn(to.point, from.point) : null
    const footOnStart = fromEdge && !footOnEnd ? footOn(from.point, to.point) : null
    const [start, end] = [footOnStart ?? from.point, footOnEnd ?? to.point]
    const [shownStart, shownEnd] = [start, end].map((point) =>
      selection.projectToLayerPixels(point.worldPoint),
    )
    if (!shownStart || !shownEnd) return null
    return {
      start,
      end,
      length: placeOf(start).distanceTo(placeOf(end)),
      shown: Math.hypot(shownEnd.x - shownStart.x, shownEnd.y - shownStart.y),
      miss: from.miss + to.miss,
      cost: from.cost + to.cost + (isLooseBetween(start, end) ? handicaps.loose : 0),
    }
  }

  return { meaningOnSolids }
}

const placeOf = ({ worldPoint }: SnapCandidate) => new Vector3(...worldPoint)
