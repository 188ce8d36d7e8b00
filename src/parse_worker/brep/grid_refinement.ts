import type { PointTuple } from '../records.ts'
import { type Direction, distanceToSegment, type FaceSurface } from './face_surface.ts'
import type { BorderPoint } from './trim_sampling.ts'

/**
 * Makes a triangulated parameter plane follow its curved surface. Cuts along parameter lines divide the plane into cells,
 * and every triangle into a piece for each cell that it reaches. Where the pieces stand off the surface by more than the
 * tolerance, more cuts are added, and all is cut anew.
 */

const MAXIMUM_PASSES = 12
const MAXIMUM_CUT_DEPTH = 12
/** Lines on which the first cuts look at the surface, and where on each interval. */
const TEST_LINES = [0, 0.25, 0.5, 0.75, 1]
const TEST_FRACTIONS = [0.25, 0.5, 0.75]
/** Doubled area in the parameter plane below which a triangle is none. */
const SMALLEST_AREA = 1e-22
/** Vertices this near in the parameter plane are one. */
const WELD_STEPS = 1e12

/** Normalised parameters of a polygon's corners, one after another. */
type UvPolygon = number[]

/** Vertices of a face's mesh, found by their place in the parameter plane. */
export class MeshVertices {
  readonly uvs: number[] = []
  readonly positions: number[] = []
  /** A hash table of vertex numbers, counted from 1; 0 is a free slot. */
  private slots = new Int32Array(1024)

  constructor(
    private readonly surface: FaceSurface,
    border: BorderPoint[],
    private readonly limit: number,
  ) {
    for (const { uv, point } of border) {
      this.add(this.slotOf(uv[0], uv[1]), uv[0], uv[1])
      this.positions.push(point[0], point[1], point[2])
    }
  }

  get count(): number {
    return this.uvs.length / 2
  }

  /** The vertex at these parameters. A new one has no position before `evaluate` has run. */
  insert(u: number, v: number): number {
    const slot = this.slotOf(u, v)
    const known = this.slots[slot]!
    if (known > 0) return known - 1
    if (this.count >= this.limit) throw new Error('Surface mesh vertex limit')
    return this.add(slot, u, v)
  }

  evaluate(): void {
    const point: PointTuple = [0, 0, 0]
    for (let vertex = this.positions.length / 3; vertex < this.count; vertex++) {
      this.surface.evaluate(this.uvs[vertex * 2]!, this.uvs[vertex * 2 + 1]!, point)
      this.positions.push(point[0], point[1], point[2])
    }
  }

  private add(slot: number, u: number, v: number): number {
    this.uvs.push(u, v)
    this.slots[slot] = this.count
    if (this.count * 2 > this.slots.length) this.grow()
    return this.count - 1
  }

  private slotOf(u: number, v: number): number {
    const { slots, uvs } = this
    const uKey = Math.round(u * WELD_STEPS)
    const vKey = Math.round(v * WELD_STEPS)
    const hash = Math.imul(Math.imul(uKey | 0, 0x9e3779b1) ^ (vKey | 0), 0x85ebca6b)
    let slot = (hash ^ (hash >>> 15)) & (slots.length - 1)
    for (let vertex = slots[slot]!; vertex > 0; vertex = slots[slot]!) {
      const at = vertex * 2 - 2
      if (Math.round(uvs[at]! * WELD_STEPS) === uKey && Math.round(uvs[at + 1]! * WELD_STEPS) === vKey) break
      slot = (slot + 1) & (slots.length - 1)
    }
    return slot
  }

  private grow(): void {
    this.slots = new Int32Array(this.slots.length * 2)
    for (let vertex = 0; vertex < this.count; vertex++)
      this.slots[this.slotOf(this.uvs[vertex * 2]!, this.uvs[vertex * 2 + 1]!)] = vertex + 1
  }
}

/** `triangles` are the border's, as vertex indices; the answer replaces them. */
export function refineTriangles(
  surface: FaceSurface,
  vertices: MeshVertices,
  triangles: number[],
  spans: [u: number[], v: number[]],
  tolerance: number,
): number[] {
  const corner = (index: number) => vertices.uvs.slice(index * 2, index * 2 + 2)
  const base: UvPolygon[] = []
  for (let at = 0; at < triangles.length; at += 3)
    base.push([...corner(triangles[at]!), ...corner(triangles[at + 1]!), ...corner(triangles[at + 2]!)])

  let cuts = firstCuts(surface, vertices.uvs, spans, tolerance)
  for (let pass = 1; ; pass++) {
    const pieces = cutTriangles(vertices, base, cuts)
    if (pieces.triangles.length === 0) throw new Error('Cannot triangulate trimmed surface')
    vertices.evaluate()
    const marks = findCoarseCells(surface, vertices, pieces, cuts, tolerance)
    if (!marks.some((cells) => cells.includes(1))) return pieces.triangles
    if (pass === MAXIMUM_PASSES) throw new Error('Surface mesh refinement limit')
    cuts = [halveCells(cuts[0], marks[0]), halveCells(cuts[1], marks[1])]
  }
}

type Cuts = [u: number[], v: number[]]

function firstCuts(surface: FaceSurface, borderUvs: number[], spans: Cuts, tolerance: number): Cuts {
  const ranges = ([0, 1] as const).map((direction) => {
    const values = borderUvs.filter((_, index) => index % 2 === direction)
    return values.reduce(
      ([low, high], value) => [Math.min(low!, value), Math.max(high!, value)],
      [1 / 0, -1 / 0],
    )
  }) as [Range, Range]

  const cutsAlong = (direction: Direction): number[] => {
    const [low, high] = ranges[direction]
    const [otherLow, otherHigh] = ranges[1 - direction]!
    const lines = TEST_LINES.map((share) => otherLow + (otherHigh - otherLow) * share)
    const cuts: number[] = []
    const divide = (from: number, to: number, depth: number) => {
      const bent = lines.some((line) => deviation(surface, direction, from, to, line) > tolerance)
      if (bent && depth < MAXIMUM_CUT_DEPTH) {
        const middle = (from + to) / 2
        divide(from, middle, depth + 1)
        divide(middle, to, depth + 1)
      } else cuts.push(from)
    }
    const corners = [low, ...spans[direction]!.filter((value) => value > low && value < high), high]
    for (let index = 1; index < corners.length; index++) divide(corners[index - 1]!, corners[index]!, 0)
    return [...cuts, high]
  }
  return [cutsAlong(0), cutsAlong(1)]
}

type Range = [low: number, high: number]

/** How far the surface stands off a straight line between two points of one parameter line. */
function deviation(
  surface: FaceSurface,
  direction: Direction,
  from: number,
  to: number,
  line: number,
): number {
  const pointAt = (value: number) =>
    direction === 0 ? surface.pointAt(value, line) : surface.pointAt(line, value)
  const start = pointAt(from)
  const end = pointAt(to)
  return Math.max(
    ...TEST_FRACTIONS.map((share) => distanceToSegment(pointAt(from + (to - from) * share), start, end)),
  )
}

interface Pieces {
  triangles: number[]
  /** For each triangle the cell it lies in: u and v, one after another. Cell n lies between the cuts n − 1 and n. */
  cells: number[]
}

function cutTriangles(vertices: MeshVertices, base: UvPolygon[], [uCuts, vCuts]: Cuts): Pieces {
  const triangles: number[] = []
  const cells: number[] = []
  for (const triangle of base) {
    const [firstU, lastU] = brepAxisCellRange(uCuts, triangle, 0)
    for (let u = firstU; u <= lastU; u++) {
      const left = uCuts[u - 1]!
      const right = uCuts[u]!
      const strip = clip(clip(triangle, 0, left, 1), 0, right, -1)
      if (strip.length < 6) continue
      const [firstV, lastV] = brepAxisCellRange(vCuts, strip, 1)
      const [lowest, highest] = fullHeight(strip, left, right)
      // The upper corners of the cell before are the lower ones of the next.
      let lowerLeft = -1
      let lowerRight = -1
      for (let v = firstV; v <= lastV; v++) {
        const bottom = vCuts[v - 1]!
        const top = vCuts[v]!
        if (bottom >= lowest && top <= highest) {
          if (lowerLeft < 0) {
            lowerLeft = vertices.insert(left, bottom)
            lowerRight = vertices.insert(right, bottom)
          }
          const upperLeft = vertices.insert(left, top)
          const upperRight = vertices.insert(right, top)
          triangles.push(lowerLeft, lowerRight, upperRight, lowerLeft, upperRight, upperLeft)
          cells.push(u, v, u, v)
          lowerLeft = upperLeft
          lowerRight = upperRight
          continue
        }
        const piece = clip(clip(strip, 1, bottom, 1), 1, top, -1)
        for (let at = 4; at < piece.length; at += 2) {
          if (Math.abs(doubledArea(piece, at)) < SMALLEST_AREA) continue
          triangles.push(
            vertices.insert(piece[0]!, piece[1]!),
            vertices.insert(piece[at - 2]!, piece[at - 1]!),
            vertices.insert(piece[at]!, piece[at + 1]!),
          )
          cells.push(u, v)
        }
      }
    }
  }
  return { triangles, cells }
}

/** Between which v a convex polygon covers a strip from its left to its right border. */
function fullHeight(polygon: UvPolygon, left: number, right: number): Range {
  const height = (border: number): Range => {
    let low = Number.POSITIVE_INFINITY
    let high = Number.NEGATIVE_INFINITY
    for (let at = 0; at < polygon.length; at += 2) {
      if (polygon[at] !== border) continue
      low = Math.min(low, polygon[at + 1]!)
      high = Math.max(high, polygon[at + 1]!)
    }
    return [low, high]
  }
  const atLeft = height(left)
  const atRight = height(right)
  return [Math.max(atLeft[0], atRight[0]), Math.min(atLeft[1], atRight[1])]
}

/** Of the triangle from the polygon's first corner to the one at `at` and the one before. */
function doubledArea(polygon: UvPolygon, at: number): number {
  const [u, v] = polygon as [number, number]
  return (polygon[at - 2]! - u) * (polygon[at + 1]! - v) - (polygon[at]! - u) * (polygon[at - 1]! - v)
}

/** The part of a convex polygon on one side of a parameter line: above it when `side` is 1, below when −1. */
function clip(polygon: UvPolygon, direction: Direction, limit: number, side: 1 | -1): UvPolygon {
  const kept: UvPolygon = []
  const other = 1 - direction
  for (let from = 0; from < polygon.length; from += 2) {
    const to = from + 2 < polygon.length ? from + 2 : 0
    const a = (polygon[from + direction]! - limit) * side
    const b = (polygon[to + direction]! - limit) * side
    if (a >= 0) kept.push(polygon[from]!, polygon[from + 1]!)
    if (a >= 0 === b >= 0) continue
    const crossing = polygon[from + other]! + (polygon[to + other]! - polygon[from + other]!) * (a / (a - b))
    if (direction === 0) kept.push(limit, crossing)
    else kept.push(crossing, limit)
  }
  return kept
}

/** The first and the last cell that a polygon reaches. */
function brepAxisCellRange(cuts: number[], polygon: UvPolygon, direction: Direction): Range {
  let low = Number.POSITIVE_INFINITY
  let high = Number.NEGATIVE_INFINITY
  for (let at = direction as number; at < polygon.length; at += 2) {
    low = Math.min(low, polygon[at]!)
    high = Math.max(high, polygon[at]!)
  }
  return [cellOf(cuts, low), cellOf(cuts, high)]
}

function cellOf(cuts: number[], value: number): number {
  let low = 1
  let high = cuts.length - 1
  while (low < high) {
    const middle = (low + high) >> 1
    if (cuts[middle]! >= value) high = middle
    else low = middle + 1
  }
  return low
}

/** For each direction the cells to halve, marked with 1. */
type CellMarks = [u: Uint8Array, v: Uint8Array]

function findCoarseCells(
  surface: FaceSurface,
  { uvs, positions }: MeshVertices,
  { triangles, cells }: Pieces,
  cuts: Cuts,
  tolerance: number,
): CellMarks {
  const [uMarks, vMarks]: CellMarks = [new Uint8Array(cuts[0].length), new Uint8Array(cuts[1].length)]
  const sample: PointTuple = [0, 0, 0]
  const edgeBends = (i: number, j: number) => {
    const u = (uvs[i * 2]! + uvs[j * 2]!) / 2
    const v = (uvs[i * 2 + 1]! + uvs[j * 2 + 1]!) / 2
    surface.evaluate(u, v, sample)
    return distanceToSegment(sample, positions, positions, i * 3, j * 3) > tolerance
  }
  // Neighbours in the list mostly share an edge, which is tested once: these are the last flat triangle's vertices.
  let knownA = -1
  let knownB = -1
  let knownC = -1
  const isKnown = (i: number) => i === knownA || i === knownB || i === knownC
  const isFlatEdge = (i: number, j: number) => (isKnown(i) && isKnown(j)) || !edgeBends(i, j)
  for (let at = 0, cell = 0; at < triangles.length; at += 3, cell += 2) {
    const uCell = cells[cell]!
    const vCell = cells[cell + 1]!
    if (uMarks[uCell] && vMarks[vCell]) continue
    const a = triangles[at]!
    const b = triangles[at + 1]!
    const c = triangles[at + 2]!
    const u = (uvs[a * 2]! + uvs[b * 2]! + uvs[c * 2]!) / 3
    const v = (uvs[a * 2 + 1]! + uvs[b * 2 + 1]! + uvs[c * 2 + 1]!) / 3
    if (isFlatEdge(a, b) && isFlatEdge(b, c) && isFlatEdge(c, a)) {
      surface.evaluate(u, v, sample)
      if (distanceToPlane(sample, positions, a * 3, b * 3, c * 3) <= tolerance) {
        knownA = a
        knownB = b
        knownC = c
        continue
      }
    }

    const [uFrom, uTo] = rangeOf([uvs[a * 2]!, uvs[b * 2]!, uvs[c * 2]!])
    const [vFrom, vTo] = rangeOf([uvs[a * 2 + 1]!, uvs[b * 2 + 1]!, uvs[c * 2 + 1]!])
    const uDeviation = deviation(surface, 0, uFrom, uTo, v)
    const vDeviation = deviation(surface, 1, vFrom, vTo, u)
    const least = tolerance * 0.01
    if (!(vDeviation > 2 * uDeviation && vDeviation > least)) uMarks[uCell] = 1
    if (!(uDeviation > 2 * vDeviation && uDeviation > least)) vMarks[vCell] = 1
  }
  return [uMarks, vMarks]
}

function rangeOf(values: number[]): Range {
  return [Math.min(...values), Math.max(...values)]
}

function halveCells(cuts: number[], marks: Uint8Array): number[] {
  return cuts.flatMap((cut, cell) => (marks[cell] ? [(cuts[cell - 1]! + cut) / 2, cut] : [cut]))
}

/** To the plane of three vertices, whose positions stand at `a`, `b` and `c`; 0 when they have none. */
function distanceToPlane(point: PointTuple, positions: number[], a: number, b: number, c: number): number {
  const ux = positions[b]! - positions[a]!
  const uy = positions[b + 1]! - positions[a + 1]!
  const uz = positions[b + 2]! - positions[a + 2]!
  const vx = positions[c]! - positions[a]!
  const vy = positions[c + 1]! - positions[a + 1]!
  const vz = positions[c + 2]! - positions[a + 2]!
  const x = uy * vz - uz * vy
  const y = uz * vx - ux * vz
  const z = ux * vy - uy * vx
  const length = Math.sqrt(x * x + y * y + z * z)
  if (length <= 1e-20) return 0
  const offX = point[0] - positions[a]!
  const offY = point[1] - positions[a + 1]!
  const offZ = point[2] - positions[a + 2]!
  return Math.abs(offX * x + offY * y + offZ * z) / length
}
