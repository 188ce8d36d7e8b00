import { Matrix4, Quaternion, Vector3 } from 'three'
import type { Point3 } from './points.ts'

/** Three unit vectors at right angles, z = x × y. */
export interface PlaneBasis {
  readonly x: Vector3
  readonly y: Vector3
  readonly z: Vector3
}

/** A vector no longer than this has no direction. */
const shortestLength = 1e-10

/** Keeps the direction of x and squares y to it; null when the two have no common plane. */
export function basisFromAxes(xAxis: Readonly<Vector3>, yAxis: Readonly<Vector3>): PlaneBasis | null {
  const x = unit(xAxis)
  const y = x && unit(yAxis.clone().addScaledVector(x, -yAxis.dot(x)))
  return y && { x, y, z: x.clone().cross(y) }
}

/** A plane square to a normal, with x along the world's X axis as far as that is possible; null without a direction. */
export function basisFromNormal(normal: Readonly<Vector3>): PlaneBasis | null {
  const z = unit(normal)
  if (!z) return null
  const x = unit(new Vector3(1, 0, 0).projectOnPlane(z)) ?? new Vector3(0, 1, 0).projectOnPlane(z).normalize()
  return { x, y: z.clone().cross(x), z }
}

/** Turns the world's axes into these three unit vectors. */
export function rotationToAxes(xAxis: Point3, yAxis: Point3, zAxis: Point3): Quaternion {
  const basis = new Matrix4().makeBasis(new Vector3(...xAxis), new Vector3(...yAxis), new Vector3(...zAxis))
  return new Quaternion().setFromRotationMatrix(basis)
}

function unit(vector: Readonly<Vector3>): Vector3 | null {
  const length = vector.length()
  return length > shortestLength && Number.isFinite(length) ? vector.clone().divideScalar(length) : null
}
