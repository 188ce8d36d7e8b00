import { type Intersection, Line3, type Object3D, Vector3 } from 'three'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import { kindFlags } from '../base/model/object_kinds.ts'
import type { SnapType } from '../base/view/snap_types.ts'
import type { App } from './app.ts'
import { resolveSnap, resolveSnapWithFallback } from './core/snap_choice.ts'
import { checkedValues } from './option_dialogs.ts'
import type { PickRay } from './pick_ray.ts'
import type { SnapCandidate, SnapResult, ToolPoint } from './records.ts'
import { createSight } from './sight.ts'
import { createSnapPoints, isCorner, isOnEdge, isOnlyStep } from './snap_points.ts'

/** Nobody taps one of two corners or edges that are no farther apart on the screen. */
const unseenPx = 2

/** A finger on a round or long edge means it, and not a corner farther away. */
const cornerByEdgePx = 12

/** So far from the finger, a gloved one, an edge is measured square to the last point; farther away another place is meant. */
const squareReachPx = 36

/** A point so close to an edge, as a share of its length, lies on it: then one measures along the edge. */
const onEdgeShare = 1e-5

/** Points that belong to the model and not to the place where the pointer was. */
const steadyTypes: ReadonlySet<SnapType> = new Set(['point-object', 'endpoint', 'vertex'])

/** Lets tools that take a point jump to a corner, an end, a curve or a face of the model. */
export function createSnapping(app: App, ray: PickRay) {
  const { ui, session, loading, selection, field } = app
  const { isInSight, standsBehind } = createSight(app, ray)
  const { snapPointsAt, snapHitsAt, meshHitAt, distanceFrom } = createSnapPoints(app, ray)
  const state = session.selection

  /** In a drawing all curves are equally far away: then the one nearest to the pointer is meant. */
  function curveHitAt(pointer: PointerRecord): Intersection | null {
    const hits = snapHitsAt(pointer)
    const [first] = hits
    if (!first) return null
    const band = Math.max(first.distance * 0.02, ray.workingDiagonal() * 1e-5, 1e-6)
    const curves = hits.filter(
      ({ object, distance }) =>
        kindFlags(object).isLine && distance <= first.distance + band && loading.isCurveObject(object),
    )
    const besidePointer = ({ distanceToRay = 0 }: Intersection) => distanceToRay
    return curves.sort((one, other) => besidePointer(one) - besidePointer(other))[0] ?? null
  }

  function evaluateSnap(pointer: PointerRecord, phase: 'preview' | 'commit' = 'preview'): SnapResult {
    const { enabled, types } = state.objectSnapSettings
    const resolve = phase === 'commit' ? resolveSnapWithFallback : resolveSnap
    const choose = (candidates: readonly SnapCandidate[], previous: SnapCandidate | null = null) =>
      resolve({
        pointer: selection.pointerLayerPoint(pointer),
        pointerType: pointer.pointerType,
        phase,
        candidates,
        previous,
      })
    let candidates = enabled ? snapPointsAt(pointer).filter(({ type }) => types.has(type)) : []
    let chosen = choose(candidates, previewToHold())
    // Whether a point can be seen costs a ray: only those are asked that would be taken.
    while (chosen.ok && !chosen.candidate.isOnCut) {
      const isSeen = isInSight(chosen.candidate, pointer)
      if (isSeen && !isOnlyStep(chosen.candidate)) break
      const refused = String(chosen.point)
      const isFar = (point: SnapCandidate) => isCorner(point) && distanceFrom(pointer)(point) > cornerByEdgePx
      candidates = candidates.filter(
        (point) => String(point.worldPoint) !== refused && !(isSeen && isFar(point)),
      )
      chosen = choose(candidates)
    }
    if (chosen.ok) {
      const front = sameInFront(chosen.candidate, candidates, pointer) ?? chosen.candidate
      const meant = squareToLast(front, pointer) ?? front
      if (meant !== chosen.candidate) chosen = choose([meant])
    }
    state.currentSnap = chosen
    return chosen
  }

  /** No finger comes down exactly opposite to the first point of a joint, which is as wide as it is square to its edges. */
  function squareToLast(point: SnapCandidate, pointer: PointerRecord): SnapCandidate | null {
    const tool = session.shell.runningTool
    const last = tool?.snapsSquare && tool.points?.at(-1)
    if (!last || !point.step || point.type !== 'curve-nearest') return null
    const edge = new Line3(...point.step)
    const from = new Vector3(...last)
    const share = edge.closestPointToPointParameter(from, false)
    const place = edge.at(share, new Vector3())
    const isAlongEdge = place.distanceTo(from) < edge.distance() * onEdgeShare
    const screenPoint = share >= 0 && share <= 1 && !isAlongEdge && selection.projectToLayerPixels(place)
    const square = screenPoint && { ...point, worldPoint: place.toArray(), screenPoint }
    return square && distanceFrom(pointer)(square) <= squareReachPx ? square : null
  }

  /** Of the two ends of a panel's thickness, a pixel apart on the screen, the one on the side of the eye is meant. */
  function sameInFront(
    point: SnapCandidate,
    candidates: readonly SnapCandidate[],
    pointer: PointerRecord,
  ): SnapCandidate | undefined {
    if (!isCorner(point) && !isOnEdge(point)) return
    const distanceTo = distanceFrom(pointer)
    return candidates.find(
      (other) =>
        other.type === point.type &&
        other.object === point.object &&
        distanceTo(other) <= distanceTo(point) + unseenPx &&
        standsBehind(point, other, pointer) &&
        isInSight(other, pointer),
    )
  }

  /**
   * The shown preview, at its present place on the screen. A point that was taken is not held, or the next one close to it
   * could not be tapped.
   */
  function previewToHold(): SnapCandidate | null {
    const shown = state.currentSnap
    if (!shown?.ok || shown.feedback || !steadyTypes.has(shown.type) || !isUsable(shown.candidate.object)) {
      return null
    }
    const screenPoint = selection.projectToLayerPixels(shown.point)
    return screenPoint && { ...shown.candidate, screenPoint }
  }

  const isUsable = (object: Object3D) =>
    loading.isVisibleInModel(object) && !loading.isEffectivelyLocked(object)

  function pickToolPoint(pointer: PointerRecord): ToolPoint | null {
    const snap = evaluateSnap(pointer, 'commit')
    if (snap.ok) return { point: new Vector3(...snap.point), snapped: true, snap }
    const plane = field.workplaneMarkupPlane(session.display.workplane)
    const picked = field.pickMarkupPlanePoint(pointer, plane)
    return picked.ok ? { point: new Vector3(...picked.point), snapped: false } : null
  }

  /** However many moves arrive, one frame shows one preview, for the last of them. */
  function onSnapPointerMove(pointer: PointerRecord) {
    const { clientX, clientY, pointerId, pointerType = 'touch' } = pointer
    const quadView = selection.quadViewOfEvent(pointer)
    state.pendingSnapPointer = { clientX, clientY, pointerId, pointerType, quadView }
    if (state.snapFrameRequest) return
    state.snapFrameRequest = requestAnimationFrame(() => {
      const waiting = state.pendingSnapPointer
      state.snapFrameRequest = 0
      state.pendingSnapPointer = null
      if (!waiting || !takesSnappedPoints()) return
      evaluateSnap(waiting, 'preview')
      field.redrawMarkupLayer()
    })
  }

  const takesSnappedPoints = () =>
    session.shell.runningTool?.previewsSnap || session.display.workplanePickMode === 'three-point'

  function dropSnapPreview() {
    state.currentSnap = null
    state.pendingSnapPointer = null
    cancelAnimationFrame(state.snapFrameRequest)
    state.snapFrameRequest = 0
  }

  function readObjectSnapOptions() {
    state.objectSnapSettings = {
      enabled: ui.objectSnapEnabled.checked,
      types: new Set(checkedValues(ui.objectSnapOptions) as SnapType[]),
    }
    state.currentSnap = null
  }

  return {
    evaluateSnap,
    pickToolPoint,
    onSnapPointerMove,
    dropSnapPreview,
    meshHitAt,
    curveHitAt,
    readObjectSnapOptions,
  }
}
