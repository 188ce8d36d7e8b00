import type { FaceSurface } from './face_surface.ts'
import { chordDeviation, distanceToPlane } from './flatness.ts'
import type { Cuts, GridPieces } from './grid_refinement.ts'
import type { MeshVertices } from './mesh_vertices.ts'

/** For each direction the cells to halve, marked with 1. */
export type CellMarks = [u: Uint8Array, v: Uint8Array]

/** Deviations are squared, so this stands for one twice as large as the other, */
const MUCH_LARGER = 4
/** and this for a hundredth of what is allowed. */
const LEAST_DEVIATION = 1e-4

/** Finds the cells in which a triangle stands off the surface, at the middle of an edge or of the triangle. */
export function findCoarseCells(
  surface: FaceSurface,
  vertices: MeshVertices,
  pieces: GridPieces,
  cuts: Cuts,
  tolerance: number,
): CellMarks {
  const [uCuts, vCuts] = cuts
  const marks: CellMarks = [new Uint8Array(uCuts.length), new Uint8Array(vCuts.length)]
  const isSettled = (u: number, v: number) => marks[0][u] === 1 && marks[1][v] === 1
  /** Halves a cell across the direction in which it bends, or across both: a surface that is ruled stays in long strips. */
  const markCell = (u: number, v: number) => {
    const [left, right] = [uCuts[u - 1]!, uCuts[u]!]
    const [bottom, top] = [vCuts[v - 1]!, vCuts[v]!]
    const middleU = (left + right) / 2
    const middleV = (bottom + top) / 2
    const alongU = deviationBetween(surface, [left, middleV], [right, middleV], tolerance)
    const alongV = deviationBetween(surface, [middleU, bottom], [middleU, top], tolerance)
    if (!(alongV > MUCH_LARGER * alongU && alongV > LEAST_DEVIATION)) marks[0][u] = 1
    if (!(alongU > MUCH_LARGER * alongV && alongU > LEAST_DEVIATION)) marks[1][v] = 1
  }
  testRows(surface, pieces.rows, cuts, tolerance, isSettled, markCell)
  testTriangles(surface, vertices, pieces, tolerance, isSettled, markCell)
  return marks
}

type UvPair = [u: number, v: number]

/** How far the surface stands off the straight line between two of its points; see `chordDeviation`. */
function deviationBetween(surface: FaceSurface, from: UvPair, to: UvPair, tolerance: number): number {
  const pointAt = (share: number) =>
    surface.pointAt(from[0] + (to[0] - from[0]) * share, from[1] + (to[1] - from[1]) * share)
  const [start, end] = [pointAt(0), pointAt(1)]
  return Math.max(...[0.25, 0.5, 0.75].map((share) => chordDeviation(tolerance, pointAt(share), start, end)))
}

type CellTest<Result> = (u: number, v: number) => Result

/** Tests both triangles of each cell, which share the diagonal from the lower left to the upper right. */
function testRows(
  surface: FaceSurface,
  rows: number[],
  [uCuts, vCuts]: Cuts,
  tolerance: number,
  isSettled: CellTest<boolean>,
  markCell: CellTest<void>,
): void {
  // Each cell's lower border and middle, one after another.
  const halves = new Float64Array(vCuts.length * 2 - 1)
  const lowerThirds = new Float64Array(vCuts.length - 1)
  const upperThirds = new Float64Array(vCuts.length - 1)
  vCuts.forEach((cut, index) => {
    halves[index * 2] = cut
    if (index === 0) return
    const below = vCuts[index - 1]!
    halves[index * 2 - 1] = (below + cut) / 2
    lowerThirds[index - 1] = below + (cut - below) / 3
    upperThirds[index - 1] = below + ((cut - below) * 2) / 3
  })
  const [lefts, middles, rights] = [0, 1, 2].map(() => new Float64Array(halves.length * 3)) as [
    Float64Array,
    Float64Array,
    Float64Array,
  ]
  const lowerCentres = new Float64Array(lowerThirds.length * 3)
  const upperCentres = new Float64Array(upperThirds.length * 3)

  for (let at = 0; at < rows.length; at += 3) {
    const u = rows[at]!
    const first = rows[at + 1]! - 1
    const end = rows[at + 2]!
    const left = uCuts[u - 1]!
    const width = uCuts[u]! - left
    surface.evaluateAlong(left, halves, first * 2, end * 2 + 1, lefts)
    surface.evaluateAlong(left + width / 2, halves, first * 2, end * 2 + 1, middles)
    surface.evaluateAlong(left + width, halves, first * 2, end * 2 + 1, rights)
    surface.evaluateAlong(left + (width * 2) / 3, lowerThirds, first, end, lowerCentres)
    surface.evaluateAlong(left + width / 3, upperThirds, first, end, upperCentres)
    for (let cell = first; cell < end; cell++) {
      const lower = cell * 6
      const middle = lower + 3
      const upper = lower + 6
      const flat =
        chordDeviation(tolerance, middles, lefts, rights, lower, lower, lower) <= 1 &&
        chordDeviation(tolerance, middles, lefts, rights, middle, lower, upper) <= 1 &&
        chordDeviation(tolerance, middles, lefts, rights, upper, upper, upper) <= 1 &&
        chordDeviation(tolerance, lefts, lefts, lefts, middle, lower, upper) <= 1 &&
        chordDeviation(tolerance, rights, rights, rights, middle, lower, upper) <= 1 &&
        distanceToPlane(lowerCentres, lefts, rights, rights, cell * 3, lower, lower, upper) <= tolerance &&
        distanceToPlane(upperCentres, lefts, rights, lefts, cell * 3, lower, upper, upper) <= tolerance
      if (!flat && !isSettled(u, cell + 1)) markCell(u, cell + 1)
    }
  }
}

function testTriangles(
  surface: FaceSurface,
  { uvs, positions }: MeshVertices,
  { triangles, cells }: GridPieces,
  tolerance: number,
  isSettled: CellTest<boolean>,
  markCell: CellTest<void>,
): void {
  const sample = new Float64Array(3)
  const isFlatEdge = (i: number, j: number) => {
    const u = (uvs[i * 2]! + uvs[j * 2]!) / 2
    const v = (uvs[i * 2 + 1]! + uvs[j * 2 + 1]!) / 2
    surface.evaluate(u, v, sample, 0)
    return chordDeviation(tolerance, sample, positions, positions, 0, i * 3, j * 3) <= 1
  }
  const isFlatInside = (a: number, b: number, c: number) => {
    const u = (uvs[a * 2]! + uvs[b * 2]! + uvs[c * 2]!) / 3
    const v = (uvs[a * 2 + 1]! + uvs[b * 2 + 1]! + uvs[c * 2 + 1]!) / 3
    surface.evaluate(u, v, sample, 0)
    return distanceToPlane(sample, positions, positions, positions, 0, a * 3, b * 3, c * 3) <= tolerance
  }
  for (let at = 0, cell = 0; at < triangles.length; at += 3, cell += 2) {
    const u = cells[cell]!
    const v = cells[cell + 1]!
    if (isSettled(u, v)) continue
    const a = triangles[at]!
    const b = triangles[at + 1]!
    const c = triangles[at + 2]!
    if (!(isFlatEdge(a, b) && isFlatEdge(b, c) && isFlatEdge(c, a) && isFlatInside(a, b, c))) markCell(u, v)
  }
}
