import { Vector3 } from 'three'
import type { Point3 } from '../../base/geometry/points.ts'

/** An angle with what is drawn of it: two lines and an arc between them. */
export interface AngleFigure {
  readonly degrees: number
  readonly paths: Point3[][]
  /** The middle of the arc. */
  readonly labelAnchor: Point3
}

/** Of the shorter leg. */
const arcRadiusShare = 0.32

/** The angle at the corner between two points; null when one of them lies on the corner. */
export function measureThreePointAngle([first, corner, second]: readonly Point3[]): AngleFigure | null {
  const vertex = new Vector3(...corner!)
  const one = new Vector3(...first!).sub(vertex)
  const other = new Vector3(...second!).sub(vertex)
  const radius = Math.min(one.length(), other.length()) * arcRadiusShare
  if (!(radius > 0)) return null
  const arc = arcBetween(vertex, one, other, radius)
  return {
    degrees: (one.angleTo(other) * 180) / Math.PI,
    paths: [[corner!, first!], [corner!, second!], arc],
    labelAnchor: arc[Math.floor(arc.length / 2)]!,
  }
}

/** From one direction to the other the short way round; half a turn goes through any plane of the two. */
export function arcBetween(center: Vector3, from: Vector3, to: Vector3, radius: number): Point3[] {
  const start = from.clone().normalize()
  const axis = start.clone().cross(to)
  if (!(axis.length() > 1e-12 * to.length())) axis.crossVectors(start, leastAlignedAxis(start))
  axis.normalize()
  const angle = from.angleTo(to)
  const segments = Math.max(5, Math.ceil(angle / (Math.PI / 24)))
  return Array.from({ length: segments + 1 }, (_, step) =>
    start
      .clone()
      .applyAxisAngle(axis, (angle * step) / segments)
      .multiplyScalar(radius)
      .add(center)
      .toArray(),
  )
}

export function leastAlignedAxis({ x, y, z }: Vector3): Vector3 {
  const [alongX, alongY, alongZ] = [Math.abs(x), Math.abs(y), Math.abs(z)]
  if (alongX <= alongY && alongX <= alongZ) return new Vector3(1, 0, 0)
  return alongY <= alongZ ? new Vector3(0, 1, 0) : new Vector3(0, 0, 1)
}
