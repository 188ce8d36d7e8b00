import type { FaceSurface } from './face_surface.ts'
import { chordDeviation, distanceToPlane } from './flatness.ts'
import type { Grid, GridPieces } from './grid_refinement.ts'
import type { MeshVertices } from './mesh_vertices.ts'

/** Cells to halve in each direction, marked with 1. */
class CoarseCells {
  readonly u: Uint8Array
  readonly v: Uint8Array

  constructor({ u, v }: Grid) {
    this.u = new Uint8Array(u.cuts.length)
    this.v = new Uint8Array(v.cuts.length)
  }

  /**
   * Halves a cell in each direction whose edges bend too much. When only what lies between them stands off the surface,
   * one direction will do, and a cut that another cell needs goes through this one too.
   */
  mark(u: number, v: number, bendAlongU: number, bendAlongV: number): void {
    if (bendAlongU > 1) this.u[u] = 1
    if (bendAlongV > 1) this.v[v] = 1
    if (this.u[u] || this.v[v]) return
    // Where a surface bends as much one way as the other, as a sphere does, all its cells should agree.
    if (bendAlongU > bendAlongV * 1.1) this.u[u] = 1
    else this.v[v] = 1
  }
}

/**
 * Finds the cells in which a triangle stands off the surface, at the middle of an edge or of the triangle. Cells that the
 * last pass left as they were are flat: it has tested them.
 */
export function findCoarseCells(
  surface: FaceSurface,
  vertices: MeshVertices,
  pieces: GridPieces,
  grid: Grid,
  tolerance: number,
): CoarseCells {
  const coarse = new CoarseCells(grid)
  testRows(surface, newRows(pieces.rows, grid), grid, tolerance, coarse)
  testTriangles(surface, vertices, pieces, grid, tolerance, coarse)
  return coarse
}

/** The parts of the rows whose cells are new. */
function newRows(rows: number[], { u: uAxis, v: vAxis }: Grid): number[] {
  const parts: number[] = []
  for (let at = 0; at < rows.length; at += 3) {
    const u = rows[at]!
    const lastV = rows[at + 2]!
    for (let v = rows[at + 1]!; v <= lastV; v++) {
      const first = v
      while (v <= lastV && (uAxis.isNew[u] || vAxis.isNew[v])) v++
      if (v > first) parts.push(u, first, v - 1)
    }
  }
  return parts
}

/** Tests whole cells, each divided along the diagonal that lies nearer to the surface. */
function testRows(
  surface: FaceSurface,
  rows: number[],
  { u: { cuts: uCuts }, v: { cuts: vCuts } }: Grid,
  tolerance: number,
  coarse: CoarseCells,
): void {
  // Each cell's lower border and middle, one after another, and its lower and upper third.
  const halves = new Float64Array(vCuts.length * 2 - 1)
  const thirds = new Float64Array(vCuts.length * 2 - 2)
  vCuts.forEach((top, v) => {
    halves[v * 2] = top
    if (v === 0) return
    const bottom = vCuts[v - 1]!
    halves[v * 2 - 1] = (bottom + top) / 2
    thirds[v * 2 - 2] = (bottom * 2 + top) / 3
    thirds[v * 2 - 1] = (bottom + top * 2) / 3
  })
  const lefts = new Float64Array(halves.length * 3)
  const middles = new Float64Array(halves.length * 3)
  const rights = new Float64Array(halves.length * 3)
  const leftThirds = new Float64Array(thirds.length * 3)
  const rightThirds = new Float64Array(thirds.length * 3)

  for (let at = 0; at < rows.length; at += 3) {
    const u = rows[at]!
    const firstV = rows[at + 1]!
    const lastV = rows[at + 2]!
    const left = uCuts[u - 1]!
    const right = uCuts[u]!
    surface.evaluateAlong(left, halves, firstV * 2 - 2, lastV * 2 + 1, lefts)
    surface.evaluateAlong((left + right) / 2, halves, firstV * 2 - 2, lastV * 2 + 1, middles)
    surface.evaluateAlong(right, halves, firstV * 2 - 2, lastV * 2 + 1, rights)
    surface.evaluateAlong((left * 2 + right) / 3, thirds, firstV * 2 - 2, lastV * 2, leftThirds)
    surface.evaluateAlong((left + right * 2) / 3, thirds, firstV * 2 - 2, lastV * 2, rightThirds)
    for (let v = firstV; v <= lastV; v++) {
      const low = v * 6 - 6
      const middle = low + 3
      const high = low + 6
      const bendAlongU = Math.max(
        chordDeviation(tolerance, middles, lefts, rights, low, low, low),
        chordDeviation(tolerance, middles, lefts, rights, high, high, high),
      )
      const bendAlongV = Math.max(
        chordDeviation(tolerance, lefts, lefts, lefts, middle, low, high),
        chordDeviation(tolerance, rights, rights, rights, middle, low, high),
      )
      const rising = chordDeviation(tolerance, middles, lefts, rights, middle, low, high)
      const falling = chordDeviation(tolerance, middles, lefts, rights, middle, high, low)
      const bend = Math.max(bendAlongU, bendAlongV, Math.min(rising, falling))
      const offPlane =
        falling < rising
          ? Math.max(
              distanceToPlane(tolerance, leftThirds, lefts, rights, lefts, low, low, low, high),
              distanceToPlane(tolerance, rightThirds, rights, rights, lefts, middle, low, high, high),
            )
          : Math.max(
              distanceToPlane(tolerance, rightThirds, lefts, rights, rights, low, low, low, high),
              distanceToPlane(tolerance, leftThirds, lefts, rights, lefts, middle, low, high, high),
            )
      if (bend > 1 || offPlane > tolerance) coarse.mark(u, v, bendAlongU, bendAlongV)
    }
  }
}

function testTriangles(
  surface: FaceSurface,
  { uvs, positions }: MeshVertices,
  { triangles, cells }: GridPieces,
  { u: uAxis, v: vAxis }: Grid,
  tolerance: number,
  coarse: CoarseCells,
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
    return (
      distanceToPlane(tolerance, sample, positions, positions, positions, 0, a * 3, b * 3, c * 3) <= tolerance
    )
  }
  for (let at = 0, cell = 0; at < triangles.length; at += 3, cell += 2) {
    const u = cells[cell]!
    const v = cells[cell + 1]!
    if (!uAxis.isNew[u] && !vAxis.isNew[v]) continue
    const a = triangles[at]!
    const b = triangles[at + 1]!
    const c = triangles[at + 2]!
    if (isFlatEdge(a, b) && isFlatEdge(b, c) && isFlatEdge(c, a) && isFlatInside(a, b, c)) continue
    const [left, right] = [uAxis.cuts[u - 1]!, uAxis.cuts[u]!]
    const [bottom, top] = [vAxis.cuts[v - 1]!, vAxis.cuts[v]!]
    const [middleU, middleV] = [(left + right) / 2, (bottom + top) / 2]
    const middle = surface.pointAt(middleU, middleV)
    const bendBetween = (start: Float64Array, end: Float64Array) =>
      chordDeviation(tolerance, middle, start, end)
    const bendAlongU = bendBetween(surface.pointAt(left, middleV), surface.pointAt(right, middleV))
    const bendAlongV = bendBetween(surface.pointAt(middleU, bottom), surface.pointAt(middleU, top))
    coarse.mark(u, v, bendAlongU, bendAlongV)
  }
}
