import type { Intersection, Line, Mesh, Object3D, Vector3 } from 'three'
import { bendAt, leastBend } from '../../base/geometry/bends.ts'
import { drawnRange, vertexAt, worldVertex } from '../../base/model/drawn_geometry.ts'
import { kindFlags } from '../../base/model/object_kinds.ts'
import { type SnapType, snapTypes } from '../../base/view/snap_types.ts'
import type { SnapCandidate } from '../records.ts'

/** The points of the model near a pointer that a drawing tool can snap to. */

/**
 * Of surfaces, and of curves: what comes after that many objects is not meant. A fine curve has hundreds of segments below a
 * finger: they share as many places as there would be with so many of each object, the nearest to its middle first.
 */
const mostAtOnce = 12
/** A curve on the surface below a finger is at most so many times as far away. */
const onSurface = 1.02

type Project = (point: Vector3) => { x: number; y: number } | null

/** `hits` come nearest to the eye first; `project` gives the pixels of a world point, null outside of the view. */
export function collectSnapCandidates(
  hits: readonly Intersection[],
  project: Project,
  most = mostAtOnce,
): SnapCandidate[] {
  const candidates: SnapCandidate[] = []
  for (const hit of hitsToLookAt(hits, most)) {
    for (const [type, point, step] of pointsOfHit(hit)) {
      const candidate = snapCandidate(type, point, hit, project)
      if (candidate) candidates.push(step ? { ...candidate, step } : candidate)
    }
  }
  return candidates
}

export function snapCandidate(
  type: SnapType,
  point: Vector3,
  { object, distance }: Pick<Intersection, 'object' | 'distance'>,
  project: Project,
): SnapCandidate | null {
  const screenPoint = project(point)
  const { label, marker } = snapTypes[type]
  const worldPoint = [point.x, point.y, point.z] as const
  return (
    screenPoint && {
      type,
      worldPoint,
      screenPoint,
      depth: distance,
      object,
      label,
      marker,
    }
  )
}

/** In a drawing dozens of curves lie around a finger, and none hides another: the nearest to its middle are meant. */
function hitsToLookAt(hits: readonly Intersection[], most: number): Intersection[] {
  const surfaces = hits.filter(({ face }) => face)
  const curves = hits.filter(({ face }) => !face)
  const farthestSeen = (surfaces[0]?.distance ?? Number.POSITIVE_INFINITY) * onSurface
  const isBehind = ({ distance }: Intersection) => Number(distance > farthestSeen)
  const besideRay = ({ distanceToRay = 0 }: Intersection) => distanceToRay
  curves.sort((one, other) => isBehind(one) - isBehind(other) || besideRay(one) - besideRay(other))
  return [...hitsOfFirstObjects(surfaces, mostAtOnce), ...hitsOfFirstObjects(curves, most)]
}

function hitsOfFirstObjects(hits: readonly Intersection[], most: number): Intersection[] {
  const byObject = new Map<Object3D, Intersection[]>()
  for (const hit of hits) {
    const known = byObject.get(hit.object)
    if (known) known.push(hit)
    else if (byObject.size < most) byObject.set(hit.object, [hit])
  }
  const share = Math.floor(most ** 2 / byObject.size)
  return [...byObject.values()].flatMap((own) => own.slice(0, share))
}

type PointOfHit = [type: SnapType, point: Vector3, step?: [Vector3, Vector3]]

function pointsOfHit(hit: Intersection): PointOfHit[] {
  const { isLine, isPoints, isMesh } = kindFlags(hit.object)
  if (isLine) return pointsOfLine(hit)
  if (isPoints) return [['point-object', worldVertex(hit.object as Mesh, hit.index ?? 0)]]
  // A label faces the camera: it has no place in the model that could be measured.
  if (!isMesh) return []
  const corners = hit.face ? [hit.face.a, hit.face.b, hit.face.c] : []
  return [
    ...corners.map((corner): PointOfHit => ['vertex', worldVertex(hit.object as Mesh, corner)]),
    ['surface-intersection', hit.point],
  ]
}

/** Pairs of vertices end everywhere; a polyline ends twice, wherever it was hit. */
function pointsOfLine(hit: Intersection): PointOfHit[] {
  const { geometry } = hit.object as Line
  const { start, end } = drawnRange(geometry)
  const from = hit.index ?? start
  const segment = [from, Math.min(from + 1, end - 1)] as const
  const isPairs = 'isLineSegments' in hit.object
  const ends = isPairs ? segment : [start, end - 1]
  const place = (at: number) => worldVertex(hit.object as Mesh, vertexAt(geometry, at))
  const isCorner = (at: number) =>
    at > start && at < end - 1 && bendAt(place(at - 1), place(at), place(at + 1)) > leastBend
  const corners = isPairs ? [] : segment.filter(isCorner)
  return [
    ...ends.map((at): PointOfHit => ['endpoint', place(at)]),
    ...corners.map((at): PointOfHit => ['vertex', place(at)]),
    ['curve-nearest', hit.point, [place(segment[0]), place(segment[1])]],
  ]
}
