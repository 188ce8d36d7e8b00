import type { Box3, BufferGeometry } from 'three'
import type { BrepFaceGroup, BrepTrimEdgeGroup, BrepTrimEdgeSet } from '../model/decoded_objects.ts'
import { geometryDataOf } from '../model/object_data.ts'
import { type Flat, flatFace, isInOrder, normalsOfTrims } from './edge_normals.ts'
import { isBetweenFaces, isCoplanar, isCrease, knownFaces } from './mesh_faces.ts'
import {
  collectMeshSides,
  drawnDiagonal,
  drawnTriangles,
  type MeshSide,
  type MeshSides,
  type TriangleRange,
} from './mesh_sides.ts'
import { createVertexWeld } from './vertex_weld.ts'

/**
 * The lines that make a surface readable: its rim, the borders between its faces, and its creases. Where the reading of
 * the file triangulated a face itself, the face's exact outline is used instead.
 */

/** The edge lines of one geometry, in its own coordinates. */
export interface EdgeLines {
  /** Start and end point, six values for each line. */
  readonly positions: Float32Array
  /**
   * Of the two faces that meet in each line, six values of 1/32767; zero where there is none, or it is not known. Their order says
   * whether they form a ridge or a valley (`edge_normals.ts`), but for outlines.
   */
  readonly normals: Int16Array | null
  /** Lines between two faces show only where one of them turns away from the viewer. */
  readonly isOutline?: boolean
  /** The number of the first line that is one of an outline, where not all are. */
  readonly outlineFrom?: number
  /** These are only the sharp lines of it. */
  readonly fineOutline?: FineOutline
}

/**
 * The outline of a fine mesh shows only from close by, and has more lines than the mesh has triangles. Most meshes are never
 * seen that close: the lines are found anew when they are drawn.
 */
export interface FineOutline {
  readonly lineCount: number
  /** Of all lines together. */
  readonly length: number
  readonly box: Box3
  search(): Generator<void, EdgeLines>
}

/** One of a normal in the arrays of normals. */
export const normalScale = 32767

/** Points closer than this share of the diagonal are one point. */
const relativeWeldStep = 1e-6
const smallestWeldStep = 1e-9
/** A line that touches no other and is shorter than this share of the diagonal is noise of the triangulation. */
const shortLineShare = 0.06
/** What turns less is flat: the corners of the file are rounded numbers. */
const flatCosine = Math.cos(Math.PI / 900)
const parallelCosine = Math.cos(Math.PI / 180)

/**
 * `drawn`: with the outline of tubes and rods, of which one would else see nothing but their ends. A surface that is round in all
 * directions has edges enough, and would need more lines than those.
 */
export function buildFeatureEdges(
  geometry: BufferGeometry,
  faceGroups: readonly BrepFaceGroup[] = [],
): EdgeLines & { readonly drawn?: EdgeLines } {
  const range = drawnTriangles(geometry)
  if (range.end - range.start < 3) return { positions: new Float32Array(), normals: null }
  const trimSet = geometryDataOf(geometry).tavikBrepTrimEdges
  const trimGroups = usableTrimGroups(trimSet, range)
  const trimLines = trimGroups.flatMap(({ edgeStart, edgeCount }) =>
    Array.from(trimSet!.positions.subarray(edgeStart, edgeStart + edgeCount)),
  )
  const trimNormals = normalsOfTrims(
    trimLines,
    trimGroups.flatMap((group) => Array<Flat | null>(group.edgeCount / 6).fill(flatFace(geometry, group))),
    weldStepFor(diagonalOf(trimLines)),
  )
  const openRanges = rangesBetween(trimGroups, range)
  if (openRanges.length === 0) return edgeLines(trimLines, trimNormals)

  const weldStep = weldStepFor(drawnDiagonal(geometry, range))
  const mesh = collectMeshSides(geometry, openRanges, weldStep)
  const creases = creaseLines(mesh, knownFaces(mesh, faceGroups, range))
  const kept = withoutShortLooseLines(creases.positions)
  const valuesOf = (values: readonly number[]) =>
    kept.length * 6 === values.length ? values : kept.flatMap((line) => values.slice(line * 6, line * 6 + 6))
  const edgeCount = kept.length + trimLines.length / 6
  const isTube = creases.bends.length <= edgeCount || areParallel(mesh, creases.bends)
  const bends = linesOf(mesh, isTube ? creases.bends : [])
  const drawn = edgeLines(
    [...valuesOf(creases.positions), ...trimLines, ...bends.positions],
    [...valuesOf(creases.normals), ...trimNormals, ...bends.normals],
  )
  if (bends.positions.length === 0) return drawn
  const edgesOf = <Values extends Float32Array | Int16Array>(values: Values) =>
    values.subarray(0, edgeCount * 6) as Values
  return {
    positions: edgesOf(drawn.positions),
    normals: edgesOf(drawn.normals),
    drawn: { ...drawn, outlineFrom: edgeCount },
  }
}

function edgeLines(positions: readonly number[], normals: readonly number[]) {
  return {
    positions: Float32Array.from(positions),
    normals: Int16Array.from(normals, (value) => Math.round(value * normalScale)),
  }
}

/** The grid on which corners count as one point, for a mesh of this diagonal. */
export const weldStepFor = (diagonal: number) => Math.max(diagonal * relativeWeldStep, smallestWeldStep)

/** One group that does not fit the triangles makes all of them doubtful: then none is used. */
function usableTrimGroups(trimSet: BrepTrimEdgeSet | undefined, range: TriangleRange): BrepTrimEdgeGroup[] {
  if (!trimSet || trimSet.positions.length % 6 !== 0 || !trimSet.positions.every(Number.isFinite)) return []
  const groups = trimSet.groups
    .filter(({ start, count }) => start >= range.start && start + count <= range.end)
    .sort((one, other) => one.start - other.start)
  let free = range.start
  for (const { start, count, edgeStart, edgeCount } of groups) {
    const trianglesFit =
      count > 0 &&
      count % 3 === 0 &&
      (start - range.start) % 3 === 0 &&
      start >= free &&
      Number.isInteger(start)
    const linesFit =
      edgeStart >= 0 &&
      edgeCount >= 0 &&
      edgeCount % 6 === 0 &&
      Number.isInteger(edgeStart) &&
      edgeStart + edgeCount <= trimSet.positions.length
    if (!trianglesFit || !linesFit) return []
    free = start + count
  }
  return groups
}

function rangesBetween(groups: readonly BrepTrimEdgeGroup[], range: TriangleRange): TriangleRange[] {
  const gaps: TriangleRange[] = []
  let start = range.start
  for (const group of [...groups, { start: range.end, count: 0 }]) {
    if (group.start > start) gaps.push({ start, end: group.start })
    start = group.start + group.count
  }
  return gaps
}

/** `bends`: the sides in which a round surface turns a little. */
function creaseLines(mesh: MeshSides, faces: readonly number[] | null) {
  const creases: number[] = []
  const bends: number[] = []
  for (let number = 0; number < mesh.sideCount; number++) {
    const side = mesh.sideAt(number)
    const { triangles } = side
    if (triangles.length === 1 || isBetweenFaces(side, faces) || isCrease(side, mesh.normals))
      creases.push(number)
    else if (!isCoplanar(mesh.normals, triangles[0]!, triangles[1]!, flatCosine)) bends.push(number)
  }
  return { ...linesOf(mesh, creases), bends }
}

/** Those of a straight tube are, however often it is divided along its length. */
function areParallel({ points, sideAt }: MeshSides, sides: readonly number[]): boolean {
  const directionOf = (number: number) => {
    const { low, high } = sideAt(number)
    const [x, y, z] = [0, 1, 2].map((axis) => points[high * 3 + axis]! - points[low * 3 + axis]!)
    const length = Math.hypot(x!, y!, z!)
    return [x! / length, y! / length, z! / length] as const
  }
  const [ax, ay, az] = directionOf(sides[0]!)
  return sides.every((side) => {
    const [x, y, z] = directionOf(side)
    return Math.abs(ax * x + ay * y + az * z) > parallelCosine
  })
}

function linesOf(mesh: MeshSides, sides: readonly number[]) {
  const positions: number[] = []
  const normals: number[] = []
  for (const number of sides) {
    const side = mesh.sideAt(number)
    for (const point of [side.low, side.high]) {
      positions.push(mesh.points[point * 3]!, mesh.points[point * 3 + 1]!, mesh.points[point * 3 + 2]!)
    }
    for (const triangle of facesInOrder(side, mesh))
      for (let axis = 0; axis < 3; axis++) normals.push(mesh.normals[triangle * 3 + axis] ?? 0)
  }
  return { positions, normals }
}

/** The two triangles whose normals a line is given; −1 for none. */
function facesInOrder({ low, high, triangles }: MeshSide, { corners, normals, points }: MeshSides) {
  const [one, other] = triangles as [number, number?]
  if (other === undefined) return [one, -1]
  const third = [0, 1, 2].find((at) => corners[other * 3 + at] !== low && corners[other * 3 + at] !== high)!
  const places = [low, high, corners[other * 3 + third]!] as const
  return isInOrder(normals, one, other, points, places) ? [one, other] : [other, one]
}

/** The numbers of the lines that stay. */
export function withoutShortLooseLines(positions: readonly number[]): number[] {
  const lines = Array.from({ length: positions.length / 6 }, (_, line) => line)
  const diagonal = diagonalOf(positions)
  if (!(diagonal > 1e-12)) return lines
  const weld = createVertexWeld(weldStepFor(diagonal), positions.length / 3)
  const ends: number[] = []
  const uses: number[] = []
  for (let at = 0; at < positions.length; at += 3) {
    const point = weld.numberOf(positions[at]!, positions[at + 1]!, positions[at + 2]!)
    ends.push(point)
    uses[point] = (uses[point] ?? 0) + 1
  }
  return lines.filter((line) => {
    const isLoose = uses[ends[line * 2]!] === 1 && uses[ends[line * 2 + 1]!] === 1
    const along = (axis: number) => positions[line * 6 + 3 + axis]! - positions[line * 6 + axis]!
    return !isLoose || Math.hypot(along(0), along(1), along(2)) >= shortLineShare * diagonal
  })
}

function diagonalOf(points: readonly number[]): number {
  const low = [Infinity, Infinity, Infinity]
  const high = [-Infinity, -Infinity, -Infinity]
  points.forEach((value, at) => {
    low[at % 3] = Math.min(low[at % 3]!, value)
    high[at % 3] = Math.max(high[at % 3]!, value)
  })
  return Math.hypot(high[0]! - low[0]!, high[1]! - low[1]!, high[2]! - low[2]!)
}
