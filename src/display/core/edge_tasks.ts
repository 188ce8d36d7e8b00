import type { Object3D } from 'three'
import type { EdgeTaskSnapshot } from '../records.ts'

/** Tells deferred work whether it still belongs to the model on screen. */
export interface EdgeTaskTracker {
  snapshot(): EdgeTaskSnapshot
  /** Makes a model root the owner; another root than before starts a new generation. */
  bindOwner(root: Object3D | null | undefined): EdgeTaskSnapshot
  /** Outdates the running task. */
  cancel(): EdgeTaskSnapshot
  /** Starts a task for the owner; null for any other root. */
  begin(root: Object3D | null | undefined): EdgeTaskSnapshot | null
  isCurrent(snapshot: EdgeTaskSnapshot | null | undefined, root: Object3D | null | undefined): boolean
}

export function createEdgeTaskTracker(): EdgeTaskTracker {
  let owner: Object3D | null = null
  let ownerGeneration = 0
  let taskToken = 0
  const snapshot = (): EdgeTaskSnapshot => ({ owner, ownerGeneration, taskToken })
  return {
    snapshot,
    bindOwner(root) {
      const next = root ?? null
      if (next !== owner) {
        owner = next
        ownerGeneration += 1
        taskToken += 1
      }
      return snapshot()
    },
    cancel() {
      taskToken += 1
      return snapshot()
    },
    begin(root) {
      if (!root || root !== owner) return null
      taskToken += 1
      return snapshot()
    },
    isCurrent(candidate, root) {
      return (
        !!candidate &&
        candidate.owner === owner &&
        candidate.owner === (root ?? null) &&
        candidate.ownerGeneration === ownerGeneration &&
        candidate.taskToken === taskToken
      )
    },
  }
}
