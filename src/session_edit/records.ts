import type { Object3D } from 'three'

/**
 * Whether a step changed something that is there. "gone": nothing of what the edit changed is left, and nothing of it will
 * ever come back.
 */
export type StepOutcome = boolean | 'gone'

/** One undoable edit of the session. */
export interface HistoryEntry {
  readonly label: string
  readonly undo: () => StepOutcome
  readonly redo: () => StepOutcome
  /** For what may change between two steps, and has to come back as it was: it is read here, before `undo` or `redo` changes it. */
  readonly keepFor?: (wayBack: 'undo' | 'redo') => void
  /** Nothing of the model changes, as when the section plane moves. */
  readonly sparesModel?: boolean
}

export interface HistorySnapshot {
  /** There is an edit that changed the model. */
  readonly changesModel: boolean
  readonly canUndo: boolean
  readonly canRedo: boolean
  readonly undoCount: number
  readonly redoCount: number
  /** Empty without an entry. */
  readonly undoLabel: string
  readonly redoLabel: string
  /** A step is running. */
  readonly applying: boolean
}

/** "failed": it went wrong, and all is as before; "half-done": taking it back went wrong, too. */
export type StepFailure = 'failed' | 'half-done'

export interface HistoryStepResult {
  /** An edit was undone or redone. */
  readonly ok: boolean
  /** Empty when it was done. */
  readonly reason: '' | 'busy' | 'empty' | StepFailure
  /** Of the edit that was done, or failed. */
  readonly label?: string
}

/**
 * Why an edit was not done. "unchanged": there was nothing to change; "failed": it went wrong, which the user was told;
 * "not-recorded": it would have had no way back, so it was not begun.
 */
export type EditRefusal = 'unchanged' | 'failed' | 'not-recorded'

export interface EditHistory {
  /** Stores an edit that has been applied; false for an entry that cannot be undone, and while a step runs. */
  record(entry: HistoryEntry): boolean
  /** Does an edit and stores it. `first`: what is done now, where that is more than a redo does. */
  perform(entry: HistoryEntry, first?: () => StepOutcome): '' | EditRefusal | StepFailure
  undo(): HistoryStepResult
  redo(): HistoryStepResult
  /** False while a step runs. */
  clear(): boolean
  snapshot(): HistorySnapshot
}

/** Where objects were at one moment. */
export interface TransformSnapshot {
  readonly ok: boolean
  readonly reason: string | null
  readonly roots: readonly Object3D[]
  /** Of each root. */
  readonly parents: readonly (Object3D | null)[]
  /** The places of all roots in one array: a thousand small objects take longer to make than to move. */
  readonly places: Float64Array
}

export type TransformTargets =
  | { readonly ok: true; readonly roots: readonly Object3D[]; readonly sectionPlane: boolean }
  | { readonly ok: false; readonly reason: string; readonly roots: readonly Object3D[] }
