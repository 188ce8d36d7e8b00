import { type Object3D, type Ray, Vector3 } from 'three'
import type { Point3 } from '../../base/geometry/points.ts'
import { runWhenIdle } from '../../base/interaction/idle_work.ts'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import { type SnapType, snapTypes } from '../../base/view/snap_types.ts'
import type { PickRay } from '../../navigation/pick_ray.ts'
import type { App, Module } from '../app.ts'
import { snapCandidate } from '../core/snap_candidates.ts'
import { resolveSnap, resolveSnapWithFallback, snapTolerancePx } from '../core/snap_choice.ts'
import { checkedValues } from '../option_dialogs.ts'
import type { NoToolPoint, SnapCandidate, SnapResult, ToolPoint, WorkplanePickMode } from '../records.ts'
import { createFreePlaces } from './free_places.ts'
import { createNearCurves } from './near_curves.ts'
import { createNearEdges } from './near_edges.ts'
import { createSight } from './sight.ts'
import { createSnapPoints, isCorner, isOnEdge, isOnlyStep, unseenPx } from './snap_points.ts'
import { createTapMeanings } from './tap_meanings.ts'

/** A finger on a round or long edge means it, and not a corner farther away. */
const cornerByEdgePx = 12

/** A way that rises less, as a sine, stays on the floor. */
const leastSlope = 0.003

/** Points that belong to the model and not to the place where the pointer was. */
const steadyTypes: ReadonlySet<SnapType> = new Set(['point-object', 'endpoint', 'vertex'])

/** Lets tools that take a point jump to a corner, an end, a curve or a face of the model. */
export function createSnapping(app: App, ray: PickRay) {
  const { ui, session, opened, views, notices } = app
  const sight = createSight(app, ray)
  const { isInSight, standsBehind } = sight
  const snapPoints = createSnapPoints(app, ray)
  const { snapPointsAt, solidPointsNear, meshHitAt, distanceFrom, cutFaceAt, cutEdgesNear } = snapPoints
  const { meaningOf, squareToLast } = createTapMeanings(app, sight, snapPoints)
  const { freePlaceAt } = createFreePlaces(app, ray, sight)
  const state = session.selection

  const evaluateSnap = (pointer: PointerRecord, phase: 'preview' | 'commit' = 'preview'): SnapResult =>
    views.whileViewsRest(() => snapAt(pointer, phase))

  function snapAt(pointer: PointerRecord, phase: 'preview' | 'commit'): SnapResult {
    const { enabled, types } = state.objectSnapSettings
    const resolve = phase === 'commit' ? resolveSnapWithFallback : resolveSnap
    const choose = (candidates: readonly SnapCandidate[], previous: SnapCandidate | null = null) =>
      resolve({
        pointer: views.pointerLayerPoint(pointer),
        pointerType: pointer.pointerType,
        phase,
        candidates,
        previous,
      })
    const isCommit = phase === 'commit'
    const context = views.interactionContextOf(pointer)
    if (context) ray.lookAround(pointer, context, snapTolerancePx(pointer.pointerType))
    const all = enabled ? snapPointsAt(pointer, isCommit).filter(({ type }) => types.has(type)) : []
    let candidates = [...all.filter(({ isRival }) => !isRival), ...startOfLine()]
    let chosen = choose(candidates, previewToHold())
    // Whether a point can be seen costs a ray: only those are asked that would be taken.
    while (chosen.ok && !chosen.candidate.isOnCut && !chosen.candidate.isStart) {
      const isSeen = isInSight(chosen.candidate, pointer)
      if (isSeen && !isOnlyStep(chosen.candidate)) break
      const refused = String(chosen.point)
      const isFar = (point: SnapCandidate) => isCorner(point) && distanceFrom(pointer)(point) > cornerByEdgePx
      candidates = candidates.filter(
        (point) => String(point.worldPoint) !== refused && !(isSeen && isFar(point)),
      )
      chosen = choose(candidates)
    }
    if (chosen.ok && !chosen.candidate.isStart) {
      const front = sameInFront(chosen.candidate, candidates, pointer) ?? chosen.candidate
      const { point, ...meaning } = isCommit
        ? meaningOf({ nearest: front, candidates: all }, pointer)
        : { point: squareToLast(front, pointer) }
      if (point !== chosen.candidate) chosen = choose([point])
      chosen = { ...chosen, ...meaning }
    }
    state.currentSnap = chosen
    return chosen
  }

  function startOfLine(): SnapCandidate[] {
    const start = session.shell.runningTool?.startToClose?.()
    if (!start) return []
    const model = { object: session.opened.currentModel!, distance: 0 }
    const candidate = snapCandidate('endpoint', start, model, views.projectToLayerPixels)
    return candidate ? [{ ...candidate, isStart: true }] : []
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
    const screenPoint = views.projectToLayerPixels(shown.point)
    return screenPoint && { ...shown.candidate, screenPoint }
  }

  const isUsable = (object: Object3D) =>
    opened.isVisibleInModel(object) && !opened.isEffectivelyLocked(object)

  function pickToolPoint(pointer: PointerRecord, line?: Ray): ToolPoint | NoToolPoint {
    const onLine = line && freePlaceAt(pointer, line)
    // Where one looks along the line, nobody sees how far up a corner lies.
    if (onLine && !onLine.point) return onLine
    const snap = evaluateSnap(pointer, 'commit')
    // A finger above a curve that is to grow upwards doesn't mean the wall behind it, nor a corner beside it on the same floor.
    const isMeant = snap.ok && (!line || (steadyTypes.has(snap.type) && hasHeight(snap.point, line)))
    return isMeant
      ? { point: new Vector3(...snap.point), snapped: true, snap }
      : (onLine ?? freePlaceAt(pointer))
  }

  function describeNoSnap(otherwise: string): string {
    const { enabled, types } = state.objectSnapSettings
    if (!enabled) return '物件锁点已关闭，请在“选物”的“物件锁点”中打开'
    if (types.size === Object.keys(snapTypes).length) return otherwise
    return '这里没有已启用的锁点，可在“选物”的“物件锁点”中启用更多种类'
  }

  /** However many moves arrive, one frame shows one preview, for the last of them. */
  function onSnapPointerMove(pointer: PointerRecord) {
    const { clientX, clientY, pointerId, pointerType = 'touch' } = pointer
    const quadView = views.quadViewOfEvent(pointer)
    state.pendingSnapPointer = { clientX, clientY, pointerId, pointerType, quadView }
    if (state.snapFrameRequest) return
    state.snapFrameRequest = requestAnimationFrame(() => {
      const waiting = state.pendingSnapPointer
      state.snapFrameRequest = 0
      state.pendingSnapPointer = null
      if (!waiting || !takesSnappedPoints()) return
      evaluateSnap(waiting, 'preview')
      notices.tell('marksChanged')
    })
  }

  const takesSnappedPoints = () =>
    session.shell.runningTool?.previewsSnap || session.selection.workplanePickMode === 'three-point'

  /** While the user reads what to tap. */
  const preparePicking = () => void runWhenIdle(ray.lookThroughModel())

  function dropSnapPreview() {
    state.currentSnap = null
    state.pendingSnapPointer = null
    cancelAnimationFrame(state.snapFrameRequest)
    state.snapFrameRequest = 0
  }

  function pickWorkplane(mode: WorkplanePickMode) {
    state.workplanePickMode = mode
    state.workplanePickPoints = []
    dropSnapPreview()
  }

  function keepWorkplanePoint(point: Point3) {
    state.workplanePickPoints = [...state.workplanePickPoints, point]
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
    describeNoSnap,
    freePlaceAt,
    onSnapPointerMove,
    preparePicking,
    lookThroughModel: ray.lookThroughModel,
    dropSnapPreview,
    pickWorkplane,
    keepWorkplanePoint,
    meshHitAt,
    solidPointsNear,
    isInSight,
    cutFaceAt,
    cutEdgesNear,
    ...createNearCurves(app, ray, sight),
    ...createNearEdges(app, sight, snapPoints),
    readObjectSnapOptions,
  } satisfies Module
}

function hasHeight(point: Point3, { origin, direction }: Ray): boolean {
  const way = new Vector3(...point).sub(origin)
  return Math.abs(way.dot(direction)) > leastSlope * way.length()
}
