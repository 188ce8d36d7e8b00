import type { RhinoModule } from 'rhino3dm/rhino3dm.module.js'
import { Vector3 } from 'three'

/**
 * Sizes as the file's own curves and surfaces have them, by plain sums over finer and finer steps. Nothing here is shared with
 * the page: where both agree, both are right.
 */

// The core's own declarations lag behind its members.
// biome-ignore lint/suspicious/noExplicitAny: see above
type Core = any

export interface TrueCurve {
  readonly length: number
  /** Half the sum of the cross products along the curve: of a flat closed one its area, square to it. */
  readonly area: Vector3
  readonly points: readonly Vector3[]
}

export interface TrueFace {
  /** Null where a bent face was cut out of its surface: no plain sum tells its area. */
  readonly area: number | null
  /** Of a flat one. */
  readonly normal: Vector3 | null
  readonly edges: readonly number[]
  /** Straight lines lead from rim to rim all over it: nothing of it reaches farther than its rims. */
  readonly isRuled: boolean
}

export interface TrueEdge extends TrueCurve {
  readonly middle: Vector3
  /** Of one that is an arc. */
  readonly radius: number | null
  /** Where a face meets itself, or goes on smoothly in the next one. */
  readonly isUnseen: boolean
}

const listOf = (list: Core): Core[] => Array.from({ length: list.count }, (_, index) => list.get(index))

const vectorOf = ([x, y, z]: readonly number[]) => new Vector3(x, y, z)

/** The sides that a curve was drawn with, one for each edge, also of a polyline that is part of it. */
export function sidesOf(core: RhinoModule, curve: Core, origin: Vector3): TrueCurve[] {
  const straight = (points: readonly (readonly number[])[]) =>
    points.slice(1).map((point, index) => along([vectorOf(points[index]!), vectorOf(point)], origin))
  if (curve instanceof core.PolyCurve)
    return Array.from({ length: curve.segmentCount }, (_, index) =>
      sidesOf(core, curve.segmentCurve(index), origin),
    ).flat()
  if (curve instanceof core.LineCurve) return straight([curve.pointAtStart, curve.pointAtEnd])
  if (curve instanceof core.PolylineCurve)
    return straight(Array.from({ length: curve.pointCount }, (_, index) => curve.point(index)))
  if (curve instanceof core.NurbsCurve && curve.degree === 1) return straight(listOf(curve.tryGetPolyline()))
  return [smoothCurve(core, curve, origin)]
}

export function joined(sides: readonly TrueCurve[]): TrueCurve {
  return {
    length: sides.reduce((sum, { length }) => sum + length, 0),
    area: sides.reduce((sum, { area }) => sum.add(area), new Vector3()),
    points: sides.flatMap(({ points }) => points),
  }
}

function along(points: readonly Vector3[], origin: Vector3): TrueCurve {
  let length = 0
  const area = new Vector3()
  const [from, to, way] = [new Vector3(), new Vector3(), new Vector3()]
  for (let step = 1; step < points.length; step++) {
    from.subVectors(points[step - 1]!, origin)
    to.subVectors(points[step]!, origin)
    length += way.subVectors(to, from).length()
    area.addScaledVector(from.cross(to), 0.5)
  }
  return { length, area, points }
}

const mostSteps = 1 << 16

/** Each doubling of the steps leaves a quarter of the error: so the rest of it is known. */
function smoothCurve(core: RhinoModule, curve: Core, origin: Vector3): TrueCurve {
  const [start, end] = curve.domain as [number, number]
  const inner =
    curve instanceof core.NurbsCurve ? listOf(curve.knots()).filter((knot) => knot > start && knot < end) : []
  const ends = [start, ...new Set<number>(inner), end]
  const pieces = ends.slice(1).map((to, index) => {
    const from = ends[index]!
    const sample = (steps: number) =>
      along(
        Array.from({ length: steps + 1 }, (_, step) =>
          vectorOf(curve.pointAt(from + ((to - from) * step) / steps)),
        ),
        origin,
      )
    let steps = 16
    let coarse = sample(steps)
    for (;;) {
      steps *= 2
      const fine = sample(steps)
      const missing = (fine.length - coarse.length) / 3
      if (missing <= 1e-6 * fine.length || steps >= mostSteps)
        return {
          length: fine.length + missing,
          area: fine.area.clone().addScaledVector(fine.area.clone().sub(coarse.area), 1 / 3),
          points: fine.points,
        }
      coarse = fine
    }
  })
  return joined(pieces)
}

const trimsOf = (face: Core): Core[] => listOf(face.loops).flatMap((loop) => listOf(loop.trims))

export function edgesOf(core: RhinoModule, brep: Core, origin: Vector3): TrueEdge[] {
  const facesAt = new Map<number, Core[]>()
  for (const face of listOf(brep.faces()))
    for (const { edgeIndex } of trimsOf(face))
      facesAt.set(edgeIndex, [...(facesAt.get(edgeIndex) ?? []), face])
  const isUnseen = (edge: number, middle: Vector3) => {
    const [one, other] = facesAt.get(edge) ?? []
    return other !== undefined && Math.abs(normalAt(one, middle).dot(normalAt(other, middle))) > smooth
  }
  return listOf(brep.edges()).map((edge, index) => {
    const curve = smoothCurve(core, edge, origin)
    const [start, end] = edge.domain
    const middle = vectorOf(edge.pointAt((start + end) / 2))
    const arc = edge.isArc() && !edge.isLinear() ? edge.tryGetArc() : null
    // The core takes more for arcs than is one, and calls almost straight lines arcs of a thousand kilometres.
    const isRound =
      arc &&
      arc.radius < 1000 * curve.length &&
      curve.points.every((point) => isAbout(point.distanceTo(vectorOf(arc.center)), arc.radius))
    return {
      ...curve,
      middle,
      radius: isRound ? arc.radius : null,
      isUnseen: isUnseen(index, middle),
    }
  })
}

const isAbout = (value: number, truth: number) => Math.abs(value - truth) < 1e-4 * truth

/** Of a straight edge with those that go on straight ahead from its ends. */
export function lengthOfRun(edge: TrueEdge, edges: readonly TrueEdge[]): number {
  const run = new Set([edge])
  const wayOf = ({ points }: TrueEdge) => points.at(-1)!.clone().sub(points[0]!).normalize()
  const endsOf = ({ points }: TrueEdge) => [points[0]!, points.at(-1)!]
  const way = wayOf(edge)
  for (const member of run)
    for (const other of edges) {
      const isNext = endsOf(member).some((end) =>
        endsOf(other).some((next) => next.distanceTo(end) < 1e-6 * edge.length),
      )
      if (isNext && Math.abs(wayOf(other).dot(way)) > 1 - 1e-6) run.add(other)
    }
  return [...run].reduce((sum, { length }) => sum + length, 0)
}

/** Of faces that turn by less than half a degree. */
const smooth = Math.cos(Math.PI / 360)

/** Where a surface comes nearest to a point. */
function normalAt(face: Core, point: Vector3): Vector3 {
  const domains = [face.domain(0), face.domain(1)] as [number, number][]
  let [u, v] = domains.map(([from, to]) => (from + to) / 2) as [number, number]
  let [reachU, reachV] = domains.map(([from, to]) => (to - from) / 2) as [number, number]
  const within = (value: number, [from, to]: [number, number]) => Math.min(to, Math.max(from, value))
  for (let round = 0; round < 14; round++) {
    let nearest = Number.POSITIVE_INFINITY
    const [aroundU, aroundV] = [u, v]
    for (let stepU = -6; stepU <= 6; stepU++) {
      for (let stepV = -6; stepV <= 6; stepV++) {
        const [atU, atV] = [
          within(aroundU + (stepU / 6) * reachU, domains[0]!),
          within(aroundV + (stepV / 6) * reachV, domains[1]!),
        ]
        const distance = vectorOf(face.pointAt(atU, atV)).distanceTo(point)
        if (distance >= nearest) continue
        nearest = distance
        u = atU
        v = atV
      }
    }
    reachU /= 3
    reachV /= 3
  }
  return vectorOf(face.normalAt(u, v))
}

export function facesOf(brep: Core, edges: readonly TrueEdge[], tolerance: number): TrueFace[] {
  return listOf(brep.faces()).map((face) => {
    const trims = trimsOf(face)
    const own = trims.map(({ edgeIndex }) => edgeIndex)
    const rim = trims.flatMap((trim) => (trim.edgeIndex >= 0 ? [edges[trim.edgeIndex]!] : []))
    if (face.isPlanar(tolerance)) {
      const area = new Vector3()
      trims.forEach((trim) => {
        if (trim.edgeIndex >= 0) area.addScaledVector(edges[trim.edgeIndex]!.area, trim.isReversed ? -1 : 1)
      })
      return { area: area.length(), normal: area.clone().normalize(), isRuled: true, edges: own }
    }
    const isRuled = face.isCylinder(tolerance) || face.isCone(tolerance)
    return {
      area: isWhole(face, rim, tolerance) ? surfaceArea(face) : null,
      normal: null,
      isRuled,
      edges: own,
    }
  })
}

/** Where flat faces go on in each other, they look like one. */
export function largestFlat(faces: readonly TrueFace[], edges: readonly TrueEdge[]): number {
  const areas = faces.map((face) => {
    const joined = new Set([face])
    for (const member of joined)
      for (const other of face.normal ? faces : [])
        if (other.normal && other.edges.some((edge) => edges[edge]?.isUnseen && member.edges.includes(edge)))
          joined.add(other)
    return [...joined].reduce((sum, { area }) => sum + area!, 0)
  })
  return Math.max(...areas)
}

/** Whether a face ends where its surface ends. */
function isWhole(face: Core, rim: readonly TrueEdge[], tolerance: number): boolean {
  const [[u0, u1], [v0, v1]] = [face.domain(0), face.domain(1)]
  const border = Array.from({ length: 256 }, (_, step) => step / 255).flatMap((share) => {
    const [u, v] = [u0 + share * (u1 - u0), v0 + share * (v1 - v0)]
    return [face.pointAt(u, v0), face.pointAt(u, v1), face.pointAt(u0, v), face.pointAt(u1, v)].map(vectorOf)
  })
  const step = Math.max(...border.slice(4).map((point, index) => point.distanceTo(border[index]!)))
  const places = rim.flatMap(({ points }) =>
    points.filter((_, at) => at % Math.ceil(points.length / 8) === 0),
  )
  return places.every((place) => border.some((point) => point.distanceTo(place) <= step + tolerance))
}

function surfaceArea(face: Core): number {
  const [spansU, spansV] = [face.getSpanVector(0), face.getSpanVector(1)] as [number[], number[]]
  const places = (spans: readonly number[], steps: number) =>
    spans
      .slice(1)
      .flatMap((to, index) =>
        Array.from({ length: steps }, (_, step) => spans[index]! + ((to - spans[index]!) * step) / steps),
      )
      .concat(spans.at(-1)!)
  const sample = (steps: number) => {
    const [us, vs] = [places(spansU, steps), places(spansV, steps)]
    const grid = us.map((u) => vs.map((v) => vectorOf(face.pointAt(u, v))))
    let area = 0
    for (let u = 1; u < us.length; u++) {
      for (let v = 1; v < vs.length; v++) {
        const [a, b, c, d] = [grid[u - 1]![v - 1]!, grid[u]![v - 1]!, grid[u]![v]!, grid[u - 1]![v]!]
        area += c.clone().sub(a).cross(d.clone().sub(b)).length() / 2
      }
    }
    return area
  }
  const steps = Math.max(2, Math.min(24, Math.floor(200 / Math.max(spansU.length, spansV.length))))
  const [coarse, fine] = [sample(steps), sample(2 * steps)]
  return fine + (fine - coarse) / 3
}

const mostDirections = 400

/**
 * The smallest box that has one side along one of the normals: its volume, or its area where everything lies in a plane. The best
 * turn about a direction has a side along the outline that is seen from there.
 */
export function smallestBox(
  points: readonly Vector3[],
  normals: readonly Vector3[],
): { volume: number; area: number } {
  let best = { volume: Number.POSITIVE_INFINITY, area: Number.POSITIVE_INFINITY }
  for (const normal of normals) {
    const x = Math.abs(normal.x) < 0.9 ? new Vector3(1, 0, 0) : new Vector3(0, 1, 0)
    x.cross(normal).normalize()
    const y = normal.clone().cross(x)
    const heights = points.map((point) => point.dot(normal))
    const height = rangeOf(heights)
    const hull = convexHull(points.map((point) => [point.dot(x), point.dot(y)]))
    // Round things are as good in any direction.
    const stride = Math.ceil(hull.length / mostDirections)
    for (const [index, from] of hull.entries()) {
      if (index % stride !== 0) continue
      const to = hull[(index + 1) % hull.length]!
      const size = Math.hypot(to[0] - from[0], to[1] - from[1])
      if (size === 0) continue
      const [cos, sin] = [(to[0] - from[0]) / size, (to[1] - from[1]) / size]
      const length = rangeOf(hull.map(([a, b]) => a * cos + b * sin))
      const width = rangeOf(hull.map(([a, b]) => b * cos - a * sin))
      const [, middle, long] = [length, width, height].sort((a, b) => a - b) as [number, number, number]
      const box = { volume: length * width * height, area: middle * long }
      if (box.volume < best.volume || (box.volume === best.volume && box.area < best.area)) best = box
    }
  }
  return best
}

export function rangeOf(values: readonly number[]): number {
  let [low, high] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY]
  for (const value of values) {
    low = Math.min(low, value)
    high = Math.max(high, value)
  }
  return high - low
}

type Place = [x: number, y: number]

function convexHull(places: Place[]): Place[] {
  const sorted = places.sort((a, b) => a[0] - b[0] || a[1] - b[1])
  const half = (row: readonly Place[]) => {
    const hull: Place[] = []
    for (const place of row) {
      while (hull.length > 1 && turn(hull.at(-2)!, hull.at(-1)!, place) <= 0) hull.pop()
      hull.push(place)
    }
    return hull.slice(0, -1)
  }
  return [...half(sorted), ...half(sorted.toReversed())]
}

const turn = ([ax, ay]: Place, [bx, by]: Place, [cx, cy]: Place) =>
  (bx - ax) * (cy - ay) - (by - ay) * (cx - ax)
