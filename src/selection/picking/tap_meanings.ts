import { Line3, type Object3D, Vector3 } from 'three'
import type { Point3 } from '../../base/geometry/points.ts'
import { distanceBetween } from '../../base/geometry/polyline.ts'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import { snapTypes } from '../../base/view/snap_types.ts'
import type { App } from '../app.ts'
import { snapTolerancePx } from '../core/snap_choice.ts'
import type { SnapCandidate, TapMeaning } from '../records.ts'
import { createDrawingTaps } from './drawing_taps.ts'
import type { Sight } from './sight.ts'
import { aimPx, isOnlyStep, type SnapPoints, unseenPx } from './snap_points.ts'

/** So far beside a point a finger may come down that means it; farther only if it comes no nearer to others than by `slackPx`. */
const thumbPx = 10
const slackPx = 4

/**
 * So far from the finger, a gloved one, an edge is measured square to the last point; farther away another place is meant. Two
 * taps that are no farther apart are those of a joint.
 */
const squareReachPx = 36

/** Two taps that are no farther apart mean one place. */
const samePlacePx = 4

/** A point so close to an edge, as a share of its length, lies on it: then one measures along the edge. */
const onEdgeShare = 1e-5

/** One of the points that a tap may mean. */
interface Reading {
  readonly point: SnapCandidate
  readonly panel: Object3D
  /** The finger covers a point before it on the same panel as well. */
  readonly isBehind: boolean
  /** Pixels from the finger, and some more for a point that is behind. */
  readonly miss: number
}

interface Pair {
  readonly from: Reading
  readonly to: Reading
  /** Where `to` is measured. */
  readonly end: SnapCandidate
  readonly length: number
}

/**
 * From afar a finger covers the corners and edges of several panels. Two taps mean the same panel if they can, and two taps close
 * together the joint there.
 */
export function createTapMeanings(app: App, sight: Sight, snapPoints: SnapPoints) {
  const { session, loading, selection } = app
  const { isInSight, standsBehind } = sight
  const { distanceFrom } = snapPoints
  const { meaningInDrawing } = createDrawingTaps(app, sight, snapPoints)

  /** All that a tap may have meant, by the point that was taken for it. */
  const readingsOf = new WeakMap<object, readonly Reading[]>()

  /** Where the finger was then. */
  let lastTap = { x: Number.NaN, y: Number.NaN }

  const lastPoint = () => session.shell.runningTool?.points?.at(-1)

  /** `nearest` is what the tap would mean alone. */
  function meaningOf(
    nearest: SnapCandidate,
    candidates: readonly SnapCandidate[],
    pointer: PointerRecord,
  ): TapMeaning {
    const last = lastPoint()
    const { x, y } = selection.pointerLayerPoint(pointer)
    const isRepeated = Math.hypot(x - lastTap.x, y - lastTap.y) < samePlacePx
    lastTap = { x, y }
    const drawn = meaningInDrawing(nearest, candidates, pointer)
    if (drawn) return drawn
    const before = (last && !isRepeated && readingsOf.get(last)) || []
    const now = readingsNear(nearest, candidates, pointer)
    const pairs = before.flatMap((from) => now.flatMap((to) => pairOf(from, to, pointer) ?? []))
    if (!last || pairs.length === 0) {
      const point = squareToLast(nearest, pointer)
      readingsOf.set(point.worldPoint, now)
      const others = now.filter(({ isBehind }) => !isBehind)
      const lengths = others.map((other) => distanceBetween(other.point.worldPoint, nearest.worldPoint))
      return { point, last: null, doubt: Math.max(0, ...lengths) }
    }
    const isJoint = isWithin(squareReachPx, last, pointer)
    const choose = !nearest.hit.face ? nearestAmong : isJoint ? jointAmong : sizeAmong
    const { from, to, end, length } = choose(pairs)
    readingsOf.set(from.point.worldPoint, before)
    readingsOf.set(end.worldPoint, [{ ...to, point: end }])
    // Nobody measures slantwise over a joint.
    const rivals = choose === jointAmong ? [] : pairs
    const others = rivals.filter((pair) => !pair.from.isBehind && !pair.to.isBehind)
    const doubt = Math.max(0, ...others.map((pair) => Math.abs(pair.length - length)))
    return { point: end, last: from.point, doubt }
  }

  function readingsNear(
    nearest: SnapCandidate,
    candidates: readonly SnapCandidate[],
    pointer: PointerRecord,
  ): Reading[] {
    const distanceTo = distanceFrom(pointer)
    const { priority } = snapTypes[nearest.type]
    const farthest = Math.min(
      Math.max(thumbPx, distanceTo(nearest) + slackPx),
      snapTolerancePx(pointer.pointerType),
    )
    const near = new Map([[placeOf(nearest), nearest]])
    for (const point of nearest.type === 'surface-intersection' ? [] : candidates) {
      const isNear = snapTypes[point.type].priority === priority && distanceTo(point) < farthest
      if (isNear && !near.has(placeOf(point))) near.set(placeOf(point), point)
    }
    const seen = [...near.values()].filter(
      (point) => point === nearest || point.isOnCut || (isInSight(point, pointer) && !isOnlyStep(point)),
    )
    return seen.map((point) => {
      const isBehind = seen.some(
        (other) => other.object === point.object && standsBehind(point, other, pointer),
      )
      const panel = loading.componentBlockOf(point.object) ?? point.object
      return { point, panel, isBehind, miss: distanceTo(point) + (isBehind ? aimPx : 0) }
    })
  }

  /** Null where both taps would give the same place, as far as one can see. */
  function pairOf(from: Reading, to: Reading, pointer: PointerRecord): Pair | null {
    const start = from.point.worldPoint
    const end = seenFrom(start, to.point, pointer)
    const { x, y } = selection.projectToLayerPixels(start) ?? { x: Number.NaN, y: Number.NaN }
    if (!end || Math.hypot(x - end.screenPoint.x, y - end.screenPoint.y) < unseenPx) return null
    return { from, to, end, length: distanceBetween(start, end.worldPoint) }
  }

  function squareToLast(point: SnapCandidate, pointer: PointerRecord): SnapCandidate {
    const last = lastPoint()
    return (last && seenFrom(last, point, pointer)) ?? point
  }

  /**
   * No finger comes down exactly opposite to the first point of a joint, which is as wide as it is square to its edges. Null for a
   * bit of the edge that the first point lies on.
   */
  function seenFrom(
    start: Vector3 | Point3,
    point: SnapCandidate,
    pointer: PointerRecord,
  ): SnapCandidate | null {
    if (!point.step || point.type !== 'curve-nearest' || !session.shell.runningTool?.snapsSquare) return point
    const edge = new Line3(...point.step)
    const from = new Vector3(...start)
    const share = edge.closestPointToPointParameter(from, false)
    const place = edge.at(share, new Vector3())
    const worldPoint = place.toArray()
    if (share < 0 || share > 1 || !isWithin(squareReachPx, worldPoint, pointer)) return point
    const screenPoint = selection.projectToLayerPixels(worldPoint)!
    return place.distanceTo(from) < edge.distance() * onEdgeShare
      ? null
      : { ...point, worldPoint, screenPoint }
  }

  function isWithin(reach: number, place: Vector3 | Point3, pointer: PointerRecord): boolean {
    const screenPoint = selection.projectToLayerPixels(place)
    return screenPoint !== null && distanceFrom(pointer)({ screenPoint }) <= reach
  }

  return { meaningOf, squareToLast }
}

/** The lines of a drawing are no panels. */
const nearestAmong = (pairs: readonly Pair[]) => least(pairs, missOf)

/** A panel's thickness, which may show in the joint, is meant only where there is nothing else. */
function jointAmong(pairs: readonly Pair[]): Pair {
  const across = pairs.filter(({ from, to }) => !from.isBehind && !to.isBehind)
  return least(across.length > 0 ? across : pairs, lengthOf)
}

/** From one panel to another, and between the walls of a room, the clear distance is meant. */
function sizeAmong(pairs: readonly Pair[]): Pair {
  const ofOnePanel = pairs.filter(({ from, to }) => from.panel === to.panel)
  return ofOnePanel.length > 0 ? least(ofOnePanel, missOf) : least(pairs, lengthOf)
}

const lengthOf = ({ length }: Pair) => length
const missOf = ({ from, to }: Pair) => from.miss + to.miss
const placeOf = ({ object, worldPoint }: SnapCandidate) => `${object.id} ${worldPoint}`

const least = (pairs: readonly Pair[], sizeOf: (pair: Pair) => number) =>
  pairs.reduce((best, pair) => (sizeOf(pair) < sizeOf(best) ? pair : best))
