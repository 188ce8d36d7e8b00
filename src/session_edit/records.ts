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

export interface HistoryStepResult {
  /** An edit was undone or redone. */
  readonly ok: boolean
  /** "busy", "empty" or "exception"; empty when it was done. */
  readonly reason: string
  /** Of the edit that was done, or failed. */
  readonly label?: string
  readonly error?: Error
}

export interface EditHistory {
  /** Stores an edit that has been applied; false for an entry that cannot be undone, and while a step runs. */
  record(entry: HistoryEntry): boolean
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

/** A group that the user made for this session. */
export interface SessionGroup {
  readonly id: string
  readonly kind: 'temporary-group'
  readonly sessionOnly: true
  /** Outermost roots, in the order of the selection. */
  readonly roots: readonly Object3D[]
  /** The roots, then every other member. */
  readonly members: readonly Object3D[]
  readonly itemCount: number
}

/** Surfaces that are selected and moved as one. */
export interface SurfaceLogicalGroup {
  readonly id: string
  readonly roots: readonly Object3D[]
}

/** A grouping of the file: a block instance, a file group. */
export interface ImportedGrouping {
  readonly owner: object
  readonly kind?: string
  /** Identity of the grouping; the owner when absent. */
  readonly key?: unknown
  readonly roots?: readonly Object3D[] | null
  readonly members?: readonly Object3D[] | null
}

export interface GroupingOptions {
  /** The file's grouping that an object belongs to. */
  importedGroupingOf?: (object: Object3D) => ImportedGrouping | null
  /** The root of an object that belongs to no grouping. */
  leafRootOf?: (object: Object3D) => Object3D | null
  membersOf?: (object: Object3D) => readonly Object3D[]
  keyOf?: (object: Object3D) => unknown
  canTransform?: (object: Object3D) => boolean
  /** Upward walks end here; not tested itself. */
  stopAt?: Object3D | null
}

/** What a picked object stands for. */
export interface GroupingResolution {
  /** "temporary-group", "object", or the kind of the file's grouping. */
  readonly kind: string
  readonly key: unknown
  readonly roots: readonly Object3D[]
  readonly members: readonly Object3D[]
  readonly group?: SessionGroup
  readonly owner?: object
}

export interface ExplosionManager {
  /** The object that a part was taken from; null for what is no part. */
  wholeOf(part: Object3D): Object3D | null
  /** Puts every exploded object back. */
  restoreAll(): void
}

export interface SurfaceExplosionManager extends ExplosionManager {
  /** The group that the surface was joined into. */
  logicalGroupFrom(root: Object3D): SurfaceLogicalGroup | null
}

export type TransformTargets =
  | { readonly ok: true; readonly roots: readonly Object3D[]; readonly sectionPlane: boolean }
  | { readonly ok: false; readonly reason: string; readonly roots: readonly Object3D[] }
