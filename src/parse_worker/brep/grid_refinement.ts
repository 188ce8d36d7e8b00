import type { Direction, FaceSurface } from './face_surface.ts'
import { chordDeviation, isTwisted } from './flatness.ts'
import { findCoarseCells } from './grid_flatness.ts'
import type { MeshVertices } from './mesh_vertices.ts'

/**
 * Makes a triangulated parameter plane follow its curved surface. Cuts along parameter lines divide the plane into cells,
 * and every triangle into a piece for each cell that it reaches. Where the pieces stand off the surface by more than the
 * tolerance, more cuts are added, and all is cut anew.
 */

const MAXIMUM_PASSES = 12
const MAXIMUM_CUT_DEPTH = 12
/** Lines on which the first cuts look at the surface. */
const TEST_LINES = [0, 0.25, 0.5, 0.75, 1]
/** Doubled area in the parameter plane below which a triangle is none. */
const SMALLEST_AREA = 1e-22

/** The cells of one direction. Cell n lies between the cuts n − 1 and n. */
export interface GridAxis {
  /** Ascending parameters, from one end of the face to the other. */
  cuts: number[]
  /** 1 for the cells that the last pass made. */
  isNew: Uint8Array
}

export interface Grid {
  u: GridAxis
  v: GridAxis
}

/** What the cells cut out of the triangles. */
export interface GridPieces {
  /** Cells that lie wholly inside a triangle: u, first v and last v of each row. */
  rows: number[]
  /** Triangles in all other cells, as vertices, and for each the u and v of its cell. */
  triangles: number[]
  cells: number[]
}

/** Normalised parameters of a polygon's corners, one after another. */
type UvPolygon = number[]

type Range = [low: number, high: number]

/** `triangles` are the border's, as vertex numbers; the answer replaces them. */
export function refineTriangles(
  surface: FaceSurface,
  vertices: MeshVertices,
  triangles: number[],
  tolerance: number,
): number[] {
  const corner = (index: number) => vertices.uvs.subarray(index * 2, index * 2 + 2)
  const base: UvPolygon[] = []
  for (let at = 0; at < triangles.length; at += 3)
    base.push([...corner(triangles[at]!), ...corner(triangles[at + 1]!), ...corner(triangles[at + 2]!)])

  let grid = firstGrid(surface, vertices, tolerance)
  for (let pass = 1; ; pass++) {
    const pieces = cutTriangles(vertices, base, grid)
    if (pieces.rows.length + pieces.triangles.length === 0)
      throw new Error('Cannot triangulate trimmed surface')
    vertices.evaluate()
    const coarse = findCoarseCells(surface, vertices, pieces, grid, tolerance)
    if (!coarse.u.includes(1) && !coarse.v.includes(1)) return joinPieces(surface, vertices, pieces, grid)
    if (pass === MAXIMUM_PASSES) throw new Error('Surface mesh refinement limit')
    grid = { u: halveCells(grid.u, coarse.u), v: halveCells(grid.v, coarse.v) }
  }
}

function firstGrid(surface: FaceSurface, border: MeshVertices, tolerance: number): Grid {
  const uvs = border.uvs.subarray(0, border.count * 2)
  const uRange = rangeOf(uvs, 0)
  const vRange = rangeOf(uvs, 1)
  const axisOf = (cuts: number[]) => ({ cuts, isNew: new Uint8Array(cuts.length).fill(1) })
  return {
    u: axisOf(cutsAlong(surface, 0, uRange, vRange, tolerance)),
    v: axisOf(cutsAlong(surface, 1, vRange, uRange, tolerance)),
  }
}

/**
 * Halves the range until the surface follows a straight line from cut to cut, on each of the test lines, and doesn't twist
 * between them.
 */
function cutsAlong(
  surface: FaceSurface,
  direction: Direction,
  [low, high]: Range,
  [otherLow, otherHigh]: Range,
  tolerance: number,
): number[] {
  const lines = TEST_LINES.map((share) => otherLow + (otherHigh - otherLow) * share)
  const pointsAt = (value: number) => {
    const points = new Float64Array(lines.length * 3)
    lines.forEach((line, index) => {
      if (direction === 0) surface.evaluate(value, line, points, index * 3)
      else surface.evaluate(line, value, points, index * 3)
    })
    return points
  }
  const cuts: number[] = []
  const divide = (from: number, to: number, start: Float64Array, end: Float64Array, depth: number) => {
    const [quarter, middle, threeQuarters] = [0.25, 0.5, 0.75].map((share) =>
      pointsAt(from + (to - from) * share),
    )
    const isCoarse = lines.some(
      (_, line) =>
        (line > 0 && isTwisted(tolerance, start, end, line * 3 - 3, line * 3)) ||
        [quarter, middle, threeQuarters].some(
          (points) => chordDeviation(tolerance, points!, start, end, line * 3, line * 3, line * 3) > 1,
        ),
    )
    if (isCoarse && depth < MAXIMUM_CUT_DEPTH) {
      const halfway = (from + to) / 2
      divide(from, halfway, start, middle!, depth + 1)
      divide(halfway, to, middle!, end, depth + 1)
    } else cuts.push(from)
  }
  const ends = [low, ...surface.pieceEnds(direction).filter((value) => value > low && value < high), high]
  for (let index = 1; index < ends.length; index++) {
    const [from, to] = [ends[index - 1]!, ends[index]!]
    divide(from, to, pointsAt(from), pointsAt(to), 0)
  }
  return [...cuts, high]
}

function halveCells({ cuts }: GridAxis, marks: Uint8Array): GridAxis {
  const halved = cuts.flatMap((cut, cell) => (marks[cell] ? [(cuts[cell - 1]! + cut) / 2, cut] : [cut]))
  const isNew = cuts.flatMap((_, cell) => (marks[cell] ? [1, 1] : [0]))
  return { cuts: halved, isNew: Uint8Array.from(isNew) }
}

function cutTriangles(vertices: MeshVertices, base: UvPolygon[], { u: uAxis, v: vAxis }: Grid): GridPieces {
  const pieces: GridPieces = { rows: [], triangles: [], cells: [] }
  let rowCells = 0
  for (const triangle of base) {
    const [firstU, lastU] = brepAxisCellRange(uAxis.cuts, triangle, 0)
    for (let u = firstU; u <= lastU; u++) {
      const left = uAxis.cuts[u - 1]!
      const right = uAxis.cuts[u]!
      const strip = clip(clip(triangle, 0, left, 1), 0, right, -1)
      if (strip.length < 6) continue
      const [firstV, lastV] = brepAxisCellRange(vAxis.cuts, strip, 1)
      const [lowest, highest] = fullHeight(strip, left, right)
      let firstFull = 0
      let lastFull = 0
      for (let v = firstV; v <= lastV; v++) {
        const bottom = vAxis.cuts[v - 1]!
        const top = vAxis.cuts[v]!
        if (bottom >= lowest && top <= highest) {
          firstFull ||= v
          lastFull = v
        } else addPiece(vertices, pieces, clip(clip(strip, 1, bottom, 1), 1, top, -1), u, v)
      }
      if (firstFull === 0) continue
      pieces.rows.push(u, firstFull, lastFull)
      rowCells += lastFull - firstFull + 1
      // Whole cells get their vertices last, when no more cuts are needed, and each takes at least one.
      if (rowCells > vertices.limit) throw new Error('Surface mesh vertex limit')
    }
  }
  return pieces
}

function addPiece(
  vertices: MeshVertices,
  pieces: GridPieces,
  polygon: UvPolygon,
  u: number,
  v: number,
): void {
  for (let at = 4; at < polygon.length; at += 2) {
    if (Math.abs(doubledArea(polygon, at)) < SMALLEST_AREA) continue
    pieces.triangles.push(
      vertices.insert(polygon[0]!, polygon[1]!),
      vertices.insert(polygon[at - 2]!, polygon[at - 1]!),
      vertices.insert(polygon[at]!, polygon[at + 1]!),
    )
    pieces.cells.push(u, v)
  }
}

/** All triangles, with two for each whole cell. */
function joinPieces(
  surface: FaceSurface,
  vertices: MeshVertices,
  { rows, triangles }: GridPieces,
  { u: { cuts: uCuts }, v: { cuts: vCuts } }: Grid,
): number[] {
  const corners: number[] = []
  for (let at = 0; at < rows.length; at += 3) {
    const left = uCuts[rows[at]! - 1]!
    const right = uCuts[rows[at]!]!
    const bottom = vCuts[rows[at + 1]! - 1]!
    let lowerLeft = vertices.insert(left, bottom)
    let lowerRight = vertices.insert(right, bottom)
    for (let v = rows[at + 1]!; v <= rows[at + 2]!; v++) {
      const upperLeft = vertices.insert(left, vCuts[v]!)
      const upperRight = vertices.insert(right, vCuts[v]!)
      corners.push(lowerLeft, lowerRight, upperRight, upperLeft)
      lowerLeft = upperLeft
      lowerRight = upperRight
    }
  }
  vertices.evaluate()

  const { uvs, positions } = vertices
  const middle = new Float64Array(3)
  for (let at = 0; at < corners.length; at += 4) {
    const a = corners[at]!
    const b = corners[at + 1]!
    const c = corners[at + 2]!
    const d = corners[at + 3]!
    surface.evaluate((uvs[a * 2]! + uvs[c * 2]!) / 2, (uvs[a * 2 + 1]! + uvs[c * 2 + 1]!) / 2, middle, 0)
    const rising = chordDeviation(1, middle, positions, positions, 0, a * 3, c * 3)
    const falling = chordDeviation(1, middle, positions, positions, 0, b * 3, d * 3)
    if (falling < rising) triangles.push(a, b, d, b, c, d)
    else triangles.push(a, b, c, a, c, d)
  }
  return triangles
}

/** Between which v a convex polygon covers a strip from its left to its right border. */
function fullHeight(polygon: UvPolygon, left: number, right: number): Range {
  const heightAt = (border: number) =>
    rangeOf(
      polygon.filter((_, index) => polygon[index - (index % 2)] === border),
      1,
    )
  const [leftLow, leftHigh] = heightAt(left)
  const [rightLow, rightHigh] = heightAt(right)
  return [Math.max(leftLow, rightLow), Math.min(leftHigh, rightHigh)]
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
  const [low, high] = rangeOf(polygon, direction)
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

function rangeOf(uvs: ArrayLike<number>, direction: Direction): Range {
  let low = Number.POSITIVE_INFINITY
  let high = Number.NEGATIVE_INFINITY
  for (let at: number = direction; at < uvs.length; at += 2) {
    low = Math.min(low, uvs[at]!)
    high = Math.max(high, uvs[at]!)
  }
  return [low, high]
}
