import { type Intersection, type Mesh, type Object3D, Vector3 } from 'three'
import { edgesOf } from '../../base/geometry/known_edges.ts'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import { kindFlags } from '../../base/model/object_kinds.ts'
import type { App } from '../app.ts'
import { edgesNear } from '../core/edge_points.ts'
import { isBetweenSteps } from '../core/edge_steps.ts'
import { collectSnapCandidates, snapCandidate } from '../core/snap_candidates.ts'
import { snapTolerancePx } from '../core/snap_choice.ts'
import type { SnapCandidate } from '../records.ts'
import type { PickRay } from './pick_ray.ts'
import { createSectionCut } from './section_cut.ts'
import { createSight } from './sight.ts'
import { surfaceBeside } from './surface_beside.ts'

/** Where corners and edges are looked for around a pointer, as parts of the reach. */
const beside = [0, 60, 120, 180, 240, 300].map((degrees) => {
  const angle = (degrees * Math.PI) / 180
  return { x: 0.6 * Math.cos(angle), y: 0.6 * Math.sin(angle) }
})

/** Nobody taps one of two corners or edges that are no farther apart on the screen. */
export const unseenPx = 2

/** A finger can't choose between corners that are closer together on the screen. */
export const aimPx = 8

/** A tap is told from so many curves, and steps of each, around it; a preview, which follows the finger, has no time for that. */
const mostRivals = 100

/** So near to an edge a finger means the edge, not the face beside it. */
const edgeReachPx = 20

/** Of a surface; curves have vertices, too. */
export const isCorner = ({ type, hit }: SnapCandidate) => type === 'vertex' && Boolean(hit.face)
export const isOnEdge = ({ type, hit }: SnapCandidate) => type === 'curve-nearest' && Boolean(hit.face)

/** Looks through all edges of the mesh. */
export const isOnlyStep = (point: SnapCandidate) =>
  isCorner(point) && isBetweenSteps(point.object as Mesh, edgesOf(point.object as Mesh), point.worldPoint)

/** Finds the points near a pointer that a tool can snap to; some of them may be hidden. */
export function createSnapPoints(app: App, ray: PickRay) {
  const { loading, selection } = app
  const { isInSight } = createSight(app, ray)
  const { cutHitAt, cutPointsNear } = createSectionCut(app, ray)

  /** Nobody measures from the frame of a text or from an arrowhead. */
  const isMeasured = (object: Object3D) => !kindFlags(object).isSprite && !loading.isAnnotationObject(object)

  const isUnlocked = ({ object }: { readonly object: Object3D }) => !loading.isEffectivelyLocked(object)

  const collect = (hits: readonly Intersection[], most?: number) =>
    collectSnapCandidates(hits, selection.projectToLayerPixels, most)

  function snapHitsAt(pointer: PointerRecord): Intersection[] {
    return ray
      .modelHitsAt(pointer, snapTolerancePx(pointer.pointerType))
      .filter((hit) => isMeasured(hit.object) && isUnlocked(hit))
  }

  const isSurface = (object: Object3D) => kindFlags(object).isMesh === true && isMeasured(object)

  function meshHitAt(pointer: PointerRecord): Intersection | null {
    const hits = ray.modelHitsAt(pointer, 0, isSurface)
    return hits.find((hit) => hit.face && isUnlocked(hit)) ?? null
  }

  function meshHitsBeside(pointer: PointerRecord): Intersection[] {
    const { clientX, clientY } = pointer
    const reach = snapTolerancePx(pointer.pointerType)
    const hits = beside.flatMap(
      ({ x, y }) =>
        meshHitAt({ ...pointer, clientX: clientX + x * reach, clientY: clientY + y * reach }) ?? [],
    )
    if (hits.length > 0) return hits
    // The edge of a panel that is seen from its side lies between them.
    const context = selection.interactionContextOf(pointer)
    const isWanted = (object: Object3D) => isSurface(object) && isUnlocked({ object })
    const hit = context && surfaceBeside(ray, pointer, context, isWanted)
    return hit ? [hit] : []
  }

  /** `withRivals`: also those that the tap would not mean alone. */
  function snapPointsAt(pointer: PointerRecord, withRivals: boolean): SnapCandidate[] {
    const distanceTo = distanceFrom(pointer)
    const ofCut = cutPointsNear(pointer).filter(
      (point) => isUnlocked(point) && (point.type !== 'curve-nearest' || distanceTo(point) <= edgeReachPx),
    )
    const cut = cutHitAt(pointer)
    if (!cut || !isUnlocked(cut)) return [...ofCut, ...modelPointsAt(pointer, withRivals)]
    return [...ofCut, ...collect([cut]).map((point) => ({ ...point, isOnCut: true }))]
  }

  /**
   * A finger on the joint between two panels means their corners and edges, though neither panel lies below its middle. Of those
   * that a finger can't tell apart it means that of the panel below it, or a joint would be added to the panel's width.
   */
  function modelPointsAt(pointer: PointerRecord, withRivals: boolean): SnapCandidate[] {
    const below = snapHitsAt(pointer)
    const besides = meshHitsBeside(pointer)
    const found = [
      ...collect(below, withRivals ? mostRivals : undefined),
      ...collect(besides).filter(isCorner),
    ]

    const distanceTo = distanceFrom(pointer)
    const panel = below.find(({ face }) => face)
    const reach = snapTolerancePx(pointer.pointerType)
    const ownCorners = collect(panel ? [panel] : []).filter(
      (corner) => isCorner(corner) && distanceTo(corner) <= reach && isInSight(corner, pointer),
    )
    const nearestOwn = Math.min(...ownCorners.map(distanceTo))
    const ownEdges = panel ? edgePointsOf([panel], pointer) : []
    const isRival = (point: SnapCandidate) =>
      point.object !== panel?.object &&
      (isCorner(point) ? distanceTo(point) + aimPx >= nearestOwn : isOnEdge(point) && ownEdges.length > 0)
    const edges =
      ownEdges.length > 0 && !withRivals ? ownEdges : [...ownEdges, ...edgePointsOf(besides, pointer)]
    return [...found, ...edges]
      .filter((point) => ray.isLeftByCut(point.object, new Vector3(...point.worldPoint)))
      .map((point) => (isRival(point) ? { ...point, isRival: true } : point))
  }

  function edgePointsOf(panels: readonly Intersection[], pointer: PointerRecord): SnapCandidate[] {
    const context = selection.interactionContextOf(pointer)
    if (!context) return []
    const aim = ray.aimRay(pointer, context).ray
    const isParallel = 'isOrthographicCamera' in context.camera
    const distanceTo = distanceFrom(pointer)
    const points: SnapCandidate[] = []
    for (const [mesh, hit] of new Map(panels.map((panel) => [panel.object as Mesh, panel]))) {
      for (const { point, ends } of edgesNear(mesh, edgesOf(mesh), aim, isParallel)) {
        const candidate = snapCandidate('curve-nearest', point, hit, selection.projectToLayerPixels)
        if (!candidate || distanceTo(candidate) > edgeReachPx) continue
        points.push({ ...candidate, step: ends })
        // The triangle below the finger need not have the corner of the face.
        for (const end of ends) {
          const corner = snapCandidate('vertex', end, hit, selection.projectToLayerPixels)
          if (corner) points.push(corner)
        }
      }
    }
    return points
  }

  function distanceFrom(pointer: PointerRecord) {
    const at = selection.pointerLayerPoint(pointer)
    return ({ screenPoint: { x, y } }: Pick<SnapCandidate, 'screenPoint'>) => Math.hypot(x - at.x, y - at.y)
  }

  return { snapPointsAt, snapHitsAt, meshHitAt, distanceFrom }
}

export type SnapPoints = ReturnType<typeof createSnapPoints>
