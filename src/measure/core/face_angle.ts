import { type Intersection, type Mesh, Triangle, Vector3 } from 'three'
import type { Point3 } from '../../base/geometry/points.ts'
import { pointBetween } from '../../base/geometry/polyline.ts'
import { worldVertex } from '../../base/model/drawn_geometry.ts'
import type { MeshFaceSample } from '../records.ts'
import { type AngleFigure, arcBetween, leastAlignedAxis } from './three_point_angle.ts'

/** A place on a face and the direction of the face there. */
export interface FacePoint {
  readonly point: Point3
  readonly normal: Point3
}

/**
 * Between faces that turn less than about a quarter of a degree nobody sees a crease, and the stored coordinates of a flat wall alone
 * make one somewhere: flat and nearly flat both read as close to 0°.
 */
const parallelSine = 0.005
/** A common line farther away than this many times the distance of the two places says nothing to the eye. */
const farthestCrease = 2.5
/** Length of the lines that stand in for the sides of such an angle, as a share of the distance of the places. */
const standInShare = 0.35
const arcRadiusShare = 0.34

/** Point and normal of the hit triangle in the world; bent surfaces count as flat there. */
export function sampleMeshFace({ object, face, point }: Intersection): MeshFaceSample {
  if (!face) return { ok: false, reason: 'face_not_found' }
  const [a, b, c] = [face.a, face.b, face.c].map((corner) => worldVertex(object as Mesh, corner)) as [
    Vector3,
    Vector3,
    Vector3,
  ]
  const normal = new Triangle(a, b, c).getNormal(new Vector3())
  if (!(normal.lengthSq() > 0)) return { ok: false, reason: 'degenerate_triangle' }
  return { ok: true, worldPoint: point.toArray(), worldNormal: normal.toArray() }
}

/**
 * The angle between two faces as seen from the places on them: 0° to 180° where the faces meet nearby, else the acute angle
 * of their planes.
 */
export function measureFaceAngle([first, second]: readonly [FacePoint, FacePoint]): AngleFigure {
  const [one, other] = [new Vector3(...first.point), new Vector3(...second.point)]
  const oneNormal = new Vector3(...first.normal)
  const otherNormal = new Vector3(...second.normal)
  // Whether a face looks inwards or outwards says nothing about the angle.
  if (oneNormal.dot(otherNormal) < 0) otherNormal.negate()
  const crease = oneNormal.clone().cross(otherNormal)
  const middle = one.clone().lerp(other, 0.5)
  const distance = one.distanceTo(other)

  if (crease.length() > parallelSine) {
    const nearest = nearestOnCrease(middle, [one, oneNormal], [other, otherNormal])
    const isNear = nearest.distanceTo(middle) <= distance * farthestCrease
    const atCrease = isNear && angleAtCrease(one, other, nearest, crease.normalize())
    if (atCrease) return atCrease
  }
  return angleOfPlanes([one, oneNormal], [other, otherNormal], distance)
}

type Plane = readonly [point: Vector3, normal: Vector3]

/** The point of the line that two planes share which is nearest to a place. */
function nearestOnCrease(place: Vector3, [one, n1]: Plane, [other, n2]: Plane): Vector3 {
  const cosine = n1.dot(n2)
  const squaredSine = n1.clone().cross(n2).lengthSq()
  const toOne = n1.dot(one.clone().sub(place))
  const toOther = n2.dot(other.clone().sub(place))
  return place
    .clone()
    .addScaledVector(n1, (toOne - cosine * toOther) / squaredSine)
    .addScaledVector(n2, (toOther - cosine * toOne) / squaredSine)
}

/** The places are pushed along the crease until they stand across from each other; null when one lies on the crease. */
function angleAtCrease(one: Vector3, other: Vector3, onCrease: Vector3, crease: Vector3): AngleFigure | null {
  const along = (point: Vector3) => point.clone().sub(onCrease).dot(crease)
  const vertex = onCrease.clone().addScaledVector(crease, (along(one) + along(other)) / 2)
  const toOne = one.clone().sub(onCrease).projectOnPlane(crease)
  const toOther = other.clone().sub(onCrease).projectOnPlane(crease)
  const radius = Math.min(toOne.length(), toOther.length()) * arcRadiusShare
  if (!(radius > 1e-6 * one.distanceTo(other))) return null
  const arc = arcBetween(vertex, toOne, toOther, radius)
  const ends = [toOne, toOther].map((side) => side.clone().add(vertex).toArray())
  const betweenSides = pointBetween(
    pointBetween(vertex.toArray(), ends[0]!),
    pointBetween(vertex.toArray(), ends[1]!),
  )
  return {
    degrees: (toOne.angleTo(toOther) * 180) / Math.PI,
    paths: [...ends.map((end): Point3[] => [vertex.toArray(), end]), arc],
    labelAnchor: pointBetween(betweenSides, arc[Math.floor(arc.length / 2)]!),
  }
}

/** Without a crease to be seen there is no arc: a short line on each face shows which way it slopes. */
function angleOfPlanes([one, n1]: Plane, [other, n2]: Plane, distance: number): AngleFigure {
  const crease = n1.clone().cross(n2)
  const across = other.clone().sub(one).projectOnPlane(n1)
  if (!(crease.length() > parallelSine)) crease.crossVectors(n1, across)
  if (!(crease.length() > 0)) crease.crossVectors(n1, leastAlignedAxis(n1))
  crease.normalize()
  // Each line begins where its face was tapped and runs on in the direction from the second place to the first.
  if (crease.clone().cross(n1).dot(across) > 0) crease.negate()
  const lineFrom = (start: Vector3, normal: Vector3): Point3[] => {
    const slope = crease
      .clone()
      .cross(normal)
      .setLength(distance * standInShare)
    return [start.toArray(), start.clone().add(slope).toArray()]
  }
  const lines = [lineFrom(one, n1), lineFrom(other, n2)] as const
  return {
    degrees: (n1.angleTo(n2) * 180) / Math.PI,
    paths: [...lines],
    labelAnchor: pointBetween(
      pointBetween(lines[0][0]!, lines[0][1]!),
      pointBetween(lines[1][0]!, lines[1][1]!),
    ),
  }
}
