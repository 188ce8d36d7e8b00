import { Matrix4, ShapeUtils, Vector2, Vector3 } from 'three'
import { basisFromAxes } from '../../base/geometry/plane_basis.ts'
import { meetsItself } from '../../base/geometry/polyline.ts'
import { resamplePolyline, withoutRepeats } from './polyline_cuts.ts'

// Surfaces for a sketch on site, as triangles between the points of curves. Each builder gives null where nothing sound
// would come out: too few points, or a direction without a length.

export interface SurfaceShape {
  readonly vertices: readonly Vector3[]
  /** Three vertex numbers each. */
  readonly triangles: readonly number[]
}

type Polyline = readonly Vector3[]

/** A shorter vector has no direction. */
const shortestVector = 1e-10
/** A surface that is thinner, as a share of its length, is a line. */
const thinnest = 1e-6
/** Points along each of the curves that a surface is spanned between. */
const mostColumns = 96
const revolveCopies = 32
const mostRevolveRows = 72

/** Without the last point of a closed outline, which repeats the first. */
function openedOutline(points: Polyline): Vector3[] {
  const distinct = withoutRepeats(points)
  return meetsItself(distinct) ? distinct.slice(0, -1) : distinct
}

/** Shows its front to the eye. What is closed all round, as an extruded outline, has it outside. */
export function withFrontTowards(towardsEye: Vector3, shape: SurfaceShape): SurfaceShape {
  const { vertices, triangles } = shape
  const whole = new Vector3()
  let size = 0
  let outwards = 0
  for (let at = 0; at < triangles.length; at += 3) {
    const [a, b, c] = [0, 1, 2].map((corner) => vertices[triangles[at + corner]!]!.clone().sub(vertices[0]!))
    const normal = b!.clone().sub(a!).cross(c!.clone().sub(a!))
    whole.add(normal)
    size += normal.length()
    outwards += normal.dot(a!)
  }
  const isClosed = whole.length() <= thinnest * size
  const isFront = (isClosed ? outwards : whole.dot(towardsEye)) >= 0
  return isFront ? shape : { vertices, triangles: [...triangles].reverse() }
}

/** Three corners make a triangle, four two of them. Corners in one line make nothing that could be seen. */
export function cornerSurface(corners: Polyline): SurfaceShape | null {
  const vertices = corners.slice(0, 4)
  const [start, ...others] = vertices.map((corner) => corner.clone().sub(corners[0]!))
  if (!start || others.length < 2) return null
  const longest = Math.max(...others.map((side) => side.length()))
  const isLine = others.every((side) => side.clone().cross(others[1]!).length() <= thinnest * longest ** 2)
  if (isLine) return null
  return { vertices, triangles: vertices.length === 4 ? [0, 1, 2, 0, 2, 3] : [0, 1, 2] }
}

/** Triangles between the middle of the points and each pair of neighbours. */
export function fanSurface(points: Polyline): SurfaceShape | null {
  const outline = openedOutline(points)
  if (outline.length < 3) return null
  const middle = outline.reduce((sum, point) => sum.add(point), new Vector3()).divideScalar(outline.length)
  const triangles = outline.flatMap((_, index) => [0, index + 1, ((index + 1) % outline.length) + 1])
  return { vertices: [middle, ...outline], triangles }
}

/** The area inside an outline, also one with a bay: a fan from its middle would cover the bay as well. */
export function outlineSurface(points: Polyline): SurfaceShape | null {
  const fan = fanSurface(points)
  if (!fan) return null
  const [middle, ...outline] = fan.vertices as [Vector3, ...Vector3[]]
  const turns = outline.map((point, index) => {
    const next = outline[(index + 1) % outline.length]!
    return point.clone().sub(middle).cross(next.clone().sub(middle))
  })
  const normal = turns.reduce((sum, turn) => sum.add(turn), new Vector3())
  if (turns.every((turn) => turn.dot(normal) >= 0)) return fan

  const side = outline[1]!.clone().sub(outline[0]!)
  const basis = basisFromAxes(side, normal.cross(side))
  if (!basis) return null
  const flat = outline.map((point) => new Vector2(point.dot(basis.x), point.dot(basis.y)))
  return { vertices: outline, triangles: ShapeUtils.triangulateShape(flat, []).flat() }
}

/** Spans a surface from each curve to the next. */
export function loftSurface(curves: readonly Polyline[]): SurfaceShape | null {
  const longest = Math.max(2, ...curves.map((curve) => curve.length))
  const columns = Math.min(mostColumns, longest)
  const rows = curves.map((curve) => resamplePolyline(curve, columns)).filter((row) => row.length === columns)
  if (rows.length < 2) return null
  return { vertices: rows.flat(), triangles: gridTriangles(rows.length, columns) }
}

/** Between the points of the curve itself: its corners stay corners. */
export function extrudedSurface(curve: Polyline, vector: Vector3): SurfaceShape | null {
  const profile = withoutRepeats(curve)
  if (profile.length < 2 || vector.length() <= shortestVector) return null
  return { vertices: [...profile, ...moved(profile, vector)], triangles: gridTriangles(2, profile.length) }
}

/** Carries the profile along the path without turning it. */
export function sweptSurface(profile: Polyline, path: Polyline): SurfaceShape | null {
  const stations = resamplePolyline(path, Math.min(32, Math.max(3, path.length)))
  return loftSurface(stations.map((station) => moved(profile, station.clone().sub(stations[0]!))))
}

const moved = (curve: Polyline, vector: Vector3) => curve.map((point) => point.clone().add(vector))

/** A triangle from each step of the curve to one point. */
export function coneSurface(curve: Polyline, apex: Vector3): SurfaceShape | null {
  const outline = openedOutline(curve)
  if (outline.length < 2) return null
  const steps = meetsItself(curve) ? outline.length : outline.length - 1
  const triangles = Array.from({ length: steps }, (_, step) => [
    step,
    (step + 1) % outline.length,
    outline.length,
  ])
  return { vertices: [...outline, apex], triangles: triangles.flat() }
}

/** Turns a curve all the way round an axis. */
export function revolvedSurface(curve: Polyline, axisStart: Vector3, axisEnd: Vector3): SurfaceShape | null {
  const axis = axisEnd.clone().sub(axisStart)
  const profile = resamplePolyline(curve, Math.min(mostRevolveRows, Math.max(2, curve.length)))
  if (axis.length() <= shortestVector || profile.length === 0) return null
  axis.normalize()
  const copies = Array.from({ length: revolveCopies }, (_, copy) => {
    const turn = new Matrix4().makeRotationAxis(axis, (2 * Math.PI * copy) / revolveCopies)
    return profile.map((point) => point.clone().sub(axisStart).applyMatrix4(turn).add(axisStart))
  })
  const vertices = copies.flat()
  // The last band ends on the first copy.
  const triangles = gridTriangles(revolveCopies + 1, profile.length).map((index) => index % vertices.length)
  return { vertices, triangles }
}

function gridTriangles(rows: number, columns: number): number[] {
  const triangles: number[] = []
  for (let row = 0; row < rows - 1; row++) {
    for (let column = 0; column < columns - 1; column++) {
      const a = row * columns + column
      const d = a + columns
      triangles.push(a, a + 1, d + 1, a, d + 1, d)
    }
  }
  return triangles
}
