export interface ClipRange {
  near: number
  far: number
}

/** How much room the planes leave around the box. */
export interface ClipMargins {
  /** Shares of the depths at which the box begins and ends. */
  readonly near: number
  readonly far: number
  /** Box sizes that are seen behind what the camera looks at. */
  readonly behind: number
  readonly leastFar: number
}

const singleViewMargins: ClipMargins = { near: 0.45, far: 1.25, behind: 2, leastFar: 0 }
/** The quad views are fitted more rarely, so they leave more. */
export const quadViewMargins: ClipMargins = { near: 0.4, far: 1.35, behind: 3, leastFar: 100 }

/** Near and far planes around a box. `size` is its diagonal, `distance` the camera's from what it looks at. */
export function clipRange(
  depths: { nearest: number; farthest: number },
  size: number,
  distance: number,
  margins = singleViewMargins,
): ClipRange {
  const smallest = smallestNear(size)
  const boxIsAhead = depths.nearest > smallest
  const near = Math.max(
    // What the camera looks at may lie before the box.
    boxIsAhead
      ? margins.near * Math.min(depths.nearest, distance)
      : Math.min(0.001 * distance, 0.00001 * size),
    smallest,
  )
  const far = Math.max(margins.far * depths.farthest, distance + margins.behind * size, 20 * near)
  return { near, far: Math.max(far, margins.leastFar) }
}

/** Changes below one percent are not seen, and a new projection costs every frame's reuse. */
export function isClipRangeWorthApplying(current: ClipRange, next: ClipRange, size: number): boolean {
  const differs = (from: number, to: number) =>
    Math.abs(from - to) / Math.max(from, smallestNear(size)) > 0.01
  return differs(current.near, next.near) || differs(current.far, next.far)
}

function smallestNear(size: number): number {
  return Math.max(size * 1e-9, 1e-6)
}
