import { Vector3 } from 'three'
import type { PlaneFrame } from '../markup/markup_record.ts'
import { worldUp } from './view_directions.ts'

/** Of a plane that leans less than this from the view, as a sine, one sees a line, and a finger covers far too much. */
export const leastLean = 0.1

/** So steeply, as a sine, one looks at the ground rather than at walls. */
const steep = 0.75

export function isSeenEdgeOn(normal: Readonly<Vector3>, viewDirection: Readonly<Vector3>): boolean {
  return Math.abs(normal.dot(viewDirection)) <= leastLean
}

/** The normal, towards the eye, of the upright plane that one looks at; of a level one where one looks down or up. */
export function facingNormal(viewDirection: Readonly<Vector3>): Vector3 {
  const down = viewDirection.dot(worldUp)
  return Math.abs(down) > steep
    ? worldUp.clone().multiplyScalar(-Math.sign(down))
    : viewDirection.clone().projectOnPlane(worldUp).normalize().negate()
}

/** The same plane with its front to the eye: what is written on it would be mirrored from behind. */
export function turnedToEye<Plane extends PlaneFrame>(plane: Plane, towardsEye: Readonly<Vector3>): Plane {
  const [x, y, z] = [plane.xAxis, plane.yAxis, plane.zAxis].map((axis) => new Vector3(...axis)) as [
    Vector3,
    Vector3,
    Vector3,
  ]
  if (z.dot(towardsEye) >= 0) return plane
  const hangs = y.dot(worldUp) < -leastLean
  const mirrored = hangs ? { yAxis: y.negate().toArray() } : { xAxis: x.negate().toArray() }
  return { ...plane, ...mirrored, zAxis: z.negate().toArray() }
}
