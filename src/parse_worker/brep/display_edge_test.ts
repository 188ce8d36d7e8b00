import { using } from '../reading/core_adapter.ts'
import type { CoreBrepFace, CoreNurbsSurface, CoreSurfacePoints } from '../reading/core_types.ts'
import type { Direction } from './face_surface.ts'
import { listValues } from './nurbs_form.ts'

/** Homogeneous: x·w, y·w, z·w, w. */
type ControlPoint = [x: number, y: number, z: number, w: number]

const SMOOTHNESS = 1e-8
/** Model units: how far a face may stand off the sphere, cylinder, cone or torus it is taken for. */
const SHAPE_TOLERANCE = 1e-6

/**
 * True when the face is proved to have no crease inside: then its outline is all there is to draw. False also when
 * that can't be told.
 */
export function canUseBrepTrimDisplayEdges(face: CoreBrepFace, planar = false): boolean {
  if (planar) return true
  try {
    const smoothShape =
      face.isSphere(SHAPE_TOLERANCE) ||
      face.isCylinder(SHAPE_TOLERANCE) ||
      face.isCone(SHAPE_TOLERANCE) ||
      face.isTorus(SHAPE_TOLERANCE)
    return smoothShape || using(face.toNurbsSurface(), (surface) => surface !== null && isSmooth(surface))
  } catch {
    return false
  }
}

function isSmooth(surface: CoreNurbsSurface): boolean {
  return using(surface.points(), (points) =>
    ([0, 1] as const).every((direction) => {
      const knots = using(direction === 0 ? surface.knotsU() : surface.knotsV(), listValues)
      const domain = surface.domain(direction)
      return creaseRows(knots, domain, surface.degree(direction)).every(
        (row) => row !== null && smoothJoin(points, direction, row),
      )
    }),
  )
}

/**
 * The rows of control points at which the surface may have a crease: those of knots inside the domain that are repeated
 * as often as the degree says. Null for a knot repeated more often, where the surface may even be torn.
 */
function creaseRows(knots: number[], [start, end]: [number, number], degree: number): (number | null)[] {
  const rows: (number | null)[] = []
  for (let first = 0, next = 0; first < knots.length; first = next) {
    const knot = knots[first]!
    while (knots[next] === knot) next++
    const repeated = next - first
    if (knot > start && knot < end && repeated >= degree) rows.push(repeated > degree ? null : next - degree)
  }
  return rows
}

/**
 * Whether the surface runs smoothly over a row of control points: the steps to it and from it must keep one ratio, and one
 * change of weight, along the whole row. That also holds for arcs, which have repeated knots at their quarters.
 */
function smoothJoin(points: CoreSurfacePoints, direction: Direction, row: number): boolean {
  const [rows, columns] = direction === 0 ? [points.countU, points.countV] : [points.countV, points.countU]
  if (row < 1 || row + 1 >= rows) return false
  const pointAt = (along: number, across: number): ControlPoint =>
    direction === 0 ? points.get(along, across) : points.get(across, along)

  let origin: ControlPoint | undefined
  let ratio = 0
  let weightShift = 0
  for (let column = 0; column < columns; column++) {
    const triple = [row - 1, row, row + 1].map((along) => pointAt(along, column))
    if (!triple.every((point) => point[3] > 0 && point.every(Number.isFinite))) return false
    // Near the origin of the coordinates the sums below stay exact.
    origin ??= scale(triple[1]!, 1 / triple[1]![3])
    const [before, at, after] = triple.map((point) => moveFrom(point, origin!)) as [
      ControlPoint,
      ControlPoint,
      ControlPoint,
    ]
    const arriving = subtract(at, before)
    const leaving = subtract(after, at)
    const arrivingTangent = subtract(arriving, scale(at, arriving[3] / at[3]))
    const leavingTangent = subtract(leaving, scale(at, leaving[3] / at[3]))
    if (column === 0) {
      ratio = dot(arrivingTangent, leavingTangent) / dot(arrivingTangent, arrivingTangent)
      if (!(ratio > 0 && ratio < Number.POSITIVE_INFINITY)) return false
      weightShift = (leaving[3] - ratio * arriving[3]) / at[3]
    }
    const residual = subtract(subtract(leaving, scale(arriving, ratio)), scale(at, weightShift))
    const size = Math.max(length(arrivingTangent) * ratio, length(leavingTangent))
    const weight = Math.max(before[3], at[3], after[3])
    if (!(size > 0) || length(residual) > size * SMOOTHNESS || Math.abs(residual[3]) > weight * SMOOTHNESS)
      return false
  }
  return columns > 0
}

function subtract(a: ControlPoint, b: ControlPoint): ControlPoint {
  return [a[0] - b[0], a[1] - b[1], a[2] - b[2], a[3] - b[3]]
}

function scale([x, y, z, w]: ControlPoint, factor: number): ControlPoint {
  return [x * factor, y * factor, z * factor, w * factor]
}

/** Moves a point's place in space by −`origin`, whose weight is 1. */
function moveFrom([x, y, z, w]: ControlPoint, origin: ControlPoint): ControlPoint {
  return [x - origin[0] * w, y - origin[1] * w, z - origin[2] * w, w]
}

/** Dot product and length look at x, y and z only. */
function dot(a: ControlPoint, b: ControlPoint): number {
  return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]
}

function length(a: ControlPoint): number {
  return Math.sqrt(dot(a, a))
}
