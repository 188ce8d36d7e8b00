import type { Box3, Vector3 } from 'three'
export interface QuadViewState {
  /** Fitted to the open model. */
  initialized: boolean
  /** The last cell size, in pixels. */
  width: number
  height: number
}

/** The selected marks, as what is worked on. */
export interface MarkFocus {
  areSelected(): boolean
  bounds(): Box3 | null
  /** Seen along two directions of a picture: all that must be in it, labels too. */
  framingPoints(right: Vector3, upward: Vector3): Vector3[]
}
