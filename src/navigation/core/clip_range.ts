export interface ClipRange {
  near: number
  far: number
}

/** Near and far planes around a box. `size` is its diagonal, `distance` the camera's from what it looks at. */
export function clipRange(
  depths: { nearest: number; farthest: number },
  size: number,
  distance: number,
): ClipRange {
  const smallest = smallestNear(size)
  const boxIsAhead = depths.nearest > smallest
  const near = Math.max(
    boxIsAhead ? 0.45 * depths.nearest : Math.min(0.001 * distance, 0.00001 * size),
    smallest,
  )
  return { near, far: Math.max(1.25 * depths.farthest, distance + 2 * size, 20 * near) }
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
