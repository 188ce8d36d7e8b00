import type { Vector3 } from 'three'

/** In radians. An arc is drawn as a polyline, too: what bends less is one of its many points, and no corner. */
export const leastBend = (4 * Math.PI) / 180

export function bendAt(before: Vector3, corner: Vector3, after: Vector3): number {
  return corner.clone().sub(before).angleTo(after.clone().sub(corner))
}
