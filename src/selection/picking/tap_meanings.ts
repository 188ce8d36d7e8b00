import { Vector3 } from 'three'
import { distanceBetween } from '../../base/geometry/polyline.ts'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import { snapTypes } from '../../base/view/snap_types.ts'
import type { App } from '../app.ts'
import { footOnStep } from '../core/edge_points.ts'
import { keptWithModel } from '../core/kept_with_model.ts'
import type { SnapCandidate, TapMeaning } from '../records.ts'
import { createAngleTaps } from './angle_taps.ts'
import { createDrawingTaps } from './drawing_taps.ts'
import { createLevelPoints, type TappedPoints } from './level_points.ts'
import type { Sight } from './sight.ts'
import { aimPx, isOfSurface, isOnRound, type SnapPoints, squareReachPx } from './snap_points.ts'
import { createSolidTaps } from './solid_taps.ts'
import { isLooseBetween } from './tap_readings.ts'

/** What a tap means is known only together with the one before it: from afar a finger covers many corners and edges. */
export function createTapMeanings(app: App, sight: Sight, snapPoints: SnapPoints) {
  const { session, views } = app
  const { distanceFrom } = snapPoints
  const { meaningInAngle } = createAngleTaps(app, sight, snapPoints)
  const { meaningInDrawing, solidBehind } = createDrawingTaps(app, sight, snapPoints)
  const { meaningOnSolids } = createSolidTaps(app, sight, snapPoints)

  const { levelWithLast, levelFirst } = createLevelPoints(app)

  const lastPoint = () => session.shell.runningTool?.points?.at(-1)

  /** Of the tap before; known also when another view is looked at since then. */
  const taps = keptWithModel<{ before?: TapMeaning }>(
    () => session.opened.currentModel,
    () => ({}),
  )

  function meaningOf(tapped: TappedPoints, pointer: PointerRecord): TapMeaning {
    const { measures, movesSelection } = session.shell.runningTool ?? {}
    if (measures === 'angle') return meaningInAngle(tapped.nearest, tapped.candidates, pointer)
    const { nearest, candidates } = measures ? levelWithLast(tapped, pointer) : tapped
    // Who moves a line takes hold of it.
    const isHeld = movesSelection && session.opened.selectedMembers.has(nearest.object)
    const point = (!isHeld && solidBehind(nearest, candidates, pointer)) || nearest
    if (measures !== 'distance') return { point, last: null, doubt: 0 }
    const found =
      meaningInDrawing(point, candidates, pointer) ??
      (isOfSurface(point) ? meaningOnSolids(point, candidates, pointer) : null) ??
      meaningAlone(point, candidates, pointer)
    const meaning = levelFirst(found, tapped, pointer)
    const end = meaning.point
    const start = lastPoint() && (meaning.last ?? taps().before?.point)
    taps().before = meaning
    const isLoose = start && (isLooseBetween(start, end) || isOnRound(start) || isOnRound(end))
    return isLoose ? { ...meaning, isLoose, doubt: Number.POSITIVE_INFINITY } : meaning
  }

  function meaningAlone(
    nearest: SnapCandidate,
    candidates: readonly SnapCandidate[],
    pointer: PointerRecord,
  ): TapMeaning {
    const last = lastPoint()
    const point = squareToLast(nearest, pointer)
    if (!last) return { point, last: null, doubt: 0 }
    const { priority } = snapTypes[nearest.type]
    const lengthTo = ({ worldPoint }: SnapCandidate) => distanceBetween([...last] as never, worldPoint)
    const others = candidates.filter(
      (other) =>
        snapTypes[other.type].priority === priority &&
        distanceFrom(pointer)(other) < aimPx &&
        sight.isInSight(other, pointer),
    )
    const doubts = others.map((other) => Math.abs(lengthTo(other) - lengthTo(nearest)))
    return { point, last: null, doubt: Math.max(taps().before?.doubt ?? 0, ...doubts) }
  }

  /** No finger comes down exactly opposite to the first point of a joint, which is as wide as it is square to its edges. */
  function squareToLast(point: SnapCandidate, pointer: PointerRecord): SnapCandidate {
    const last = lastPoint()
    if (!last || !point.step) return point
    const place = footOnStep(point.step, new Vector3(...last))
    const screenPoint = place && views.projectToLayerPixels(place)
    if (!screenPoint || distanceFrom(pointer)({ screenPoint }) > squareReachPx) return point
    // A bit of the edge that the last point lies on is measured along it.
    const isOnEdge = place.distanceTo(new Vector3(...last)) < point.step[0].distanceTo(point.step[1]) * 1e-5
    return isOnEdge ? point : { ...point, worldPoint: place.toArray(), screenPoint }
  }

  return { meaningOf, squareToLast }
}
