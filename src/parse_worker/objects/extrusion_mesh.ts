import { fillPolygon } from '../../base/geometry/polygon_filling.ts'
import type { GeometryPayload, PointTuple } from '../../base/model/decoded_objects.ts'
import { chordDeviation } from '../brep/flatness.ts'
import { listValues } from '../brep/nurbs_form.ts'
import { coreClassName, using } from '../reading/core_adapter.ts'
import type {
  CoreCurve,
  CoreExtrusion,
  CoreNurbsCurve,
  CorePolyCurve,
  CorePolylineCurve,
} from '../reading/core_types.ts'
import { cornersOf, cornersOfPolyline } from './curve_sampling.ts'

/**
 * The mesh of an extrusion that was saved without one: a wall along every smooth piece of its profile, and the caps. By way
 * of a polysurface a panel takes thirty times as long, and a façade has tens of thousands.
 *
 * Null for what only the polysurface gets right: slanted ends and damaged profiles.
 */
export function extrusionMesh(extrusion: CoreExtrusion, tolerance: number): GeometryPayload | null {
  if (extrusion.isMiteredAtStart || extrusion.isMiteredAtEnd) return null
  const { pathStart, pathEnd, isCappedAtBottom, isCappedAtTop } = extrusion
  const path = pathEnd.map((end, axis) => end - pathStart[axis]!) as PointTuple
  // The path may run far away from the profile.
  const origin = using(extrusion.profile3d(0, 0)!, (outline) => outline.pointAtStart)
  const mesh = new ExtrusionMesh(path)
  const loops = Array.from({ length: extrusion.profileCount }, (_, profile) =>
    using(extrusion.profile3d(profile, 0)!, (curve) => smoothPieces(curve, origin, tolerance)),
  )
  for (const [loop, pieces] of loops.entries()) {
    const isCounterClockwise = dot(areaVector(pieces.flatMap(({ points }) => points)), path) > 0
    // The others bound holes: their walls look inwards.
    const isOutline = loop === 0
    for (const piece of pieces) mesh.addWall(piece, isCounterClockwise === isOutline)
  }
  const areCapsMissing =
    (isCappedAtBottom || isCappedAtTop) && !mesh.addCaps(loops, isCappedAtBottom, isCappedAtTop)
  return areCapsMissing ? null : mesh.geometry(origin)
}

/** Relative to the start of the outline, so that 32-bit floats hold them exactly enough. */
type Point = Float64Array

/** A smooth piece of the profile: its points, and which way it runs through each. At its ends there may be corners. */
interface SmoothPiece {
  points: readonly Point[]
  directions: readonly PointTuple[]
}

function smoothPieces(curve: CoreCurve, origin: PointTuple, tolerance: number): SmoothPiece[] {
  const relative = (point: PointTuple): Point =>
    Float64Array.of(point[0] - origin[0], point[1] - origin[1], point[2] - origin[2])
  const sides = (points: PointTuple[]) =>
    points.slice(1).map((to, index): SmoothPiece => {
      const from = points[index]!
      const direction = difference(to, from)
      return { points: [relative(from), relative(to)], directions: [direction, direction] }
    })
  switch (coreClassName(curve)) {
    case 'LineCurve':
      return sides([curve.pointAtStart, curve.pointAtEnd])
    case 'PolylineCurve': {
      const polyline = curve as CorePolylineCurve
      return sides(Array.from({ length: polyline.pointCount }, (_, index) => polyline.point(index)))
    }
    case 'PolyCurve': {
      const { segmentCount } = curve as CorePolyCurve
      return Array.from({ length: segmentCount }, (_, index) =>
        using((curve as CorePolyCurve).segmentCurve(index), (segment) =>
          smoothPieces(segment, origin, tolerance),
        ),
      ).flat()
    }
    default: {
      const isNurbs = coreClassName(curve) === 'NurbsCurve'
      if (isNurbs && curve.degree === 1) return sides(cornersOfPolyline(curve))
      const spans = isNurbs ? spanEnds(curve as CoreNurbsCurve) : curve.domain
      const ends = [spans[0]!, ...(isNurbs ? cornersOf(curve as CoreNurbsCurve) : []), spans.at(-1)!]
      const pointAt = (parameter: number) => relative(curve.pointAt(parameter))
      return ends.slice(1).map((end, index) => {
        const within = spans.filter((parameter) => parameter >= ends[index]! && parameter <= end)
        const samples = bentPiece(pointAt, within, curve.degree, tolerance)
        return {
          points: samples.map(({ point }) => point),
          directions: samples.map((_, at) => directionAt(curve, samples, at)),
        }
      })
    }
  }
}

/** Parameters between which a free curve is one polynomial. */
function spanEnds(curve: CoreNurbsCurve): number[] {
  const [start, end] = curve.domain
  const knots = using(curve.knots(), listValues)
  return [start, ...new Set(knots.filter((knot) => knot > start && knot < end)), end]
}

interface Sample {
  parameter: number
  point: Point
}

function directionAt(curve: CoreCurve, samples: readonly Sample[], at: number): PointTuple {
  const tangent = curve.tangentAt(samples[at]!.parameter)
  if (dot(tangent, tangent) > 0) return tangent
  // Control points lie on each other there.
  const before = samples[Math.max(0, at - 1)]!.point
  const after = samples[Math.min(samples.length - 1, at + 1)]!.point
  return difference(after, before)
}

const MAXIMUM_DEPTH = 8

/** As few points as the tolerance allows, however many spans the curve has. */
function bentPiece(
  pointAt: (parameter: number) => Point,
  spans: readonly number[],
  degree: number,
  tolerance: number,
): Sample[] {
  const sampleAt = (parameter: number): Sample => ({ parameter, point: pointAt(parameter) })
  const first = sampleAt(spans[0]!)
  const samples = [first]
  /** Goes on to `to`. `between` are known points on the way, so many that no bend is overlooked. */
  const goOn = (from: Sample, to: Sample, between: readonly Sample[], depth: number) => {
    const known = between.length > 0 ? between : [sampleAt((from.parameter + to.parameter) / 2)]
    const isAside = ({ point }: Sample) => chordDeviation(tolerance, point, from.point, to.point) > 1
    if (depth === MAXIMUM_DEPTH || !known.some(isAside)) {
      samples.push(to)
      return
    }
    const middle = known.length >> 1
    const next = between.length > 0 ? depth : depth + 1
    goOn(from, known[middle]!, known.slice(0, middle), next)
    goOn(known[middle]!, to, known.slice(middle + 1), next)
  }
  // A polynomial of this degree may meet its chord in as many places.
  const steps = 2 * degree
  const known = spans.slice(1).flatMap((end, span) => {
    const start = spans[span]!
    return Array.from({ length: steps }, (_, step) =>
      sampleAt(step === steps - 1 ? end : start + ((end - start) * (step + 1)) / steps),
    )
  })
  goOn(first, known.pop()!, known, 0)
  return samples
}

class ExtrusionMesh {
  private readonly positions: number[] = []
  private readonly normals: number[] = []
  private readonly uvs: number[] = []
  private readonly triangles: number[] = []

  constructor(private readonly path: PointTuple) {}

  addWall({ points, directions }: SmoothPiece, looksRight: boolean) {
    const { path, triangles } = this
    const first = this.positions.length / 3
    const sides = points.length - 1
    for (const [index, point] of points.entries()) {
      const along = directions[index]!
      const normal = unit(looksRight ? cross(along, path) : cross(path, along))
      this.addVertex(point, 0, normal, index / sides, 0)
      this.addVertex(point, 1, normal, index / sides, 1)
    }
    for (let low = first; low < first + 2 * sides; low += 2) {
      const [from, fromTop, to, toTop] = [low, low + 1, low + 2, low + 3]
      if (looksRight) triangles.push(from, to, toTop, from, toTop, fromTop)
      else triangles.push(from, toTop, to, from, fromTop, toTop)
    }
  }

  /** False when the profile can't be filled. */
  addCaps(loops: readonly SmoothPiece[][], bottom: boolean, top: boolean): boolean {
    const outlines = loops.map((pieces) => pieces.flatMap(({ points }) => points.slice(1)))
    const corners = outlines.flat()
    let length = 0
    const holes = outlines.slice(0, -1).map((outline) => (length += outline.length))
    const { path } = this
    const sizes = path.map(Math.abs)
    // Seen along the world axis that the path follows best.
    const dropped = sizes.indexOf(Math.max(...sizes))
    const flat = corners.flatMap((corner) => [corner[(dropped + 1) % 3]!, corner[(dropped + 2) % 3]!])
    const filling = fillPolygon(flat, holes)
    if (filling.length === 0) return false

    const upwards = path[dropped]! > 0
    const direction = unit(path)
    const texture = textureCoordinates(flat)
    for (const end of [bottom && 0, top && 1]) {
      if (end === false) continue
      const normal = direction.map((value) => (end ? value : -value)) as PointTuple
      const first = this.positions.length / 3
      for (const [index, corner] of corners.entries()) {
        this.addVertex(corner, end, normal, texture[index * 2]!, texture[index * 2 + 1]!)
      }
      const turned = upwards === (end === 0)
      for (let at = 0; at < filling.length; at += 3) {
        const [a, b, c] = [filling[at]! + first, filling[at + 1]! + first, filling[at + 2]! + first]
        this.triangles.push(a, turned ? c : b, turned ? b : c)
      }
    }
    return true
  }

  /** `height` is a share of the path. */
  private addVertex(point: Point, height: number, normal: PointTuple, u: number, v: number) {
    const { path } = this
    this.positions.push(
      point[0]! + path[0] * height,
      point[1]! + path[1] * height,
      point[2]! + path[2] * height,
    )
    this.normals.push(...normal)
    this.uvs.push(u, v)
  }

  geometry(origin: PointTuple): GeometryPayload | null {
    const { positions, normals, uvs, triangles } = this
    if (triangles.length === 0) return null
    const floats = (itemSize: number, numbers: number[]) => ({
      itemSize,
      array: new Float32Array(numbers),
    })
    const attributes = { position: floats(3, positions), normal: floats(3, normals), uv: floats(2, uvs) }
    const index = positions.length / 3 <= 65535 ? new Uint16Array(triangles) : new Uint32Array(triangles)
    return { data: { attributes, index: { array: index } }, userData: { tavikBrepRenderOrigin: origin } }
  }
}

/** From 0 to 1 over the cap. */
function textureCoordinates(flat: readonly number[]): number[] {
  const low = [Infinity, Infinity]
  const high = [-Infinity, -Infinity]
  flat.forEach((value, at) => {
    low[at % 2] = Math.min(low[at % 2]!, value)
    high[at % 2] = Math.max(high[at % 2]!, value)
  })
  return flat.map((value, at) => (value - low[at % 2]!) / (high[at % 2]! - low[at % 2]! || 1))
}

/** Twice the area that a closed row of points goes round, as a vector across it. */
function areaVector(points: readonly Point[]): PointTuple {
  return points.reduce<PointTuple>(
    (sum, point, index) => add(sum, cross(point, points[(index + 1) % points.length]!)),
    [0, 0, 0],
  )
}

type Vector = ArrayLike<number>

const difference = (a: Vector, b: Vector): PointTuple => [a[0]! - b[0]!, a[1]! - b[1]!, a[2]! - b[2]!]
const add = (a: Vector, b: Vector): PointTuple => [a[0]! + b[0]!, a[1]! + b[1]!, a[2]! + b[2]!]
const dot = (a: Vector, b: Vector) => a[0]! * b[0]! + a[1]! * b[1]! + a[2]! * b[2]!
const cross = (a: Vector, b: Vector): PointTuple => [
  a[1]! * b[2]! - a[2]! * b[1]!,
  a[2]! * b[0]! - a[0]! * b[2]!,
  a[0]! * b[1]! - a[1]! * b[0]!,
]

function unit(vector: PointTuple): PointTuple {
  const length = Math.hypot(...vector) || 1
  return [vector[0] / length, vector[1] / length, vector[2] / length]
}
