import type { BufferAttribute, BufferGeometry, InterleavedBufferAttribute } from 'three'
import { finish } from '../interaction/steps.ts'
import { drawnRange, vertexAt } from '../model/drawn_geometry.ts'
import { createVertexWeld } from './vertex_weld.ts'

/** A stretch of a geometry's index list, or of its vertices when it has none. Whole triangles. */
export interface TriangleRange {
  readonly start: number
  readonly end: number
}

/** The line between two welded points, with every triangle that has it as a side. */
export interface MeshSide {
  readonly low: number
  readonly high: number
  readonly triangles: readonly number[]
}

/** The triangles of a mesh and the sides that they share. */
export interface MeshSides {
  /** Coordinates of the welded points, three each. */
  readonly points: readonly number[]
  /** Welded points of the triangles, three each. */
  readonly corners: readonly number[]
  /** Unit normals of the triangles, three each. */
  readonly normals: readonly number[]
  /** Where each triangle stands in the index list. */
  readonly positions: readonly number[]
  readonly sideCount: number
  /**
   * In the order in which the triangles name them. It is the same object each time, as fine meshes have a million sides; and they
   * are there only until the next mesh is looked at.
   */
  sideAt(number: number): MeshSide
}

/** Below this squared length a cross product says nothing about a triangle's direction. */
const flatTriangle = 1e-20

export function drawnTriangles(geometry: BufferGeometry): TriangleRange {
  const { start, end } = drawnRange(geometry)
  return { start, end: end - ((end - start) % 3) }
}

/** Vertex at a place of the index list; −1 when the list points outside the vertices or the vertex has no place. */
function createSoundVertexReader(geometry: BufferGeometry) {
  const position = geometry.attributes['position'] as BufferAttribute | InterleavedBufferAttribute
  return (at: number): number => {
    const vertex = vertexAt(geometry, at)
    if (!(vertex >= 0 && vertex < position.count)) return -1
    const sum = position.getX(vertex) + position.getY(vertex) + position.getZ(vertex)
    return Number.isFinite(sum) ? vertex : -1
  }
}

/** Diagonal of the box around the drawn triangles; 0 when there is none. */
export function drawnDiagonal(geometry: BufferGeometry, { start, end }: TriangleRange): number {
  const position = geometry.attributes['position']!
  const soundVertexAt = createSoundVertexReader(geometry)
  const low = [Infinity, Infinity, Infinity]
  const high = [-Infinity, -Infinity, -Infinity]
  for (let at = start; at < end; at++) {
    const vertex = soundVertexAt(at)
    if (vertex < 0) continue
    for (let axis = 0; axis < 3; axis++) {
      const value = position.getComponent(vertex, axis)
      if (value < low[axis]!) low[axis] = value
      if (value > high[axis]!) high[axis] = value
    }
  }
  const diagonal = Math.hypot(high[0]! - low[0]!, high[1]! - low[1]!, high[2]! - low[2]!)
  return Number.isFinite(diagonal) ? diagonal : 0
}

/** After so many triangles or sides, a search in steps gives the page time for other things: a millisecond or two. */
export const sidesPerStep = 2048

export const collectMeshSides = (...of: Parameters<typeof searchMeshSides>) => finish(searchMeshSides(...of))

/**
 * Leaves out triangles without an area, with corners that weld into one, and with broken indices or coordinates. Of
 * triangles that lie on one another only the first counts: between the others there would be no rim.
 */
export function* searchMeshSides(
  geometry: BufferGeometry,
  ranges: readonly TriangleRange[],
  weldStep: number,
): Generator<void, MeshSides> {
  const position = geometry.attributes['position']!
  const soundVertexAt = createSoundVertexReader(geometry)
  const weld = createVertexWeld(weldStep, position.count)
  const corners: number[] = []
  const normals: number[] = []
  const positions: number[] = []
  const triangleCount = ranges.reduce((sum, { start, end }) => sum + (end - start) / 3, 0)
  const sides = createSides(position.count, triangleCount)

  // Most corners are those of several triangles.
  const numbers = new Int32Array(position.count)
  const numberAt = (at: number): number => {
    const vertex = soundVertexAt(at)
    if (vertex < 0) return -1
    // Zero: not looked for yet.
    numbers[vertex] ||= 1 + weld.numberOf(position.getX(vertex), position.getY(vertex), position.getZ(vertex))
    return numbers[vertex] - 1
  }

  const isRepeated = (a: number, b: number, c: number): boolean =>
    sides
      .trianglesAt(sides.find(a, b))
      .some((other) => [0, 1, 2].some((corner) => corners[other * 3 + corner] === c))

  for (const { start, end } of ranges) {
    for (let at = start; at < end; at += 3) {
      const a = numberAt(at)
      const b = numberAt(at + 1)
      const c = numberAt(at + 2)
      if (a < 0 || b < 0 || c < 0 || a === b || b === c || c === a) continue
      if (isRepeated(a, b, c) || !pushNormal(normals, weld.points, a, b, c)) continue
      const triangle = positions.length
      positions.push(at)
      corners.push(a, b, c)
      sides.add(a, b, triangle)
      sides.add(b, c, triangle)
      sides.add(c, a, triangle)
      if (triangle % sidesPerStep === sidesPerStep - 1) yield
    }
  }
  const { points } = weld
  return { points, corners, normals, positions, sideCount: sides.count(), sideAt: sides.sideAt }
}

/** Where the numbers of a side stand in the list of all. */
const sideLow = 0
const sideHigh = 1
const firstTriangle = 2
const secondTriangle = 3
/** The sides that share their lower point, some three, are a chain. */
const sideBefore = 4
const valuesPerSide = 5

/** Enough for the sides of a panel: memory of its own for each of thousands takes a third of the time. */
const smallRoom = new Int32Array(4096)

/** All in one list of numbers: an object for each side would take several times as long. */
function createSides(pointCount: number, triangleCount: number) {
  const room = triangleCount * 3 * valuesPerSide
  const values = room <= smallRoom.length ? smallRoom : new Int32Array(room)
  let used = 0
  /** Each side by its place in the list, plus one; zero for none. */
  const lastSideFrom = new Int32Array(pointCount)
  /** Of the few sides that have more than two. */
  const furtherTriangles = new Map<number, number[]>()

  function find(from: number, to: number): number {
    const high = Math.max(from, to)
    let side = lastSideFrom[Math.min(from, to)]! - 1
    while (side >= 0 && values[side + sideHigh] !== high) side = values[side + sideBefore]! - 1
    return side
  }

  function add(from: number, to: number, triangle: number) {
    const known = find(from, to)
    if (known < 0) {
      const low = Math.min(from, to)
      values[used + sideLow] = low
      values[used + sideHigh] = Math.max(from, to)
      values[used + firstTriangle] = triangle
      values[used + secondTriangle] = -1
      values[used + sideBefore] = lastSideFrom[low]!
      lastSideFrom[low] = used + 1
      used += valuesPerSide
    } else if (values[known + secondTriangle]! < 0) {
      values[known + secondTriangle] = triangle
    } else {
      const further = furtherTriangles.get(known)
      if (further) further.push(triangle)
      else furtherTriangles.set(known, [triangle])
    }
  }

  const triangles: number[] = []
  function trianglesAt(side: number): readonly number[] {
    triangles.length = 0
    if (side < 0) return triangles
    triangles.push(values[side + firstTriangle]!)
    if (values[side + secondTriangle]! >= 0) triangles.push(values[side + secondTriangle]!)
    if (furtherTriangles.size > 0) triangles.push(...(furtherTriangles.get(side) ?? []))
    return triangles
  }

  const side = { low: 0, high: 0, triangles }
  function sideAt(number: number): MeshSide {
    const at = number * valuesPerSide
    side.low = values[at + sideLow]!
    side.high = values[at + sideHigh]!
    trianglesAt(at)
    return side
  }

  return { find, add, trianglesAt, sideAt, count: () => used / valuesPerSide }
}

function pushNormal(normals: number[], points: readonly number[], a: number, b: number, c: number): boolean {
  const ax = points[a * 3]!
  const ay = points[a * 3 + 1]!
  const az = points[a * 3 + 2]!
  const ux = points[b * 3]! - ax
  const uy = points[b * 3 + 1]! - ay
  const uz = points[b * 3 + 2]! - az
  const vx = points[c * 3]! - ax
  const vy = points[c * 3 + 1]! - ay
  const vz = points[c * 3 + 2]! - az
  const x = uy * vz - uz * vy
  const y = uz * vx - ux * vz
  const z = ux * vy - uy * vx
  const squared = x * x + y * y + z * z
  if (!(squared > flatTriangle)) return false
  const length = Math.sqrt(squared)
  normals.push(x / length, y / length, z / length)
  return true
}
