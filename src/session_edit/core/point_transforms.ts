import { Matrix4, type Vector3 } from 'three'
import { basisFromAxes } from '../../base/geometry/plane_basis.ts'

/** Points closer together than this, in model units, are one. */
const shortestDistance = 1e-10

/** Of the size of a triangle: what a calculated move is off by is less. */
const calculatedShare = 1e-6

export function isSamePoint(one: Vector3, other: Vector3): boolean {
  return !(one.distanceTo(other) > shortestDistance)
}

/** A turn about the line through two points, counter-clockwise seen from the second one. */
export function turnAboutLine(start: Vector3, end: Vector3, degrees: number): Matrix4 {
  const axis = end.clone().sub(start).normalize()
  return new Matrix4()
    .makeTranslation(start)
    .multiply(new Matrix4().makeRotationAxis(axis, (degrees * Math.PI) / 180))
    .multiply(new Matrix4().makeTranslation(start.clone().negate()))
}

/**
 * Brings three reference points onto three targets without changing any size: the first onto the first, the second into
 * its direction, the third into the plane. None when either three lie on a line.
 */
export function moveByThreePoints(
  references: readonly Vector3[],
  targets: readonly Vector3[],
): Matrix4 | null {
  const from = frameOf(references)
  const to = frameOf(targets)
  return from && to ? to.multiply(from.invert()) : null
}

/** True when a move leaves a triangle where it is, but for what calculating adds. */
export function staysInPlace(triangle: readonly Vector3[], move: Matrix4): boolean {
  const [origin, second] = triangle as [Vector3, Vector3]
  const tolerance = calculatedShare * origin.distanceTo(second)
  return triangle.every((point) => point.clone().applyMatrix4(move).distanceTo(point) <= tolerance)
}

function frameOf(points: readonly Vector3[]): Matrix4 | null {
  const [origin, second, third] = points as [Vector3, Vector3, Vector3]
  const basis = basisFromAxes(second.clone().sub(origin), third.clone().sub(origin))
  return basis && new Matrix4().makeBasis(basis.x, basis.y, basis.z).setPosition(origin)
}
