import { type Intersection, type Line, type Mesh, type Object3D, Vector3 } from 'three'
import { edgesOf } from '../../base/geometry/known_edges.ts'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import { kindFlags } from '../../base/model/object_kinds.ts'
import type { PickRay } from '../../navigation/pick_ray.ts'
import type { InteractionContext } from '../../views/records.ts'
import type { App, Module } from '../app.ts'
import { edgesNear, footOnStep } from '../core/edge_points.ts'
import { isBetweenSteps, isOnRoundEdge, isOnRoundLine } from '../core/edge_steps.ts'
import { collectSnapCandidates, snapCandidate } from '../core/snap_candidates.ts'
import { snapTolerancePx } from '../core/snap_choice.ts'
import type { CutSide, SnapCandidate } from '../records.ts'
import { createSectionCut } from './section_cut.ts'
import { createSight } from './sight.ts'

/** Nobody taps one of two corners or edges that are no farther apart on the screen. */
export const unseenPx = 2

/** Nobody comes down exactly opposite to the first point: so far from the finger, a gloved one, an edge is measured square to it. */
export const squareReachPx = 36

/** A finger can't choose between corners that are closer together on the screen. */
export const aimPx = 8

/** A tap is told from so many curves, and steps of each, around it; a preview, which follows the finger, has no time for that. */
const mostRivals = 100

/** So near to an edge a finger means the edge, not the face beside it. */
const edgeReachPx = 20

/** Where a finger covers more solids, only those nearer to its middle count: parts of the reach within which they are looked for. */
const mostSolids = 60
const growingReach = [0.05, 0.15, 0.4, 1]

/** Curves have vertices, too. */
export const isOfSurface = ({ object }: SnapCandidate) => kindFlags(object).isMesh === true
export const isCorner = (point: SnapCandidate) => point.type === 'vertex' && isOfSurface(point)
export const isOnEdge = (point: SnapCandidate) => point.type === 'curve-nearest' && isOfSurface(point)
export const isOnFace = ({ type }: SnapCandidate) => type === 'surface-intersection'

/** Looks through all edges of the mesh. */
export const isOnlyStep = (point: SnapCandidate) =>
  isCorner(point) && isBetweenSteps(point.object as Mesh, edgesOf(point.object as Mesh), point.worldPoint)

/** Nothing is exact there: the drawn steps of a round edge or line cut its arc short. */
export const isOnRound = ({ object, step }: SnapCandidate) =>
  step !== undefined &&
  (kindFlags(object).isLine
    ? isOnRoundLine(object as Line, step)
    : isOnRoundEdge(object as Mesh, edgesOf(object as Mesh), step))

/** Finds the points near a pointer that a tool can snap to; some of them may be hidden. */
export function createSnapPoints(app: App, ray: PickRay) {
  const { opened, views, display } = app
  const { isInSight } = createSight(app, ray)
  const { cutHitAt, cutPointsNear, ...cut } = createSectionCut(app, ray)

  /** Nobody measures from the frame of a text or from an arrowhead. */
  const isMeasured = (object: Object3D) => !kindFlags(object).isSprite && !opened.isAnnotationObject(object)

  const isUnlocked = ({ object }: { readonly object: Object3D }) => !opened.isEffectivelyLocked(object)

  const canBeSnappedTo = (object: Object3D) => isMeasured(object) && isUnlocked({ object })

  const collect = (hits: readonly Intersection[], most?: number) =>
    collectSnapCandidates(hits, views.projectToLayerPixels, most)

  const snapHitsAt = (pointer: PointerRecord): Intersection[] =>
    ray.modelHitsAt(pointer, snapTolerancePx(pointer.pointerType), canBeSnappedTo)

  const isSurface = (object: Object3D) => kindFlags(object).isMesh === true && isMeasured(object)

  function meshHitAt(pointer: PointerRecord): Intersection | null {
    const hits = ray.modelHitsAt(pointer, 0, isSurface)
    return hits.find((hit) => hit.face && isUnlocked(hit)) ?? null
  }

  /** `withRivals`: also those that the tap would not mean alone. */
  function snapPointsAt(pointer: PointerRecord, withRivals: boolean): SnapCandidate[] {
    const pointsOfCut = (side: CutSide) =>
      cutPointsNear(pointer, side).filter(
        (point) => isUnlocked(point) && (!isOnEdge(point) || distanceFrom(pointer)(point) <= edgeReachPx),
      )
    const ofCut = pointsOfCut('front')
    const onCut = cutHitAt(pointer)
    if (onCut && isUnlocked(onCut)) {
      const drawnOnCut = modelPointsAt(pointer, withRivals).filter(({ object }) => display.liesOnCut(object))
      return [...ofCut, ...drawnOnCut, ...collect([onCut]).map((point) => ({ ...point, isOnCut: true }))]
    }
    // Seen from above, the foot of a column shows where its cut is drawn.
    const ofModel = besides(modelPointsAt(pointer, withRivals), ofCut)
    const inFront = ofModel.filter((point) => !isOnFace(point))
    return [...ofCut, ...ofModel, ...besides(pointsOfCut('back'), inFront)]
  }

  /**
   * A finger on the joint between two panels means their corners and edges, though neither panel lies below its middle. Of those
   * that a finger can't tell apart it means that of the panel below it, or a joint would be added to the panel's width.
   */
  function modelPointsAt(pointer: PointerRecord, withRivals: boolean): SnapCandidate[] {
    const distanceTo = distanceFrom(pointer)
    const below = snapHitsAt(pointer)
    const panel = below.find(({ face }) => face)?.object
    const found = [...collect(below, withRivals ? mostRivals : undefined), ...solidPointsNear(pointer)]
    const own = found.filter((point) => point.object === panel)
    const corners = own.filter(isCorner).sort((one, other) => distanceTo(one) - distanceTo(other))
    const nearestCorner = corners.find((corner) => isInSight(corner, pointer))
    const nearestOwn = nearestCorner ? distanceTo(nearestCorner) : Number.POSITIVE_INFINITY
    const hasOwnEdge = own.some((point) => isOnEdge(point) && isInSight(point, pointer))
    const isRival = (point: SnapCandidate) =>
      panel !== undefined &&
      point.object !== panel &&
      (isCorner(point) ? distanceTo(point) + aimPx >= nearestOwn : isOnEdge(point) && hasOwnEdge)
    return found
      .filter((point) => display.isKeptBySection(point.object, new Vector3(...point.worldPoint)))
      .map((point) => (isRival(point) ? { ...point, isRival: true } : point))
  }

  /** The corners and edges of all solids that a finger may mean; some are hidden. */
  function solidPointsNear(pointer: PointerRecord): SnapCandidate[] {
    const context = views.interactionContextOf(pointer)
    if (!context) return []
    const reach = snapTolerancePx(pointer.pointerType)
    const solids = solidsBelow(pointer, context)
    const aim = ray.aimRay(pointer, context).ray
    const isParallel = 'isOrthographicCamera' in context.camera
    const distanceTo = distanceFrom(pointer)
    return solids.flatMap((object) =>
      edgesNear(object, edgesOf(object), aim, isParallel).flatMap(({ point, ends }) => {
        if (!display.isLineKeptBySection(object, ...ends)) return []
        const hit = { object, distance: point.distanceTo(aim.origin) }
        const on = (type: 'vertex' | 'curve-nearest', place: Vector3, farthest: number) => {
          const candidate = snapCandidate(type, place, hit, views.projectToLayerPixels)
          return candidate && distanceTo(candidate) <= farthest ? [candidate] : []
        }
        return [
          ...on('curve-nearest', point, edgeReachPx).map((onEdge) => ({ ...onEdge, step: ends })),
          ...ends.flatMap((end) => on('vertex', end, reach)),
        ]
      }),
    )
  }

  function solidsBelow(pointer: PointerRecord, context: InteractionContext): Mesh[] {
    let solids: Mesh[] = []
    for (const share of growingReach) {
      const farther = ray.solidsNear(pointer, context, share * snapTolerancePx(pointer.pointerType))
      if (farther.length > mostSolids && solids.length > 0) break
      solids = farther
    }
    return solids
      .slice(0, mostSolids)
      .filter((object) => opened.isDrawnNow(object) && isSurface(object) && isUnlocked({ object }))
  }

  function distanceFrom(pointer: PointerRecord) {
    const at = views.pointerLayerPoint(pointer)
    return ({ screenPoint: { x, y } }: Pick<SnapCandidate, 'screenPoint'>) => Math.hypot(x - at.x, y - at.y)
  }

  /** Where a point on an edge or a line stands square to another; null beyond its ends, and too far from where the finger was. */
  function footOn(point: SnapCandidate, other: SnapCandidate): SnapCandidate | null {
    const place = footOnStep(point.step!, new Vector3(...other.worldPoint))
    const screenPoint = place && views.projectToLayerPixels(place)
    // The view may have moved since the point was tapped.
    const tapped = views.projectToLayerPixels(point.worldPoint)
    if (!screenPoint || !tapped) return null
    const isNear = Math.hypot(screenPoint.x - tapped.x, screenPoint.y - tapped.y) <= squareReachPx
    return isNear ? { ...point, worldPoint: place.toArray(), screenPoint } : null
  }

  return { snapPointsAt, solidPointsNear, meshHitAt, distanceFrom, footOn, ...cut } satisfies Module
}

export type SnapPoints = ReturnType<typeof createSnapPoints>

/** Without those that show where the same solid has one before them. */
const besides = (points: readonly SnapCandidate[], inFront: readonly SnapCandidate[]) =>
  points.filter(
    ({ object, screenPoint: { x, y } }) =>
      !inFront.some(
        ({ object: solid, screenPoint }) =>
          solid === object && Math.hypot(screenPoint.x - x, screenPoint.y - y) < unseenPx,
      ),
  )
