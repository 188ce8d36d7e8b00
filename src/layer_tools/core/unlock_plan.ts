import type { Object3D } from 'three'
import { isEdgeOverlay } from '../../base/model/object_data.ts'
import { isDescendantOf } from '../../base/model/object_kinds.ts'

export interface UnlockPlan {
  readonly ok: boolean
  readonly reason:
    | ''
    | 'invalid-hit'
    | 'target-is-model'
    | 'stale-target'
    | 'hit-outside-item'
    | 'layer-locked'
    | 'already-unlocked'
    | 'outside-lock-owner'
  /** The objects whose own lock is lifted. */
  readonly objects: readonly Object3D[]
  /** Some of them also lie on a locked layer. */
  readonly layerLocked: boolean
}

interface UnlockRequest {
  readonly model: Object3D
  readonly hitObject: Object3D
  /** What a tap on the hit would select. */
  readonly selectionItem: Pick<UnlockTargets, 'root' | 'roots' | 'members'> | null
  /** Locked by itself or by an ancestor. */
  isSourceLocked(object: Object3D): boolean
  /** On a locked layer. */
  isLayerLocked(object: Object3D): boolean
}

interface UnlockTargets {
  readonly root: Object3D
  readonly roots: readonly Object3D[]
  readonly members: readonly Object3D[]
}

/**
 * Decides whose lock a tap lifts. A lock that comes from outside of what was tapped is left alone: lifting it would
 * unlock more than the user pointed at.
 */
export function planUnlockByHit(request: UnlockRequest): UnlockPlan {
  const { model, selectionItem: item } = request
  const hit = resolveOverlaySource(request.hitObject)
  if (!hit || hit === model || !isDescendantOf(hit, model)) return refuse('invalid-hit')

  const named = item ? [item.root, ...item.roots, ...item.members] : [hit]
  const targets = new Set(named.map(resolveOverlaySource))
  for (const target of targets) {
    if (target === model) return refuse('target-is-model')
    if (!target || !isDescendantOf(target, model)) return refuse('stale-target')
  }
  const objects = [...targets] as Object3D[]
  if (!objects.some((target) => isDescendantOf(hit, target))) return refuse('hit-outside-item')

  const locked = new Set(objects.filter(request.isSourceLocked))
  const layerLocked = objects.some(request.isLayerLocked)
  if (locked.size === 0) return refuse(layerLocked ? 'layer-locked' : 'already-unlocked', layerLocked)
  for (const target of objects) {
    const owner = outermostTarget(target, targets, model)
    const outside = owner.parent
    if (locked.has(owner) && outside && outside !== model && request.isSourceLocked(outside)) {
      return refuse('outside-lock-owner', layerLocked)
    }
  }
  return { ok: true, reason: '', objects, layerLocked }
}

/** An edge overlay stands for the mesh that it outlines. */
export function resolveOverlaySource(object: Object3D): Object3D | null {
  return isEdgeOverlay(object) ? object.parent : object
}

function outermostTarget(target: Object3D, targets: ReadonlySet<Object3D | null>, model: Object3D): Object3D {
  let outermost = target
  for (let node = target.parent; node && node !== model; node = node.parent) {
    if (targets.has(node)) outermost = node
  }
  return outermost
}

function refuse(reason: UnlockPlan['reason'], layerLocked = false): UnlockPlan {
  return { ok: false, reason, objects: [], layerLocked }
}
