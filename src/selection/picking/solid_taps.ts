import type { Object3D } from 'three'
import { distanceBetween } from '../../base/geometry/polyline.ts'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import type { App } from '../app.ts'
import type { SnapCandidate, TapMeaning } from '../records.ts'
import type { TappedWay } from './distance_signs.ts'
import { likeliestOnSolids, sortedBy } from './likely_distances.ts'
import type { Sight } from './sight.ts'
import { isOfSurface, isOnFace, type SnapPoints, unseenPx } from './snap_points.ts'
import { createTapMemory } from './tap_memory.ts'
import { createTapReadings, pixelsBetween, type Reading, tappedBetween } from './tap_readings.ts'
import { createTappedPanels } from './tapped_panels.ts'

interface SolidTap {
  readonly readings: readonly Reading[]
  /** All that the finger covered. */
  readonly solids: readonly Object3D[]
}

/**
 * From afar a finger covers the corners and edges of several panels. What two taps measure is found among all that they covered:
 * one measures a panel from end to end, or the joint between two.
 */
export function createSolidTaps(app: App, sight: Sight, snapPoints: SnapPoints) {
  const { session, views } = app
  const { footOn } = snapPoints
  const { readingsNear, inFront } = createTapReadings(app, sight, snapPoints)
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
    const distance = before && likeliest(before, now, pointer)
    if (!distance) {
      keepTap(number, nearest.worldPoint, now)
      // Nothing that both fingers came near to could be compared.
      return {
        point: nearest,
        last: null,
        doubt: before ? Number.POSITIVE_INFINITY : doubtOfFirst(nearest, now),
      }
    }
    const { start, end, withJoint, doubt } = distance
    keepTap(number - 1, start.worldPoint, before)
    // What the second point is shows here; a third one can't change it any more.
    keepTap(number, end.worldPoint, { ...now, readings: [{ point: end, miss: 0 }] })
    return { point: end, last: start, doubt, ...(withJoint && { withJoint }) }
  }

  /** How far the next tap may still move the first point. */
  function doubtOfFirst(nearest: SnapCandidate, { readings }: SolidTap): number {
    const others = readings.filter(({ point }) => {
      const isOther = point.object !== nearest.object || pixelsBetween(point, nearest) > unseenPx
      return point.type === nearest.type && isOther
    })
    return Math.max(0, ...others.map(({ point }) => distanceBetween(point.worldPoint, nearest.worldPoint)))
  }

  function tapAt(
    nearest: SnapCandidate,
    candidates: readonly SnapCandidate[],
    pointer: PointerRecord,
  ): SolidTap {
    const ofSolids = candidates.filter(isOfSurface)
    const readings = isOnFace(nearest) ? [{ point: nearest, miss: 0 }] : readingsNear(ofSolids, pointer)
    const solids = [...new Set(ofSolids.map(({ object }) => object))]
    return { readings, solids }
  }

  function likeliest(before: SolidTap, now: SolidTap, pointer: PointerRecord) {
    const panels = panelsAmong([...before.solids, ...now.solids])
    const [starts, ends] = [before, now].map(({ readings }) => inFront(readings, pointer, panels.isOuter))
    const distances = starts!
      .flatMap((from) => ends!.flatMap((to) => wayBetween(from, to) ?? []))
      .map((way) => sortedBy(panels, way))
      .filter(({ kind, shown }) => kind === 'apart' || kind === 'nothing' || shown > unseenPx)
    return likeliestOnSolids(distances)
  }

  function wayBetween(from: Reading, to: Reading): TappedWay | null {
    const [fromEdge, toEdge] = [from.point.step, to.point.step]
    const footOnEnd = toEdge ? footOn(to.point, from.point) : null
    const footOnStart = fromEdge && !footOnEnd ? footOn(from.point, to.point) : null
    const [start, end] = [footOnStart ?? from.point, footOnEnd ?? to.point]
    const [shownStart, shownEnd] = [start, end].map((point) => views.projectToLayerPixels(point.worldPoint))
    if (!shownStart || !shownEnd) return null
    const onEdges = [fromEdge, toEdge].flatMap((edge) => (edge ? ['noCorner' as const] : []))
    const shown = Math.hypot(shownEnd.x - shownStart.x, shownEnd.y - shownStart.y)
    return tappedBetween(from, to, start, end, shown, onEdges)
  }

  return { meaningOnSolids }
}
