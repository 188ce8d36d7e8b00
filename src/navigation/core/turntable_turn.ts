import { Vector3 } from 'three'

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
