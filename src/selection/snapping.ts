import { type Intersection, type Object3D, Vector3 } from 'three'
import type { App } from '../app.ts'
import { previewsNextPoint } from '../measure/core/tool_ids.ts'
import { kindFlags } from '../model_loading/core/object_kinds.ts'
import { toolOfMode } from '../shell/core/tool_mode_sets.ts'
import { collectSnapCandidates } from './core/snap_candidates.ts'
import { resolveSnap, resolveSnapWithFallback, snapTolerancePx } from './core/snap_choice.ts'
import { checkedValues } from './option_dialogs.ts'
import type { PickRay } from './pick_ray.ts'
import type { PointerRecord, SnapCandidate, SnapResult, SnapType, ToolPoint } from './records.ts'

/** Where corners are looked for around a pointer, as parts of the reach. */
const beside = [0, 60, 120, 180, 240, 300].map((degrees) => {
  const angle = (degrees * Math.PI) / 180
  return { x: 0.6 * Math.cos(angle), y: 0.6 * Math.sin(angle) }
})

/** A finger can't choose between corners that are closer together on the screen. */
const aimPx = 8

/** Points that belong to the model and not to the place where the pointer was. */
const steadyTypes: ReadonlySet<SnapType> = new Set(['point-object', 'endpoint', 'vertex'])

/** Lets tools that take a point jump to a corner, an end, a curve or a face of the model. */
export function createSnapping(
  { ui, session, loading, selection, field }: App,
  { modelHitsAt, workingDiagonal }: PickRay,
) {
  const state = session.selection

  function snapHitsAt(pointer: PointerRecord): Intersection[] {
    return modelHitsAt(pointer, snapTolerancePx(pointer.pointerType)).filter(
      ({ object }) => !kindFlags(object).isSprite && !loading.isEffectivelyLocked(object),
    )
  }

  function meshHitAt(pointer: PointerRecord): Intersection | null {
    const hits = modelHitsAt(pointer, 0, (object) => kindFlags(object).isMesh === true)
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

  const cornersOf = (hits: readonly Intersection[]) =>
    collectSnapCandidates(hits, selection.projectToLayerPixels).filter(({ type }) => type === 'vertex')

  /**
   * A finger on the joint between two panels means their corners, though neither panel lies below its middle. Of corners that
   * a finger can't tell apart it means that of the panel below it, or a joint would be added to the panel's width.
   */
  function cornersBeside(pointer: PointerRecord, below: readonly Intersection[]): SnapCandidate[] {
    const { clientX, clientY, pointerId, pointerType, quadView, target } = pointer
    const reach = snapTolerancePx(pointerType)
    const hits = beside.flatMap(({ x, y }) => {
      const place = { clientX: clientX + x * reach, clientY: clientY + y * reach }
      return meshHitAt({ ...place, pointerId, pointerType, quadView, target }) ?? []
    })
    const at = selection.pointerLayerPoint(pointer)
    const distanceTo = ({ screenPoint: { x, y } }: SnapCandidate) => Math.hypot(x - at.x, y - at.y)
    const ownCorners = cornersOf(below.filter(({ face }) => face).slice(0, 1))
    const nearestOwn = Math.min(...ownCorners.map(distanceTo))
    return cornersOf(hits).filter((corner) => distanceTo(corner) + aimPx < nearestOwn)
  }

  function evaluateSnap(pointer: PointerRecord, phase: 'preview' | 'commit' = 'preview'): SnapResult {
    const { enabled, types } = state.objectSnapSettings
    const hits = enabled ? snapHitsAt(pointer) : []
    const found = enabled
      ? [...collectSnapCandidates(hits, selection.projectToLayerPixels), ...cornersBeside(pointer, hits)]
      : []
    const candidates = found.filter(({ type }) => types.has(type))
    const resolve = phase === 'commit' ? resolveSnapWithFallback : resolveSnap
    state.currentSnap = resolve({
      pointer: selection.pointerLayerPoint(pointer),
      pointerType: pointer.pointerType,
      phase,
      candidates,
      previous: previewToHold(),
    })
    return state.currentSnap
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
    const requestedBy = session.shell.toolMode
    state.snapFrameRequest = requestAnimationFrame(() => {
      const waiting = state.pendingSnapPointer
      state.snapFrameRequest = 0
      state.pendingSnapPointer = null
      if (!waiting || session.shell.toolMode !== requestedBy || !takesSnappedPoints()) return
      evaluateSnap(waiting, 'preview')
      field.redrawMarkupLayer()
    })
  }

  function takesSnappedPoints(): boolean {
    const { measurementDraft } = session.measure
    const tool = toolOfMode(session.shell.toolMode)
    return (
      (measurementDraft !== null && previewsNextPoint(measurementDraft.kind)) ||
      (tool === 'markup' && session.field.markupAnchorMode === 'model') ||
      session.display.workplanePickMode === 'three-point' ||
      (tool === 'pointToPoint' && session.edit.pointTransformSession !== null) ||
      (tool === 'curveDrawing' && session.edit.curveDrawingSession !== null)
    )
  }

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
