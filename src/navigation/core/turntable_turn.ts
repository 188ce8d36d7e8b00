import { Box3, Vector3 } from 'three'

export type TurnDirection = 'clockwise' | 'counterclockwise'

const defaultSpeed = 25
/** Seconds. After a stall the view goes on where it was, instead of jumping. */
const longestStep = 0.1

/** Degrees per second, 1 to 60. */
export function clampAutoOrbitSpeed(speed: number): number {
  return Number.isFinite(speed) ? Math.min(60, Math.max(1, speed)) : defaultSpeed
}

/** Where a point comes to that turns about an axis through the target, as seen from the tip of the axis. */
export function rotateAboutAxis(
  position: Readonly<Vector3>,
  target: Readonly<Vector3>,
  axis: Readonly<Vector3>,
  seconds: number,
  speed: number,
  direction: TurnDirection,
): Vector3 {
  const time = Math.min(longestStep, Math.max(0, seconds))
  const degrees = clampAutoOrbitSpeed(speed) * time * (direction === 'clockwise' ? -1 : 1)
  return new Vector3()
    .copy(position)
    .sub(target)
    .applyAxisAngle(axis as Vector3, (degrees * Math.PI) / 180)
    .add(target)
}

/**
 * What has to be framed so that a box stays in the picture while it turns about its middle: from the given side it looks as wide
 * as the widest that the turning box will be.
 */
export function boxToTurn(box: Box3, axis: Readonly<Vector3>, side: Readonly<Vector3>): Box3 {
  const half = box.getSize(new Vector3()).multiplyScalar(0.5)
  const radius = Math.hypot(...half.toArray().map((length, index) => length * (1 - axis.getComponent(index))))
  const across = new Vector3().copy(side).projectOnPlane(axis).normalize()
  const looksWider = Math.abs(across.x) + Math.abs(across.y) + Math.abs(across.z) || 1
  const turned = half
    .toArray()
    .map((length, index) => (axis.getComponent(index) ? length : radius / looksWider))
  const middle = box.getCenter(new Vector3())
  return new Box3().setFromCenterAndSize(middle, new Vector3(...turned).multiplyScalar(2))
}
