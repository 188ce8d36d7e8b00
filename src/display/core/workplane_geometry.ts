import { Vector3 } from 'three'
import { basisFromAxes, basisFromNormal, type PlaneBasis } from '../../base/geometry/plane_basis.ts'
import type { Point3 } from '../../base/geometry/points.ts'
import type { WorkplaneFailure, WorkplaneRecord } from '../records.ts'

/** The world's XY plane at the origin, as a new record. */
export function worldXYWorkplane(): WorkplaneRecord {
  return {
    ok: true,
    origin: [0, 0, 0],
    xAxis: [1, 0, 0],
    yAxis: [0, 1, 0],
    zAxis: [0, 0, 1],
    source: 'world-xy',
    rightHanded: true,
  }
}

/** Points closer than this share of the plane's extent count as one, and lines that narrow as parallel. */
const tolerance = 1e-8

/** The second point gives the direction of x, the third only the side on which y lies. */
export function workplaneFromThreePoints(
  origin: Point3,
  onX: Point3,
  beside: Point3,
): WorkplaneRecord | WorkplaneFailure {
  const start = new Vector3(...origin)
  const along = new Vector3(...onX).sub(start)
  const side = new Vector3(...beside).sub(start)
  const extent = Math.max(along.length(), side.length(), 1)
  if (!Number.isFinite(extent)) return { ok: false, reason: 'invalid_point' }
  if (Math.min(along.length(), side.length()) <= tolerance * extent) {
    return { ok: false, reason: 'coincident_points' }
  }
  const basis = basisFromAxes(along, side)
  if (!basis || along.clone().cross(side).length() <= tolerance * extent ** 2) {
    return { ok: false, reason: 'collinear_points' }
  }
  return { ...recordOf(origin, basis), source: 'three-point' }
}

/** True when a second point would leave x without a direction. */
export function isSamePlace(origin: Point3, point: Point3): boolean {
  const distance = new Vector3(...origin).distanceTo(new Vector3(...point))
  return distance <= tolerance * Math.max(distance, 1)
}

export function workplaneFromFace(point: Point3, normal: Point3): WorkplaneRecord | WorkplaneFailure {
  const basis = basisFromNormal(new Vector3(...normal))
  return basis
    ? { ...recordOf(point, basis), source: 'object' }
    : { ok: false, reason: 'missing_face_sample' }
}

function recordOf(origin: Point3, { x, y, z }: PlaneBasis): Omit<WorkplaneRecord, 'source'> {
  return {
    ok: true,
    origin,
    xAxis: x.toArray(),
    yAxis: y.toArray(),
    zAxis: z.toArray(),
    rightHanded: true,
  }
}
