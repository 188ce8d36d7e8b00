export type Point3 = readonly [number, number, number]

export interface ScreenPoint {
  readonly x: number
  readonly y: number
}

/** The point of an upright box on the screen that lies nearest to another one. */
export const nearestInBox = (
  {
    left,
    top,
    right,
    bottom,
  }: { readonly left: number; readonly top: number; readonly right: number; readonly bottom: number },
  { x, y }: ScreenPoint,
): ScreenPoint => ({ x: Math.min(right, Math.max(left, x)), y: Math.min(bottom, Math.max(top, y)) })
