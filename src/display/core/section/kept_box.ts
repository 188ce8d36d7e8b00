import { Box3, type Line, type Mesh, type Object3D, type Plane, type Points, Vector3 } from 'three'
import { segmentPartInside } from '../../../base/geometry/segment_part.ts'
import { middlingUnitMm } from '../../../base/geometry/units.ts'
import { drawnRange, vertexAt, worldVertex } from '../../../base/model/drawn_geometry.ts'
import { kindFlags } from '../../../base/model/object_kinds.ts'
import { halfExtentAlong } from '../../../base/view/camera_math.ts'

/** Of the model's size: points that are closer to each other are one point. */
const samePlaceShare = 1e-7
/** In millimetres. Parts of a model may lie thousands of kilometres apart, and there are thin sheets in them. */
const farthestApart = 0.3

/** Stays the same while parts of a model are hidden or isolated: what was drawn on a cut must go on lying in it. */
export function samePlaceIn(model: Box3, millimetersPerUnit: number | null): number {
  const most = farthestApart / (millimetersPerUnit ?? middlingUnitMm)
  return Math.max(Math.min(samePlaceShare * model.getSize(new Vector3()).length(), most), samePlaceShare)
}

/** Rounding, and the cut that runs beside its plane, take what lies in the plane of a cut so many times as far away from it. */
const mostBeside = 4
const boxCenter = new Vector3()

export const liesIn = (plane: Plane, point: Vector3, samePlace: number) =>
  Math.abs(plane.distanceToPoint(point)) <= mostBeside * samePlace

/** Something flat that lies in a plane, as what is drawn on a cut does. Its box, where it has one, spares most a closer look. */
export function liesFlatIn(
  plane: Plane,
  object: Mesh | Line | Points,
  box: Box3 | undefined,
  samePlace: number,
): boolean {
  if (box && !box.isEmpty()) {
    const distance = Math.abs(plane.distanceToPoint(box.getCenter(boxCenter)))
    if (distance > halfExtentAlong(box, plane.normal) + mostBeside * samePlace) return false
  }
  object.updateWorldMatrix(true, false)
  const { geometry } = object
  const { start, end } = drawnRange(geometry)
  const place = new Vector3()
  for (let at = start; at < end; at++)
    if (!liesIn(plane, worldVertex(object, vertexAt(geometry, at), place), samePlace)) return false
  return end > start
}

/** How far a box reaches to the side of a plane that is kept. */
export const reachesTo = (box: Box3, plane: Plane) =>
  plane.distanceToPoint(box.getCenter(new Vector3())) + halfExtentAlong(box, plane.normal)

export const isBehind = (box: Box3, plane: Plane) => reachesTo(box, plane) < 0

/** What planes leave of an object, given its box. Only where they go through it, its points are looked at. */
export function keptBox(object: Object3D, box: Box3, planes: readonly Plane[]): Box3 {
  if (planes.some((plane) => isBehind(box, plane))) return new Box3()
  const isWhole = planes.every((plane) => 2 * halfExtentAlong(box, plane.normal) <= reachesTo(box, plane))
  return isWhole ? box : boxOfKeptLines(object as Mesh | Line | Points, planes)
}

function boxOfKeptLines(object: Mesh | Line | Points, planes: readonly Plane[]): Box3 {
  const { isMesh, isPoints } = kindFlags(object)
  /** Elements of the draw range that make a triangle, a line or a point, and from where the next one begins. */
  const size = isMesh ? 3 : isPoints ? 1 : 2
  const step = isMesh || 'isLineSegments' in object ? size : 1
  const { geometry } = object
  const { start, end } = drawnRange(geometry)
  const corners = Array.from({ length: size }, () => new Vector3())
  const crossing = new Vector3()
  const limits = planes.map((): [number, number] => [0, 0])
  const box = new Box3()
  for (let at = start; at + size <= end; at += step) {
    for (const [index, corner] of corners.entries())
      worldVertex(object, vertexAt(geometry, at + index), corner)
    for (const [index, from] of corners.entries()) {
      const to = corners[(index + 1) % size]!
      for (const [number, plane] of planes.entries()) {
        limits[number]![0] = plane.distanceToPoint(from)
        limits[number]![1] = plane.distanceToPoint(to)
      }
      const part = segmentPartInside(limits)
      if (part) for (const share of part) box.expandByPoint(crossing.lerpVectors(from, to, share))
    }
  }
  return box
}
