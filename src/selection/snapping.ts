import { type Intersection, type Mesh, type Object3D, Vector3 } from 'three'
import { edgesOf } from '../display/core/known_edges.ts'
import { kindFlags } from '../model_loading/core/object_kinds.ts'
import type { App } from './app.ts'
import { edgePointsNear } from './core/edge_points.ts'
import { collectSnapCandidates, snapCandidate } from './core/snap_candidates.ts'
import { resolveSnap, resolveSnapWithFallback, snapTolerancePx } from './core/snap_choice.ts'
import { checkedValues } from './option_dialogs.ts'
import type { PickRay } from './pick_ray.ts'
import type { PointerRecord, SnapCandidate, SnapResult, SnapType, ToolPoint } from './records.ts'
import { createSight } from './sight.ts'

/** Where corners are looked for around a pointer, as parts of the reach. */
const beside = [0, 60, 120, 180, 240, 300].map((degrees) => {
  const angle = (degrees * Math.PI) / 180
  return { x: 0.6 * Math.cos(angle), y: 0.6 * Math.sin(angle) }
})

/** A finger can't choose between corners that are closer together on the screen. */
const aimPx = 8

/** So near to an edge a finger means the edge, not the face beside it. */
const edgeReachPx = 20

/** Nobody taps one of two corners or edges that are no farther apart on the screen. */
const unseenPx = 2

/** Points that belong to the model and not to the place where the pointer was. */
const steadyTypes: ReadonlySet<SnapType> = new Set(['point-object', 'endpoint', 'vertex'])

/** Of a surface; curves have vertices, too. */
const isCorner = ({ type, hit }: SnapCandidate) => type === 'vertex' && Boolean(hit.face)
const isOnEdge = ({ type, hit }: SnapCandidate) => type === 'curve-nearest' && Boolean(hit.face)

/** Lets tools that take a point jump to a corner, an end, a curve or a face of the model. */
export function createSnapping(app: App, ray: PickRay) {
  const { ui, session, loading, selection, field } = app
  const { aimRay, modelHitsAt, workingDiagonal } = ray
  const { isInSight, standsBehind } = createSight(app, ray)
  const state = session.selection

  /** Nobody measures from the frame of a text or from an arrowhead. */
  const isMeasured = (object: Object3D) => !kindFlags(object).isSprite && !loading.isAnnotationObject(object)

  function snapHitsAt(pointer: PointerRecord): Intersection[] {
    return modelHitsAt(pointer, snapTolerancePx(pointer.pointerType)).filter(
      ({ object }) => isMeasured(object) && !loading.isEffectivelyLocked(object),
    )
  }

  function meshHitAt(pointer: PointerRecord): Intersection | null {
    const hits = modelHitsAt(pointer, 0, (object) => kindFlags(object).isMesh === true && isMeasured(object))
    return hits.find(({ object, face }) => face && !loading.isEffectivelyLocked(object)) ?? null
  }

  /** In a drawing all curves are equally far away: then the one nearest to the pointer is meant. */
  function curveHitAt(pointer: PointerRecord): Intersection | null {
    const hits = snapHitsAt(pointer)
    const [first] = hits
    if (!first) return null
    const band = Math.max(first.distance * 0.02, workingDiagonal() * 1e-5, 1e-6)
    const curves = hits.filter(
      ({ object, distance }) =>
        kindFlags(object).isLine && distance <= first.distance + band && loading.isCurveObject(object),
    )
    const besidePointer = ({ distanceToRay = 0 }: Intersection) => distanceToRay
    return curves.sort((one, other) => besidePointer(one) - besidePointer(other))[0] ?? null
  }

  function meshHitsBeside({ clientX, clientY, ...pointer }: PointerRecord): Intersection[] {
    const reach = snapTolerancePx(pointer.pointerType)
    return beside.flatMap(
      ({ x, y }) =>
        meshHitAt({ ...pointer, clientX: clientX + x * reach, clientY: clientY + y * reach }) ?? [],
    )
  }

  /**
   * A finger on the joint between two panels means their corners and edges, though neither panel lies below its middle. Of those
   * that a finger can't tell apart it means that of the panel below it, or a joint would be added to the panel's width.
   */
  function snapCandidatesAt(pointer: PointerRecord): SnapCandidate[] {
    const collect = (hits: readonly Intersection[]) =>
      collectSnapCandidates(hits, selection.projectToLayerPixels)
    const below = snapHitsAt(pointer)
    const besides = meshHitsBeside(pointer)
    const found = [...collect(below), ...collect(besides).filter(isCorner)]

    const distanceTo = distanceFrom(pointer)
    const panel = below.find(({ face }) => face)
    const reach = snapTolerancePx(pointer.pointerType)
    const ownCorners = collect(panel ? [panel] : []).filter(
      (corner) => isCorner(corner) && distanceTo(corner) <= reach && isInSight(corner, pointer),
    )
    const nearestOwn = Math.min(...ownCorners.map(distanceTo))
    const ownEdges = panel ? edgePointsAt([panel], pointer) : []
    const edges = ownEdges.length > 0 ? ownEdges : edgePointsAt(besides, pointer)
    return [...found, ...edges].filter(
      (point) => !isCorner(point) || point.object === panel?.object || distanceTo(point) + aimPx < nearestOwn,
    )
  }

  function edgePointsAt(panels: readonly Intersection[], pointer: PointerRecord): SnapCandidate[] {
    const context = selection.interactionContextOf(pointer)
    if (!context) return []
    const aim = aimRay(pointer, context).ray
    const isParallel = 'isOrthographicCamera' in context.camera
    const distanceTo = distanceFrom(pointer)
    const hits = new Map(panels.map((hit) => [hit.object as Mesh, hit]))
    return [...hits]
      .flatMap(([mesh, hit]) =>
        edgePointsNear(mesh, edgesOf(mesh), aim, isParallel).map((point) =>
          snapCandidate('curve-nearest', point, hit, selection.projectToLayerPixels),
        ),
      )
      .filter((point) => point !== null && distanceTo(point) <= edgeReachPx) as SnapCandidate[]
  }

  function distanceFrom(pointer: PointerRecord) {
    const at = selection.pointerLayerPoint(pointer)
    return ({ screenPoint: { x, y } }: SnapCandidate) => Math.hypot(x - at.x, y - at.y)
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
    let candidates = enabled ? snapCandidatesAt(pointer).filter(({ type }) => types.has(type)) : []
    let chosen = choose(candidates, previewToHold())
    // Whether a point can be seen costs a ray: only those are asked that would be taken.
    while (chosen.ok && !isInSight(chosen.candidate, pointer)) {
      const hidden = String(chosen.point)
      candidates = candidates.filter(({ worldPoint }) => String(worldPoint) !== hidden)
      chosen = choose(candidates)
    }
    const front = chosen.ok && sameInFront(chosen.candidate, candidates, pointer)
    state.currentSnap = front ? choose([front]) : chosen
    return state.currentSnap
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
