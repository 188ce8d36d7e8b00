import type { Vector3 } from 'three'

/** In radians. An arc is drawn as a polyline, too: what bends less is one of its many points, and no corner. */
export const leastBend = (4 * Math.PI) / 180

export function bendAt(before: Vector3, corner: Vector3, after: Vector3): number {
  return corner.clone().sub(before).angleTo(after.clone().sub(corner))
}

const mostUneven = 1.5

/** In an arc one step is about as long as the next. Where they differ by more, a line runs into an arc, and does not turn itself. */
export const areStepsOfArc = (one: number, next: number) =>
  Math.max(one, next) <= mostUneven * Math.min(one, next)
