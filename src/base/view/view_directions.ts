import { Vector3 } from 'three'
import type { ViewKey } from './view_keys.ts'

/** The world's Z points up. */
export const worldUp: Readonly<Vector3> = Object.freeze(new Vector3(0, 0, 1))

export interface ViewDirection {
  /** Unit vector from the target to the camera. */
  readonly direction: Readonly<Vector3>
  readonly up: Readonly<Vector3>
}

export const viewDirections: Readonly<Record<ViewKey, ViewDirection>> = {
  top: { direction: new Vector3(0, 0, 1), up: new Vector3(0, 1, 0) },
  front: { direction: new Vector3(0, -1, 0), up: worldUp },
  right: { direction: new Vector3(1, 0, 0), up: worldUp },
  iso: { direction: new Vector3(1, -1, 0.8).normalize(), up: worldUp },
}
